#include "screens/post_game_report.h"

#include "cseries/sorting.h"
#include "cseries/text.h"
#include "definitions/string_definitions.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "simulation/match/game_data.h"
#include "simulation/match/scoring.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/unit_definitions.h"

#include <cstring>
#include <utility>

namespace vask {

namespace {

enum report_text : int16_t {
    one_survivor_format,
    survivors_format,
    damage_header = 3,
    kills_header,
    lost_header,
    enemy_losses_format,
    unit_header,
    enemy_lost_header,
    veterans_title,
    name_header,
    battles_header,
    experience_header,
    damage_ratio_format,
    kill_ratio_format,
    veteran_format = 16,
    share_format,
    name_format,
    number_format,
    losses_format,
    no_damage_text,
    no_losses_text,
};

constexpr uint16_t most_rows = 5;  // with the headers
constexpr int32_t least_merit = 6; // maps survived and experience

post_game_report report;

const char *get_text(report_text text) { return get_string_from_list(load_string_list("in03"_tag), text); }
std::string get_text(report_text format, std::initializer_list<text_argument> values)
{
    return fill_text(get_text(format), values);
}

void append_report_line(const std::string &line)
{
    if (report.text_size + line.size() + 1 >= sizeof(report.text))
        return;
    std::memcpy(report.text + report.text_size, line.c_str(), line.size() + 1);
    report.text_size += static_cast<uint32_t>(line.size() + 1);
}

void begin_section(report_section section, const std::string &title)
{
    report.sections |= 1u << section;
    append_report_line(title);
}

// A table appears with its first row, and ends when it is full.
struct report_table {
    report_section section;
    std::string title;
    std::vector<report_text> headers;

    void add_row(std::initializer_list<std::string> cells) const
    {
        uint16_t &count = report.row_counts[section];
        if (count == most_rows)
            return;
        if (!count) {
            begin_section(section, title);
            for (report_text header : headers)
                append_report_line(get_text(header));
            ++count;
        }
        for (const std::string &cell : cells)
            append_report_line(cell);
        ++count;
    }
};

struct unit_summary {
    int16_t definition; // of a monster
    int32_t kills, units_lost, units_received;
    int64_t damage_dealt, damage_taken;

    std::string get_name() const
    {
        return get_text(name_format, {get_monster_definition_name(definition, units_received == 1 ? 1 : 2)});
    }
};

// Of the local team, or of all others.
std::vector<unit_summary> summarize_units_by_definition(bool of_local_team)
{
    std::vector<unit_summary> summaries;
    for (int16_t index = 0; index < monster_definitions.count; ++index)
        summaries.push_back({index});
    for (int16_t index = 0; index < unit_definitions.count; ++index) {
        const unit_definition *unit = unit_definitions.get_usable(index);
        const player *owner = unit ? players.get(unit->player) : nullptr;
        const monster_definition *kind = owner ? get_monster_definition(unit->monster) : nullptr;
        const unit_type_statistics &it = get_unit_type_statistics(index);
        if (!kind || kind->flags & monster_cannot_be_autotargeted || (owner->team == get_local_team_index()) != of_local_team ||
            !it.units_received)
            continue;
        unit_summary &sum = summaries[unit->monster];
        sum.kills += it.kills;
        sum.units_lost += it.get_units_lost();
        sum.units_received += it.units_received;
        sum.damage_dealt += it.damage_dealt;
        sum.damage_taken += int64_t{it.vitality_and_damage_taken} - it.vitality_received;
    }
    return summaries;
}

template <class number> void sort_highest_first(std::vector<unit_summary> &summaries, number unit_summary::*field)
{
    heapsort(summaries.data(), static_cast<uint32_t>(summaries.size()),
        [=](const unit_summary &a, const unit_summary &b) { return a.*field > b.*field ? -1 : a.*field < b.*field; });
}

template <class number> number add_up(const std::vector<unit_summary> &summaries, number unit_summary::*field)
{
    number sum = 0;
    for (const unit_summary &it : summaries)
        sum += it.*field;
    return sum;
}

void report_units(std::vector<unit_summary> own, int32_t alive)
{
    const report_table table = {report_own_units, get_text(alive == 1 ? one_survivor_format : survivors_format, {alive}),
        {unit_header, damage_header, kills_header, lost_header}};
    const auto dealt = static_cast<double>(add_up(own, &unit_summary::damage_dealt));
    sort_highest_first(own, &unit_summary::damage_dealt);
    for (const unit_summary &it : own)
        if (it.units_received && get_monster_definition(it.definition)->monster_class != class_observer)
            table.add_row(
                {it.get_name(), get_text(share_format, {dealt ? static_cast<double>(it.damage_dealt) * 100 / dealt : 0.0}),
                    get_text(number_format, {it.kills}), get_text(losses_format, {it.units_lost, it.units_received})});
}

void report_survivors()
{
    const report_table table = {report_veterans, get_text(veterans_title), {name_header, battles_header, experience_header}};
    int16_t count;
    const monster_initializer *veterans = get_monster_initializers(&count);
    for (const monster_initializer &it : std::span(veterans, count > 1 ? count : 0)) {
        const int16_t index = find_definition(monster_definitions, it.monster_tag);
        const monster_definition *kind = get_monster_definition(index);
        if (!kind || it.carried_byte + it.experience < least_merit)
            continue;
        const char *name =
            it.own_name[0] ? it.own_name : get_string_from_list(kind->names_list, static_cast<uint8_t>(it.name_index));
        table.add_row({get_text(veteran_format, {name, get_monster_definition_name(index, 1)}),
            get_text(number_format, {it.carried_byte}), get_text(number_format, {it.experience})});
    }
}

void report_enemies(std::vector<unit_summary> enemies)
{
    sort_highest_first(enemies, &unit_summary::units_lost);
    std::erase_if(enemies, [](const unit_summary &it) { return !it.units_received || it.units_lost < 1; });
    const report_table table = {report_enemy_losses,
        get_text(enemy_losses_format, {add_up(enemies, &unit_summary::units_lost)}), {unit_header, enemy_lost_header}};
    for (const unit_summary &it : enemies)
        table.add_row({it.get_name(), get_text(number_format, {it.units_lost})});
}

void report_ratio(report_section section, report_text format, double gained, int64_t lost, report_text without_loss)
{
    begin_section(section, lost ? get_text(format, {gained / static_cast<double>(lost)}) : get_text(without_loss));
}

// The control.

constexpr int16_t report_width = 330, title_height = 25, row_height = 14, section_gap = 10;
constexpr int16_t column_edges[number_of_report_sections][4] = {{}, {150, 200, 250, 330}, {230, 280, 330}, {150, 200}};

struct report_data : control_data {
    rgb_color title = white_color, first_row = white_color, other_rows = white_color;
};

void draw_report(bitmap &destination, const rectangle &bounds, const report_data &colors)
{
    uint32_t offset = 0;
    int32_t top = bounds.top;
    const auto write_next = [&](int32_t left, int32_t right, int32_t height, int16_t font, const rgb_color &color) {
        rectangle box = {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(right - left)};
        offset_rect(box, static_cast<int16_t>(bounds.left + left), static_cast<int16_t>(top));
        draw_text(destination, nullptr, box, nullptr, get_interface_font(font), plain_text, color,
            next_post_game_report_string(report, offset), text_has_shadow | (left ? text_is_right_aligned : 0u));
    };
    for (int16_t section = 0; section < number_of_report_sections; ++section) {
        if (!(report.sections >> section & 1))
            continue;
        write_next(0, report_width, title_height, narration_header_font, colors.title);
        top += title_height;
        for (int32_t row = 0; row < report.row_counts[section]; ++row, top += row_height) {
            int16_t left = 0;
            for (int16_t right : column_edges[section])
                if (right)
                    write_next(
                        std::exchange(left, right), right, row_height, system_font, row ? colors.other_rows : colors.first_row);
        }
        top += section_gap;
    }
}

} // namespace

void build_post_game_report()
{
    report = {};
    const team *local = teams.get(get_local_team_index());
    const team_result *result = find_team_result(get_local_team_index());
    if (!local || local->captain == NONE || !result)
        return;
    const std::vector<unit_summary> own = summarize_units_by_definition(true);
    begin_section(report_title, get_string_from_list(get_mesh_header()->description_list, 0));
    report_units(own, result->units_alive);
    if (game_data->end_state == end_state_success || game_data->end_state == end_state_failure)
        report_survivors();
    report_enemies(summarize_units_by_definition(false));
    report_ratio(report_damage_ratio, damage_ratio_format, std::max(result->damage_score, 0),
        add_up(own, &unit_summary::damage_taken), no_damage_text);
    report_ratio(report_kill_ratio, kill_ratio_format, result->kills, result->units_lost, no_losses_text);
}

const post_game_report &get_post_game_report_text() { return report; }

const char *next_post_game_report_string(const post_game_report &from, uint32_t &offset)
{
    if (offset >= from.text_size)
        return "";
    const char *text = from.text + offset;
    offset += static_cast<uint32_t>(std::strlen(text) + 1);
    return text;
}

int32_t report_control_handler(const control_event &event)
{
    if (event.message == control_create)
        event.item->data = std::make_unique<report_data>();
    else if (event.message == control_draw)
        draw_report(*event.destination, event.item->bounds, static_cast<const report_data &>(*event.item->data));
    return 0;
}

void report_control_set_colours(
    dialog *owner, uint16_t item, const rgb_color *title, const rgb_color *first_row, const rgb_color *other_rows)
{
    auto *data = get_control_data<report_data>(owner, item);
    if (!data)
        return;
    data->title = title ? *title : data->title;
    data->first_row = first_row ? *first_row : data->first_row;
    data->other_rows = other_rows ? *other_rows : data->other_rows;
    redraw_control(owner, item);
}

} // namespace vask
