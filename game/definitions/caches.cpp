#include "definitions/caches.h"

#include "cseries/memory.h"
#include "cseries/text.h"

#include <cstring>

namespace vask {

namespace {

void assign_to_pointer(void *owner, void *data) { *static_cast<void **>(owner) = data; }
void clear_pointer(void *owner) { *static_cast<void **>(owner) = nullptr; }

constexpr uint64_t round_up(uint64_t size) { return (size + 3) & ~uint64_t{3}; }

// What both caches have.
struct cache_base {
    char name[32]; // tells in a debugger which one it is
    uint8_t *buffer;
    uint32_t buffer_size;
    bool owns_buffer;
    assign_cached_data assign;
    purge_cached_data purge;
    float misses, requests;
};

template <class cache_type>
cache_type *make_cache(const char *name, uint32_t buffer_size, assign_cached_data assign, purge_cached_data purge, void *buffer)
{
    owned_pointer<cache_type> made{new_records<cache_type>(1)};
    if (!made)
        return nullptr;
    copy_text(made->name, name);
    made->buffer_size = buffer_size;
    made->owns_buffer = !buffer;
    made->buffer = static_cast<uint8_t *>(buffer ? buffer : new_pointer(buffer_size));
    if (!made->buffer)
        return nullptr;
    const bool has_procedures = assign && purge;
    made->assign = has_procedures ? assign : assign_to_pointer;
    made->purge = has_procedures ? purge : clear_pointer;
    return made.release();
}

void dispose(cache_base *disposed)
{
    if (disposed && disposed->owns_buffer)
        dispose_pointer(disposed->buffer);
    dispose_pointer(disposed);
}

void record_request(cache_base &asked, bool is_found)
{
    asked.requests += 1;
    if (!is_found)
        asked.misses += 1;
}

// In front of the data. Blocks lie at multiples of 4 only: always copied out and in.
constexpr uint32_t header_size = 16;

template <class header> header read_header(const uint8_t *buffer, uint32_t offset)
{
    static_assert(sizeof(header) == header_size);
    header read;
    std::memcpy(&read, buffer + offset, header_size);
    return read;
}

template <class header> void write_header(uint8_t *buffer, uint32_t offset, const header &written)
{
    std::memcpy(buffer + offset, &written, header_size);
}

uint32_t get_header_offset(const cache_base &from, const void *data)
{
    return static_cast<uint32_t>(static_cast<const uint8_t *>(data) - from.buffer) - header_size;
}

} // namespace

// Blocks of any size.

namespace {

constexpr uint32_t no_block = 0xFFFFFFFF;
constexpr uint32_t block_is_locked = 1, block_is_purged = 2;

struct block_header {
    void *owner;
    uint32_t next; // in address order
    uint32_t size_and_flags;

    uint32_t size() const { return size_and_flags & ~(block_is_locked | block_is_purged); }
};

} // namespace

struct cache : cache_base {
    uint32_t last; // allocated, or no_block
};

namespace {

block_header read_block(const cache &from, uint32_t offset) { return read_header<block_header>(from.buffer, offset); }

void change_block_flags(cache &from, uint32_t offset, uint32_t set, uint32_t cleared)
{
    block_header header = read_block(from, offset);
    header.size_and_flags = (header.size_and_flags & ~cleared) | set;
    write_header(from.buffer, offset, header);
}

bool purge_cache_block(cache &from, uint32_t offset)
{
    const block_header header = read_block(from, offset);
    if (header.size_and_flags & block_is_purged)
        return false;
    from.purge(header.owner);
    change_block_flags(from, offset, block_is_purged, block_is_locked);
    return true;
}

bool purge_blocks(cache &from, uint32_t first, uint32_t end)
{
    bool has_purged = false;
    for (uint32_t block = first; block != end; block = read_block(from, block).next)
        has_purged |= purge_cache_block(from, block);
    return has_purged;
}

// Where a new block goes: between two that stay.
struct block_place {
    uint32_t offset;
    uint32_t previous; // no_block: at the buffer's start
    uint32_t next;
};

bool find_place(const cache &from, uint32_t size, block_place &place)
{
    if (from.last == no_block) {
        place = {0, no_block, no_block};
        return true;
    }
    const block_header last = read_block(from, from.last);
    place = {from.last + last.size(), from.last, last.next};
    bool has_wrapped = false;
    for (;;) {
        if (place.next == no_block || place.offset + uint64_t{size} <= place.next) {
            if (place.offset + uint64_t{size} <= from.buffer_size)
                return true;
            if (has_wrapped)
                return false;
            has_wrapped = true;
            place = {0, no_block, 0};
            continue;
        }
        const block_header in_the_way = read_block(from, place.next);
        if (in_the_way.size_and_flags & block_is_locked) {
            place.previous = place.next;
            place.offset = place.next + in_the_way.size();
        }
        place.next = in_the_way.next;
    }
}

} // namespace

cache *new_cache(const char *name, uint32_t capacity, assign_cached_data assign, purge_cached_data purge, void *buffer)
{
    cache *made = make_cache<cache>(name, capacity, assign, purge, buffer);
    if (made)
        made->last = no_block;
    return made;
}

void dispose_cache(cache *disposed) { dispose(disposed); }

void flush_cache(cache &flushed)
{
    if (flushed.last != no_block)
        purge_blocks(flushed, 0, no_block);
    flushed.last = no_block;
}

void *allocate_cache_block(cache &from, uint32_t data_size, void *owner, bool *has_purged)
{
    if (has_purged)
        *has_purged = false;
    const uint64_t size = round_up(uint64_t{data_size} + header_size);
    block_place place;
    if (size > from.buffer_size || !find_place(from, static_cast<uint32_t>(size), place))
        return nullptr;

    if (from.last != no_block) {
        const uint32_t first_in_the_way = place.previous == no_block ? 0 : read_block(from, place.previous).next;
        const bool purged = purge_blocks(from, first_in_the_way, place.next);
        if (has_purged)
            *has_purged = purged;
    }
    if (place.previous != no_block) {
        block_header previous = read_block(from, place.previous);
        previous.next = place.offset;
        write_header(from.buffer, place.previous, previous);
    }
    write_header(from.buffer, place.offset, block_header{owner, place.next, static_cast<uint32_t>(size)});
    from.last = place.offset;

    void *data = from.buffer + place.offset + header_size;
    from.assign(owner, data);
    return data;
}

void free_cache_block(cache &from, void *data) { purge_cache_block(from, get_header_offset(from, data)); }
void lock_cache_block(cache &from, void *data) { change_block_flags(from, get_header_offset(from, data), block_is_locked, 0); }
void unlock_cache_block(cache &from, void *data)
{
    change_block_flags(from, get_header_offset(from, data), 0, block_is_locked);
}

bool cache_is_full(const cache &asked) { return asked.last != no_block && read_block(asked, asked.last).next != no_block; }

void record_cache_request(cache &asked, bool is_found) { record_request(asked, is_found); }

cache_statistics get_cache_statistics(const cache &asked) { return {asked.misses, asked.requests, asked.buffer_size}; }

// Slots of one size.

namespace {

struct slot_header {
    void *owner;
    uint32_t is_locked;
    uint32_t last_use;
};

} // namespace

struct slot_cache : cache_base {
    uint32_t slot_size;
    uint32_t slot_count;
    uint32_t used_count;
    uint32_t next_use;
};

namespace {

slot_header read_slot(const slot_cache &from, uint32_t offset) { return read_header<slot_header>(from.buffer, offset); }

template <class change_procedure> void change_slot(slot_cache &from, void *data, change_procedure change)
{
    const uint32_t offset = get_header_offset(from, data);
    slot_header header = read_slot(from, offset);
    change(header);
    write_header(from.buffer, offset, header);
}

// The offset of the unlocked slot that was not used for the longest time; no_block when all are locked.
uint32_t find_oldest_slot(const slot_cache &from)
{
    uint32_t oldest = no_block, oldest_use = 0;
    for (uint32_t slot = 0; slot < from.used_count; ++slot) {
        const slot_header header = read_slot(from, slot * from.slot_size);
        if (!header.is_locked && (oldest == no_block || header.last_use < oldest_use)) {
            oldest = slot * from.slot_size;
            oldest_use = header.last_use;
        }
    }
    return oldest;
}

} // namespace

slot_cache *new_slot_cache(
    const char *name, uint32_t total_size, uint32_t data_size, assign_cached_data assign, purge_cached_data purge, void *buffer)
{
    const uint64_t slot_size = round_up(uint64_t{data_size} + header_size);
    const uint32_t slot_count = static_cast<uint32_t>(total_size / slot_size);
    const uint32_t buffer_size = static_cast<uint32_t>(slot_count * slot_size);
    slot_cache *made = make_cache<slot_cache>(name, buffer_size, assign, purge, buffer);
    if (made) {
        made->slot_size = static_cast<uint32_t>(slot_size);
        made->slot_count = slot_count;
    }
    return made;
}

void dispose_slot_cache(slot_cache *disposed) { dispose(disposed); }

void flush_slot_cache(slot_cache &flushed)
{
    for (uint32_t slot = 0; slot < flushed.used_count; ++slot)
        flushed.purge(read_slot(flushed, slot * flushed.slot_size).owner);
    flushed.used_count = 0;
}

void *allocate_cache_slot(slot_cache &from, void *owner)
{
    uint32_t offset;
    if (from.used_count < from.slot_count) {
        offset = from.used_count++ * from.slot_size;
    } else {
        offset = find_oldest_slot(from);
        if (offset == no_block)
            return nullptr;
        from.purge(read_slot(from, offset).owner);
    }
    write_header(from.buffer, offset, slot_header{owner, false, from.next_use++});
    void *data = from.buffer + offset + header_size;
    from.assign(owner, data);
    return data;
}

uint32_t count_free_cache_slots(const slot_cache &asked) { return asked.slot_count - asked.used_count; }

void touch_cache_slot(slot_cache &from, void *data)
{
    change_slot(from, data, [&](slot_header &header) { header.last_use = from.next_use++; });
}

void lock_cache_slot(slot_cache &from, void *data)
{
    change_slot(from, data, [](slot_header &header) { header.is_locked = true; });
}

void unlock_cache_slot(slot_cache &from, void *data)
{
    change_slot(from, data, [](slot_header &header) { header.is_locked = false; });
}

void record_slot_cache_request(slot_cache &asked, bool is_found) { record_request(asked, is_found); }

cache_statistics get_slot_cache_statistics(const slot_cache &asked)
{
    return {asked.misses, asked.requests, asked.buffer_size};
}

} // namespace vask
