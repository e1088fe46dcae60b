// What a random battle begins with. One seed always makes the same plan of the same maps.
#pragma once

#include "cseries/text.h"
#include "simulation/match/game_data.h"
#include "simulation/world/mesh_file.h"
#include "tag_files/entry_points.h"

#include <random>
#include <string>
#include <vector>

struct dice {
    std::mt19937 numbers;

    explicit dice(uint32_t seed) : numbers(seed) {}
    int32_t below(size_t limit) { return static_cast<int32_t>(numbers() % limit); }
    int32_t between(int32_t least, int32_t most) { return least + below(static_cast<size_t>(most - least) + 1); }
    bool one_in(size_t count) { return below(count) == 0; }
    template <class list> auto &one_of(list &values) { return values[static_cast<size_t>(below(std::size(values)))]; }
};

enum class company { alone, together, against_each_other };

struct battle_plan {
    company played = company::alone;
    vask::new_game_parameters game{};
    std::vector<vask::player_information> players; // of a network game, the host first
    bool has_veterans = false;                     // of a battle before
    int32_t length = 0, order_interval = 1;        // ticks
    int32_t save_time = 0;                         // of who plays alone
    int32_t departure = 0;                         // of the last player; 0: he stays
};

inline void gather_players(battle_plan &plan, dice &random)
{
    using namespace vask;
    const int32_t count = random.between(1, plan.played == company::together ? 6 : 8);
    for (int32_t id = 0; id < count; ++id) {
        player_information it{.flags = player_colors_its_units,
            .captain_identifier = NONE,
            .identifier = id,
            .is_ready = true,
            .lobby_player = NONE};
        it.appearance.order_key = static_cast<uint16_t>(random.below(3)); // of equals
        fill_text(it.appearance.player_name, sizeof(it.appearance.player_name), "P%d", {id});
        it.appearance.primary_color = {static_cast<uint16_t>(random.below(4) << 14), 0, 0, 0}; // some share one
        plan.players.push_back(it);
    }
    for (player_information &it : plan.players) {
        player_information &captain = random.one_of(plan.players);
        const bool can_lead = captain.captain_identifier == NONE || captain.captain_identifier == captain.identifier;
        if (plan.game.options & option_players_form_teams && &captain != &it && it.captain_identifier == NONE && can_lead)
            it.captain_identifier = captain.captain_identifier = captain.identifier;
    }
    if (count > 1 && random.one_in(2))
        plan.departure = random.between(1, plan.length);
}

inline battle_plan make_battle_plan(uint32_t seed)
{
    using namespace vask;
    dice random(seed);
    struct map {
        tag code;
        uint32_t flags;
    };
    std::vector<map> maps;
    for (const entry_point_info &it : get_entry_point_list())
        if (mesh_header header; read_mesh_header(it.subgroup, &header) && !(header.flags & map_is_training_map))
            maps.push_back({it.subgroup, header.flags});
    const map &chosen = random.one_of(maps);

    battle_plan plan;
    initialize_new_game_parameters(plan.game, game_type_network, chosen.code);
    plan.length = random.between(400, 2500);
    plan.order_interval = random.between(1, 25);
    plan.save_time = random.between(1, plan.length - 100);
    plan.has_veterans = random.one_in(3);
    plan.game.difficulty = static_cast<uint16_t>(random.below(highest_difficulty + 1));
    std::vector<uint16_t> contests;
    for (uint16_t type = 0; type < number_of_scoring_types; ++type)
        if (chosen.flags >> type & 1)
            contests.push_back(type);
    if (contests.empty() && random.one_in(2))
        return plan;

    for (const uint32_t option : {option_players_form_teams, option_unit_trading, option_veterans, option_alliances,
             option_enemies_on_overhead_map, option_host_watches})
        plan.game.options = random.one_in(2) ? plan.game.options | option : plan.game.options & ~option;
    plan.game.time_limit = random.one_in(3) ? random.between(300, 1500) : 60 * 60 * ticks_per_second;
    plan.game.planning_time = random.one_in(3) ? random.between(30, 300) : 0;
    plan.game.team_limit = static_cast<uint16_t>(random.one_in(2) ? random.between(2, 4) : no_team_limit);
    if (contests.empty()) {
        plan.played = company::together;
        plan.game.options |= option_campaign;
        plan.game.net_game_type = net_game_type_single_player;
    } else {
        plan.played = company::against_each_other;
        plan.game.net_game_type = random.one_of(contests);
    }
    gather_players(plan, random);
    return plan;
}

inline std::string describe(const battle_plan &plan)
{
    using namespace vask;
    constexpr struct {
        uint32_t option;
        const char *name;
    } options[] = {{option_campaign, "together"}, {option_players_form_teams, "teams made beforehand"},
        {option_unit_trading, "trading"}, {option_host_watches, "the host watches"}};
    std::string text = get_entry_point_name(plan.game.map, plan.game.plugins) + (plan.has_veterans ? ", veterans" : "");
    if (plan.played == company::alone)
        return text + fill_text(", alone, saved at tick %d", {plan.save_time});
    text += fill_text(", type %d, %d players", {plan.game.net_game_type, static_cast<int32_t>(plan.players.size())});
    for (const auto &it : options)
        text += plan.game.options & it.option ? std::string(", ") + it.name : "";
    return text + (plan.departure ? fill_text(", one leaves at tick %d", {plan.departure}) : "");
}
