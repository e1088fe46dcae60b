#include "metaserver/lobby_account.h"

#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "tag_files/tag_files.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t lobby_preferences_codes[] = {
    _begin_bs_array, 1, 320, _2byte, _2byte, _4byte, _begin_bs_array, 6, _2byte, _end_bs_array, 96, _end_bs_array};

constexpr uint16_t default_options = plays_through_lobby | lobby_forgets_player_id, every_option = 0xF;
constexpr int32_t default_host_text = 11;

void default_lobby_preferences(lobby_preferences &stored)
{
    stored = {.options = default_options, .player_id = 0xFFFFFFFF, .search_words = {0xFFFF, 2, 2, 2, 2, 2}};
    set_default_metaserver_host(stored.host);
    get_name_from_system(stored.user_name, sizeof(stored.user_name));
}

bool ends_within(const char *text, int32_t size) { return std::find(text, text + size, 0) != text + size; }

void validate_lobby_preferences(lobby_preferences &stored)
{
    if (!ends_within(stored.host, sizeof(stored.host)))
        set_default_metaserver_host(stored.host);
    if (!ends_within(stored.user_name, sizeof(stored.user_name)))
        get_name_from_system(stored.user_name, sizeof(stored.user_name));
    if (!ends_within(stored.scrambled_password, lobby_password_size))
        std::ranges::fill(stored.scrambled_password, 0);
    if (stored.options > every_option)
        stored.options = default_options;
    std::end(stored.search_game_name)[-1] = std::end(stored.search_map_name)[-1] = 0;
}

} // namespace

preferences_of<lobby_preferences> lobby_preferences_record{
    {.name = "talseknet", .version = 1, .codes = lobby_preferences_codes, .set_defaults = default_lobby_preferences}};

lobby_preferences &load_lobby_preferences()
{
    lobby_preferences &stored = *load_preferences(lobby_preferences_record);
    validate_lobby_preferences(stored);
    return stored;
}

void set_default_metaserver_host(char (&host)[256])
{
    const bool has_texts = find_tag("stli"_tag, "inms"_tag) != no_tag_identifier;
    copy_text(host, has_texts ? get_string_from_list(load_string_list("inms"_tag), default_host_text) : "");
}

} // namespace vask
