#include "simulation/match/statistics.h"

#include "definitions/string_definitions.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_result.h"
#include "simulation/match/scoring.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

namespace vask {

namespace {

constexpr int32_t maximum_samples = 20, first_ticks_per_sample = 300;
constexpr int32_t maximum_unit_types = 512;

struct statistics_record {
    bool is_valid;
    bool end_is_processed;
    int16_t evaluation_countdown;
    uint16_t evaluation_count;
    int32_t sample_count, ticks_per_sample, ticks_into_sample;
    statistics_sample samples[maximum_samples];
    statistics_sample totals;
    unit_type_statistics unit_types[maximum_unit_types];
} statistics;

statistics_sample add_samples(statistics_sample sum, const statistics_sample &other)
{
    for (size_t attacker = 0; attacker < std::size(sum.tallies); ++attacker) {
        player_tally &tally = sum.tallies[attacker];
        for (int32_t victim = 0; victim < maximum_players; ++victim) {
            tally.damage_dealt_to[victim] += other.tallies[attacker].damage_dealt_to[victim];
            tally.kills_of[victim] += other.tallies[attacker].kills_of[victim];
        }
    }
    for (int32_t team = 0; team < maximum_teams; ++team)
        sum.team_points[team] += other.team_points[team];
    return sum;
}

void advance_history()
{
    if (++statistics.ticks_into_sample <= statistics.ticks_per_sample)
        return;
    if (statistics.sample_count == maximum_samples) {
        statistics.sample_count /= 2;
        statistics.ticks_per_sample *= 2;
        for (int32_t i = 0; i < statistics.sample_count; ++i)
            statistics.samples[i] = add_samples(statistics.samples[2 * i], statistics.samples[2 * i + 1]);
    }
    statistics.ticks_into_sample = 0;
    statistics.samples[statistics.sample_count++] = {};
}

void process_end()
{
    evaluate_game_end();
    update_post_game_standings();
    statistics.end_is_processed = true;
    if (game_is_replay())
        open_replay_report_dialog();
}

int32_t get_damage_points(const monster_definition &victim, int16_t damage)
{
    const object_definition *body = object_definitions.get(victim.object_definition);
    return body && body->vitality ? static_cast<int32_t>(int64_t{damage} * 256 / body->vitality * victim.cost) : 0;
}

void tally_hit(int16_t attacker, int16_t victim, int32_t points, bool is_killed)
{
    for (statistics_sample *sample : {&statistics.samples[statistics.sample_count - 1], &statistics.totals}) {
        sample->tallies[attacker].damage_dealt_to[victim] += static_cast<uint32_t>(points);
        sample->tallies[attacker].kills_of[victim] += is_killed;
    }
}

// Nobody mourns the sheep or the bomb-carrier that his own side has used up.
bool loss_is_announced(int16_t monster_class, bool is_by_own_team)
{
    return monster_class != class_observer &&
        !(is_by_own_team && (monster_class == class_suicide || monster_class == class_ambient_life));
}

void score_key_unit(int16_t killers, int16_t victims, bool is_unscored)
{
    if (game_data->net_game_type == scoring_assassination && !is_unscored)
        add_team_points(killers, killers == victims ? -1 : 1);
    else if (game_data->net_game_type == scoring_hunting)
        add_team_points(killers, 1);
}

} // namespace

void initialize_statistics()
{
    statistics.is_valid = false;
    clear_post_game_standings();
}

void initialize_statistics_for_new_map()
{
    statistics = {.is_valid = true, .evaluation_countdown = -1, .sample_count = 1, .ticks_per_sample = first_ticks_per_sample};
    for (tag texts : {"innn"_tag, "innr"_tag, "inne"_tag})
        load_string_list(texts);
    clear_rankings();
    rebuild_post_game_standings();
    clear_game_result();
}

void invalidate_statistics() { statistics.is_valid = false; }
void mark_statistics_valid() { statistics.is_valid = true; }

void update_statistics()
{
    if (game_data->flags & game_has_ended) {
        if (!statistics.end_is_processed)
            process_end();
        return;
    }
    if (--statistics.evaluation_countdown < 0) {
        statistics.evaluation_countdown = ticks_between_evaluations;
        ++statistics.evaluation_count;
        evaluate_game_end();
    }
    advance_history();
}

void evaluate_game_end_now()
{
    statistics.evaluation_countdown = 0;
    update_statistics();
}

uint16_t get_statistics_update_count() { return statistics.evaluation_count; }

void record_damage_statistics(int16_t attacker_unit_definition, int16_t victim_unit_definition, int16_t damage, bool is_killed,
    bool victim_is_key_unit, bool victim_is_unscored, int16_t victim_player)
{
    const unit_definition *victim_unit = unit_definitions.get_usable(victim_unit_definition);
    const monster_definition *kind = victim_unit ? get_monster_definition(victim_unit->monster) : nullptr;
    if (!kind || !statistics.is_valid || game_data->flags & game_has_ended)
        return;
    const unit_definition *attacker_unit = unit_definitions.get_usable(attacker_unit_definition);
    const player *attacker = attacker_unit ? players.get(attacker_unit->player) : nullptr;
    const player *victim = players.get(victim_unit->player);
    const bool is_same_team = attacker && victim && attacker->team == victim->team;
    const int32_t points = get_damage_points(*kind, damage);

    if (victim && !victim_is_unscored)
        tally_hit(attacker ? attacker_unit->player : no_player_tally, victim_unit->player, points, is_killed);
    if (attacker_unit && !is_same_team && kind->monster_class != class_ambient_life) {
        add_to_tally(statistics.unit_types[attacker_unit_definition].damage_dealt, points);
        statistics.unit_types[attacker_unit_definition].kills += is_killed;
    }
    add_to_tally(statistics.unit_types[victim_unit_definition].vitality_and_damage_taken, points);
    if (!is_killed)
        return;

    --statistics.unit_types[victim_unit_definition].units_alive;
    if (victim && victim_unit->player == get_local_player_index() && !victim_is_unscored &&
        loss_is_announced(kind->monster_class, is_same_team))
        queue_announcement(announcement_casualty);
    if (attacker && victim_is_key_unit) {
        const player *owner = victim ? victim : players.get(victim_player);
        score_key_unit(attacker->team, owner ? owner->team : NONE, victim_is_unscored);
    }
}

void record_unit_statistics(int16_t unit_definition, int32_t unit_delta, int32_t vitality_delta)
{
    if (unit_definition < 0 || unit_definition >= maximum_unit_types)
        return;
    unit_type_statistics &it = statistics.unit_types[unit_definition];
    it.units_received += unit_delta;
    it.units_alive += unit_delta;
    add_to_tally(it.vitality_received, vitality_delta);
    add_to_tally(it.vitality_and_damage_taken, vitality_delta);
}

void record_team_points(int16_t team_index, int16_t points)
{
    if (statistics.is_valid)
        statistics.samples[statistics.sample_count - 1].team_points[team_index] += points;
}

std::span<const unit_type_statistics> get_unit_statistics() { return statistics.unit_types; }
const unit_type_statistics &get_unit_type_statistics(int16_t unit_definition) { return statistics.unit_types[unit_definition]; }
const statistics_sample &get_statistics_totals() { return statistics.totals; }

statistics_history get_statistics_history()
{
    return {{statistics.samples, static_cast<size_t>(statistics.sample_count)}, statistics.ticks_per_sample,
        statistics.ticks_into_sample};
}

} // namespace vask
