#include "interface/game_type_texts.h"

#include "definitions/string_definitions.h"
#include "simulation/match/game_data.h"
#include "simulation/world/mesh_file.h"

namespace vask {

namespace {

const char *get_text(tag texts, int32_t map_text)
{
    return game_has_option(option_campaign) ? get_string_from_list(get_mesh_header()->description_list, map_text)
                                            : get_string_from_list(load_string_list(texts), game_data->net_game_type);
}

} // namespace

const char *get_net_game_type_name() { return get_text("innn"_tag, 0); }
const char *get_net_game_type_rules() { return get_text("innr"_tag, 1); }

} // namespace vask
