#include "tag_files/tag_table.h"

#include "cseries/errors.h"
#include "tag_files/tag_groups.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace vask {

namespace {

constexpr uint32_t number_of_buckets = 16384;
constexpr uint16_t first_identifier = 0x8000;

struct {
    std::vector<tag_header> headers = std::vector<tag_header>(maximum_tags); // identifier 0: a free slot
    int16_t lowest_free_slot = 0;
    uint16_t next_identifier = first_identifier;

    // Tags whose codes hash alike are chained in the order of their slots.
    std::vector<int16_t> first_in_bucket = std::vector<int16_t>(number_of_buckets, int16_t{NONE});
    std::vector<int16_t> next_in_bucket = std::vector<int16_t>(maximum_tags, int16_t{NONE});

    std::vector<int16_t> slots_of_all;
    std::vector<int16_t> slots_of_group[get_tag_group_count() + 1]; // the last: unknown groups
} table;

int16_t &get_bucket(tag group, tag subgroup)
{
    const uint32_t hash = (group * 0x9E3779B1u ^ subgroup) * 0x85EBCA6Bu;
    return table.first_in_bucket[hash / (0x100000000 / number_of_buckets)];
}

std::vector<int16_t> &get_group_slots(tag group)
{
    const tag_group_entry *entry = find_tag_group(group);
    return table.slots_of_group[entry ? entry - next_tag_group(nullptr) : get_tag_group_count()];
}

bool has_codes(const tag_header &header, tag group, tag subgroup)
{
    return header.subgroup == subgroup && header.group == group;
}

void insert_slot(std::vector<int16_t> &slots, int16_t slot)
{
    slots.insert(std::upper_bound(slots.begin(), slots.end(), slot), slot);
}

void erase_slot(std::vector<int16_t> &slots, int16_t slot) { slots.erase(std::lower_bound(slots.begin(), slots.end(), slot)); }

// A local tag wins, the last one of several; else the tag of the file opened last. A copy beside a local tag, whose name
// holds that of the original, never takes its place.
bool takes_precedence(const tag_header &later, const tag_header &winner)
{
    if (later.file_index == NONE && winner.file_index == NONE)
        return !std::strstr(later.name, winner.name);
    return later.file_index == NONE || (winner.file_index != NONE && later.file_index > winner.file_index);
}

void resolve_precedence(tag group, tag subgroup)
{
    tag_header *winner = nullptr;
    for (int16_t slot = get_bucket(group, subgroup); slot != NONE; slot = table.next_in_bucket[slot]) {
        tag_header &header = table.headers[slot];
        if (!has_codes(header, group, subgroup))
            continue;
        if (winner && !takes_precedence(header, *winner)) {
            header.flags |= tag_is_hidden;
            continue;
        }
        if (winner)
            winner->flags |= tag_is_hidden;
        header.flags &= ~tag_is_hidden;
        winner = &header;
    }
}

} // namespace

void clear_tag_table()
{
    for (int16_t slot : table.slots_of_all)
        table.headers[slot].identifier = 0;
    table.lowest_free_slot = 0;
    table.next_identifier = first_identifier;
    std::fill(table.first_in_bucket.begin(), table.first_in_bucket.end(), int16_t{NONE});
    table.slots_of_all.clear();
    for (std::vector<int16_t> &slots : table.slots_of_group)
        slots.clear();
}

int32_t count_free_tag_slots() { return maximum_tags - static_cast<int32_t>(table.slots_of_all.size()); }

tag_identifier add_tag_header(const tag_header &header)
{
    if (count_free_tag_slots() == 0) {
        report_error(error_array_full, __FILE__, __LINE__, "there are no more free tag_headers for '%s'", header.name);
        return no_tag_identifier;
    }
    int16_t slot = table.lowest_free_slot;
    while (table.headers[slot].identifier)
        ++slot;
    table.lowest_free_slot = static_cast<int16_t>(slot + 1);

    table.headers[slot] = header;
    table.headers[slot].identifier = table.next_identifier;
    table.next_identifier =
        table.next_identifier == 0xFFFF ? first_identifier : static_cast<uint16_t>(table.next_identifier + 1);

    int16_t *link = &get_bucket(header.group, header.subgroup);
    while (*link != NONE && *link < slot)
        link = &table.next_in_bucket[*link];
    table.next_in_bucket[slot] = *link;
    *link = slot;
    insert_slot(table.slots_of_all, slot);
    insert_slot(get_group_slots(header.group), slot);

    resolve_precedence(header.group, header.subgroup);
    return get_tag_identifier(slot);
}

void remove_tag_header(tag_identifier identifier)
{
    tag_header *header = get_tag_header(identifier);
    if (!header)
        return;
    const int16_t slot = static_cast<int16_t>(header - table.headers.data());
    int16_t *link = &get_bucket(header->group, header->subgroup);
    while (*link != slot)
        link = &table.next_in_bucket[*link];
    *link = table.next_in_bucket[slot];
    erase_slot(table.slots_of_all, slot);
    erase_slot(get_group_slots(header->group), slot);
    header->identifier = 0;
    table.lowest_free_slot = std::min(table.lowest_free_slot, slot);
    resolve_precedence(header->group, header->subgroup);
}

tag_header *get_tag_header(tag_identifier identifier)
{
    const uint32_t slot = identifier & 0xFFFF;
    if (slot >= maximum_tags)
        return nullptr;
    tag_header &header = table.headers[slot];
    const uint32_t expected = identifier >> 16;
    return header.identifier && (expected == 0 || expected == header.identifier) ? &header : nullptr;
}

tag_header *get_visible_tag_header(tag_identifier identifier)
{
    tag_header *header = get_tag_header(identifier);
    return header && !(header->flags & tag_is_hidden) ? header : nullptr;
}

tag_identifier get_tag_identifier(int32_t slot)
{
    return static_cast<uint32_t>(table.headers[slot].identifier) << 16 | static_cast<uint32_t>(slot);
}

tag_identifier find_tag(tag group, tag subgroup)
{
    for (int16_t slot = get_bucket(group, subgroup); slot != NONE; slot = table.next_in_bucket[slot]) {
        const tag_header &header = table.headers[slot];
        if (has_codes(header, group, subgroup) && !(header.flags & tag_is_hidden))
            return get_tag_identifier(slot);
    }
    return no_tag_identifier;
}

void show_tag_of_file(tag group, tag subgroup, int16_t file_index)
{
    for (int16_t slot = get_bucket(group, subgroup); slot != NONE; slot = table.next_in_bucket[slot])
        if (tag_header &header = table.headers[slot]; has_codes(header, group, subgroup) && header.file_index == file_index) {
            get_tag_header(find_tag(group, subgroup))->flags |= tag_is_hidden;
            header.flags &= ~tag_is_hidden;
            return;
        }
}

tag_identifier find_tag_without_plugins(tag group, tag subgroup)
{
    int16_t found = NONE;
    for (int16_t slot = get_bucket(group, subgroup); slot != NONE; slot = table.next_in_bucket[slot]) {
        const tag_header &header = table.headers[slot];
        if (has_codes(header, group, subgroup) && (header.file_type == install_file || header.file_type == local_tag_file) &&
            (found == NONE || takes_precedence(header, table.headers[found])))
            found = slot;
    }
    return found == NONE ? no_tag_identifier : get_tag_identifier(found);
}

std::span<const int16_t> get_tag_slots(tag group) { return group == no_tag ? table.slots_of_all : get_group_slots(group); }

} // namespace vask
