#include "simulation/match/players.h"

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"
#include "cseries/sorting.h"
#include "cseries/world_math.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/world/markers.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <span>
#include <vector>

namespace vask {

data_array_of<player> players{"player", maximum_players};
data_array_of<team> teams{"team", maximum_teams};

namespace {

struct {
    int16_t local_player = NONE;
    int16_t local_team = NONE;
    int16_t teams_with_players = 0;
} state;

const int16_t appearance_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte, 64, _begin_bs_array, 8, _2byte, _end_bs_array, _end_bs_array};
const registered_byte_swap_definition appearance_definition{
    "player appearance data", sizeof(player_appearance), appearance_codes};

constexpr int32_t information_head_size = offsetof(player_information, appearance);
const int16_t information_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte, _2byte, _2byte, _begin_bs_array, 5, _4byte, _end_bs_array, 12, _end_bs_array};
const registered_byte_swap_definition information_definition{
    "player information data", information_head_size, information_codes};

// For players whose own colour is too close to another's.
// clang-format off
constexpr rgb_color replacement_colors[] = {
    {57670, 0, 0, 0}, {0, 48495, 0, 0}, {32767, 11140, 0, 0}, {61602, 63568, 0, 0}, {47840, 47840, 65535, 0},
    {21626, 20971, 26214, 0}, {0, 54394, 54394, 0}, {0, 0, 60947, 0}, {44563, 65535, 65535, 0}, {54394, 22281, 65535, 0},
    {57015, 47185, 0, 0}, {26214, 26214, 0, 0}, {0, 42597, 51772, 0}, {65535, 41942, 41942, 0}, {51772, 38665, 65535, 0},
    {0, 14417, 35388, 0}, {27524, 0, 24903, 0}, {65535, 65535, 53083, 0}, {13762, 25558, 0, 0}, {49151, 49806, 42597, 0},
};
// clang-format on
constexpr int32_t replacement_color_count = std::size(replacement_colors);
static_assert(replacement_color_count == 20);
constexpr int32_t closest_color_distance = 1849600;

bool leads_own_team(const player_information &record) { return record.captain_identifier == NONE || is_captain(record); }

bool follows(const player_information &record, const player_information &leader)
{
    return record.captain_identifier != NONE && record.captain_identifier == leader.identifier && !leads_own_team(record);
}

// Those who only watch go to the end of the list. The result is the number of those who play.
int32_t move_spectators_to_end(player_information *list, int32_t count, int32_t &local_player)
{
    auto *first =
        std::find_if(list, list + count, [](const player_information &record) { return record.flags & player_wants_to_watch; });
    int32_t spectator = first == list + count ? NONE : first->identifier;
    int32_t playing = count;
    for (int32_t i = count - 1; i >= 0; --i) {
        bool watches = list[i].flags & player_wants_to_watch || (spectator != NONE && list[i].captain_identifier == spectator);
        if (!watches)
            continue;
        std::rotate(list + i, list + i + 1, list + count);
        list[count - 1].captain_identifier = NONE;
        --playing;
        if (local_player == i)
            local_player = NONE;
        else if (local_player > i)
            --local_player;
    }
    return playing;
}

// The map's units tell how many teams it has.
int16_t count_teams_of_map()
{
    int32_t count = 0;
    marker_iterator iterator;
    initialize_marker_iterator(&iterator, marker_unit, NONE, NONE);
    while (const marker_data *marker = marker_iterator_next(&iterator))
        if (const marker_palette_entry *entry = get_marker_palette_entry(marker_unit, marker->palette_index))
            count = std::max<int32_t>(count, entry->team + 1);
    return static_cast<int16_t>(std::clamp(count, 0, maximum_teams));
}

// Captains and their followers, fitted to the number of teams that the map offers.
class team_fitting {
public:
    team_fitting(player_information *player_list, std::span<int16_t> player_captains)
        : list(player_list), captains(player_captains)
    {
    }

    void fit(int32_t limit)
    {
        for (;;) {
            count_sizes();
            while (leader_count > limit) {
                give_up_team(smallest_teams().front());
                count_sizes();
            }
            if (leader_count + free_count <= limit)
                break;
            int16_t chosen = free_players()[game_random() % free_count];
            if (leader_count < limit) {
                join(chosen, chosen);
            } else {
                const auto leaders = smallest_teams();
                join(chosen, leaders[game_random() % leaders.size()]);
            }
        }
        for (int16_t i = 0; i < count(); ++i)
            if (captains[i] == i && sizes[i] < 2)
                leave(i);
    }

private:
    player_information *list;
    std::span<int16_t> captains; // index of each player's captain; NONE: a free player
    std::array<int32_t, maximum_players> sizes{};
    int32_t leader_count = 0, free_count = 0;

    int16_t count() const { return static_cast<int16_t>(captains.size()); }

    void count_sizes()
    {
        sizes.fill(0);
        leader_count = free_count = 0;
        for (int16_t i = 0; i < count(); ++i) {
            leader_count += captains[i] == i;
            free_count += captains[i] == NONE;
            if (captains[i] != NONE)
                ++sizes[captains[i]];
        }
    }

    std::vector<int16_t> free_players() const
    {
        std::vector<int16_t> result;
        for (int16_t i = 0; i < count(); ++i)
            if (captains[i] == NONE)
                result.push_back(i);
        return result;
    }

    std::vector<int16_t> smallest_teams() const // their leaders
    {
        std::vector<int16_t> result;
        for (int16_t i = 0; i < count(); ++i) {
            if (captains[i] != i)
                continue;
            if (!result.empty() && sizes[i] < sizes[result.front()])
                result.clear();
            if (result.empty() || sizes[i] == sizes[result.front()])
                result.push_back(i);
        }
        return result;
    }

    void join(int16_t index, int16_t captain)
    {
        captains[index] = captain;
        list[index].captain_identifier = list[captain].identifier;
    }

    void leave(int16_t index)
    {
        captains[index] = NONE;
        list[index].captain_identifier = NONE;
    }

    void give_up_team(int16_t leader)
    {
        for (int16_t i = 0; i < count(); ++i)
            if (captains[i] == leader)
                leave(i);
    }
};

int16_t find_captain(const player_information *list, int32_t count, const player_information &record)
{
    if (record.captain_identifier == NONE)
        return NONE;
    for (int16_t i = 0; i < count; ++i)
        if (list[i].identifier == record.captain_identifier)
            return i;
    return NONE;
}

bool team_is_excluded(uint32_t excluded, int32_t index) { return index >= 0 && index < maximum_teams && excluded >> index & 1; }

// The first team from the start on that nobody has yet.
int16_t find_free_team(int32_t start, int32_t team_count, uint32_t excluded)
{
    if (start < 0 || start >= team_count)
        start = 0;
    for (int32_t i = 0; i < team_count; ++i) {
        int32_t index = (start + i) % team_count;
        if (!teams[index].players_assigned && !team_is_excluded(excluded, index))
            return static_cast<int16_t>(index);
    }
    return NONE;
}

void assign_teams(std::span<const int16_t> captains, int32_t team_count, uint32_t excluded)
{
    for (int16_t i = 0; i < static_cast<int16_t>(captains.size()); ++i) {
        player &it = players[i];
        bool is_follower = captains[i] != NONE && captains[i] != i;
        int32_t start = it.team != NONE ? it.team : (game_data->first_team_offset + i) % team_count;
        it.team = is_follower ? NONE : find_free_team(start, team_count, excluded);
        if (it.team == NONE)
            continue;
        teams[it.team].players_assigned = 1;
        teams[it.team].captain = i;
    }
    for (int16_t i = 0; i < static_cast<int16_t>(captains.size()); ++i) {
        if (captains[i] == NONE || captains[i] == i)
            continue;
        players[i].team = players[captains[i]].team;
        if (players[i].team != NONE)
            ++teams[players[i].team].players_assigned;
    }
}

bool colors_are_too_close(const rgb_color &a, const rgb_color &b)
{
    int32_t red = (a.red - b.red) >> 4, green = (a.green - b.green) >> 4, blue = (a.blue - b.blue) >> 4;
    return red * red + green * green + 2 * blue * blue < closest_color_distance;
}

void separate_colors(std::span<player_information *const> group)
{
    for (size_t i = group.size(); i-- > 0;) {
        rgb_color &color = group[i]->appearance.primary_color;
        auto is_too_close = [&](const player_information *other) {
            return other != group[i] && colors_are_too_close(color, other->appearance.primary_color);
        };
        for (uint32_t n = 0; n < replacement_color_count && std::any_of(group.begin(), group.end(), is_too_close); ++n)
            color = replacement_colors[(static_cast<uint32_t>(group[i]->identifier) * 46 + n) % replacement_color_count];
    }
}

} // namespace

void initialize_players()
{
    allocate_data_array(players);
    allocate_data_array(teams);
    state = {};
}

void dispose_players_for_map()
{
    dispose_data_array(players);
    dispose_data_array(teams);
}

void recount_players_and_teams()
{
    recount_data_array(players);
    recount_data_array(teams);
}

// Actions of this type only hold lists: a game type, then the teams that it does without.
void excluded_teams_for_game_type(uint32_t &mask, uint16_t &count)
{
    mask = 0;
    for (int16_t action = 0; action < map_actions.high_water_count; ++action) {
        if (!map_actions.get(action) || map_actions[action].type != "prta"_tag)
            continue;
        map_action_parameter_search search;
        start_map_action_parameter_search(search, action, search_skips_single, no_tag, parameter_integer);
        for (map_action_parameter_reference list; next_map_action_parameter(search, list);)
            if (const std::span<const int32_t> values = get_values<int32_t>(list); values[0] == game_data->net_game_type)
                for (int32_t excluded : values.subspan(1))
                    mask |= excluded >= 0 && excluded < maximum_teams ? 1u << excluded : 0;
    }
    count = static_cast<uint16_t>(std::popcount(mask));
}

void set_up_players_and_teams(int32_t count, player_information *list, int32_t local_player)
{
    count = std::clamp(count, 0, maximum_players);
    uint32_t excluded;
    uint16_t excluded_count;
    excluded_teams_for_game_type(excluded, excluded_count);

    int32_t playing = move_spectators_to_end(list, count, local_player);
    state = {.local_player = static_cast<int16_t>(local_player < playing ? local_player : NONE)};
    initialize_data_array(players);
    initialize_data_array(teams);
    reset_alliances();

    int16_t team_count = count_teams_of_map();
    int32_t available = std::max(team_count - excluded_count, 0);
    for (int16_t i = 0; i < team_count; ++i) {
        team &it = teams[new_datum(teams)];
        it.reserved[0] = it.reserved[1] = 0xFFFFFFFF;
        it.captain = NONE;
    }

    std::array<int16_t, maximum_players> captains;
    for (int16_t i = 0; i < count; ++i) {
        player &it = players[new_datum(players)];
        it.is_computer_controlled = list[i].is_computer_controlled;
        it.team = static_cast<int16_t>(i < playing ? list[i].requested_team : no_requested_team);
        if (team_is_excluded(excluded, it.team))
            it.team = NONE;
        it.flags |= list[i].flags;
        if (i >= playing)
            it.flags |= player_is_spectator;
        it.identifier = list[i].identifier;
        it.lobby_word = list[i].lobby_player;
        captains[i] = find_captain(list, playing, list[i]);
    }
    std::span<int16_t> playing_captains{captains.data(), static_cast<size_t>(playing)};

    if (available > 0 && !game_has_option(option_campaign)) {
        bool is_limited = game_data->team_limit >= 1 && game_data->team_limit <= available;
        team_fitting(list, playing_captains).fit(is_limited ? game_data->team_limit : available);
    }

    resolve_player_color_conflicts(list, count);
    for (int16_t i = 0; i < count; ++i) { // by position: computer sides may share one identifier
        players[i].appearance = list[i].appearance;
        players[i].appearance.player_name[31] = players[i].appearance.team_name[31] = 0;
    }

    if (available > 0)
        assign_teams(playing_captains, team_count, excluded);
    for (int16_t i = 0; i < count; ++i) {
        if (available <= 0)
            players[i].team = NONE;
        players[i].starting_team = players[i].team;
    }
    for (int16_t i = 0; i < team_count; ++i) {
        teams[i].player_count = teams[i].starting_player_count = teams[i].players_assigned;
        state.teams_with_players += teams[i].player_count > 0;
    }

    if (state.local_player != NONE)
        state.local_team = players[state.local_player].team;
    else
        clear_option_4_unless_campaign();
}

int16_t get_local_player_index() { return state.local_player; }
int16_t get_local_team_index() { return state.local_team; }

int16_t get_seeing_team_index()
{
    const bool watches_players = state.local_team == NONE && game_has_option(option_campaign) && players.get(0);
    return watches_players ? players[0].starting_team : state.local_team;
}

bool local_player_is_captain()
{
    const team *own_team = teams.get(state.local_team);
    return own_team && own_team->captain == state.local_player;
}
int16_t count_teams_with_players() { return state.teams_with_players; }

bool team_has_left(int16_t team_index)
{
    return std::none_of(
        &players[0], &players[0] + players.active_count, [=](const player &member) { return member.team == team_index; });
}

const char *get_team_name(int16_t team_index)
{
    const team *it = teams.get(team_index);
    const player *captain = it ? players.get(it->captain) : nullptr;
    if (!captain)
        return "";
    return it->player_count < 2 ? captain->appearance.player_name : captain->appearance.team_name;
}

void mark_team_one_capture_short(int16_t team_index)
{
    team *it = teams.get(team_index);
    if (!it || it->flags & team_is_one_capture_short)
        return;
    it->flags |= team_is_one_capture_short;
    queue_announcement(announcement_one_capture_short);
}

void resolve_player_color_conflicts(player_information *list, int32_t count)
{
    std::vector<player_information *> leaders;
    for (int32_t i = 0; i < count; ++i)
        if (leads_own_team(list[i]))
            leaders.push_back(&list[i]);
    separate_colors(leaders);

    for (const player_information *leader : leaders) {
        std::vector<player_information *> followers;
        for (int32_t i = 0; i < count; ++i)
            if (follows(list[i], *leader))
                followers.push_back(&list[i]);
        separate_colors(followers);
        for (player_information *follower : followers) {
            follower->appearance.secondary_color = follower->appearance.primary_color;
            follower->appearance.primary_color = leader->appearance.primary_color;
        }
    }
}

void sort_player_list_by_team(player_information *list, int32_t count, bool orphans_lead)
{
    heapsort(list, static_cast<uint32_t>(count), [](const player_information &a, const player_information &b) {
        if (a.appearance.order_key != b.appearance.order_key)
            return a.appearance.order_key > b.appearance.order_key ? -1 : 1;
        return a.identifier < b.identifier ? -1 : a.identifier > b.identifier;
    });
    for (int32_t i = 0; i < count; ++i)
        list[i].flags &= ~player_leader_is_missing;

    // Whoever is left after one pass has no leader here, and leads in the next.
    for (bool is_complete = false; !is_complete;) {
        std::vector<player_information> sorted;
        std::vector<bool> is_placed(count);
        auto place = [&](int32_t i) {
            sorted.push_back(list[i]);
            is_placed[i] = true;
        };
        for (int32_t i = 0; i < count; ++i) {
            bool leads =
                leads_own_team(list[i]) || list[i].captain_identifier == -2 || list[i].flags & player_leader_is_missing;
            if (is_placed[i] || !leads)
                continue;
            place(i);
            for (int32_t j = 0; j < count; ++j)
                if (!is_placed[j] && follows(list[j], list[i]))
                    place(j);
        }
        is_complete = std::ssize(sorted) == count;
        for (int32_t i = 0; i < count; ++i) {
            if (is_placed[i])
                continue;
            place(i);
            sorted.back().flags |= player_leader_is_missing;
            if (orphans_lead)
                sorted.back().captain_identifier = NONE;
        }
        std::copy(sorted.begin(), sorted.end(), list);
    }
}

void byte_swap_player_appearance(player_appearance &record) { byte_swap_data(appearance_definition, &record); }

void byte_swap_player_information(player_information &record)
{
    byte_swap_data(information_definition, &record);
    byte_swap_player_appearance(record.appearance);
}

} // namespace vask
