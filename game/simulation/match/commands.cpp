#include "simulation/match/commands.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "cseries/memory.h"
#include "cseries/text.h"
#include "simulation/match/game_data.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr int32_t header_size = sizeof(command_header);
constexpr int32_t incoming_queue_reserve = 2 * maximum_command_size; // as much again may be lost where the ring wraps
constexpr int32_t incoming_queue_size = command_bytes_per_tick + incoming_queue_reserve;
constexpr int32_t outgoing_queue_size = 2048;

const int16_t header_codes[] = {_begin_bs_array, 1, _2byte, 2, _4byte, _end_bs_array};
const int16_t array_header_codes[] = {_begin_bs_array, 1, _2byte, _end_bs_array};
const registered_byte_swap_definition header_definition{"command header", header_size, header_codes};
const registered_byte_swap_definition array_header_definition{"command array header", 2, array_header_codes};

command_queue *incoming_queue;
command_queue *outgoing_queue;

uint8_t *bytes_of(command_header *command) { return reinterpret_cast<uint8_t *>(command); }

// Where the next size bytes go, or null.
uint8_t *extend_command(command_writer &writer, int64_t size)
{
    if (writer.is_too_long || size < 0 || writer.length + size > writer.capacity) {
        writer.is_too_long = true;
        writer.command->size = 0;
        return nullptr;
    }
    uint8_t *place = bytes_of(writer.command) + writer.length;
    writer.length += static_cast<int32_t>(size);
    writer.command->size = static_cast<int16_t>(writer.length);
    return place;
}

// The next size bytes, or null.
uint8_t *advance_reader(command_reader &reader, int64_t size)
{
    if (reader.is_damaged || size < 0 || reader.position + size > reader.command->size) {
        reader.is_damaged = true;
        return nullptr;
    }
    uint8_t *place = bytes_of(reader.command) + reader.position;
    reader.position += static_cast<int32_t>(size);
    return place;
}

} // namespace

bool command_is_valid(const command_header *command, int32_t bytes_received)
{
    return bytes_received >= header_size && command->size >= header_size && command->size <= bytes_received &&
        command->size <= maximum_command_size;
}

void byte_swap_command_header(command_header *command) { byte_swap_data(header_definition, command); }

void start_command(command_writer &writer, void *buffer, int32_t buffer_size, uint8_t type)
{
    writer = {static_cast<command_header *>(buffer), header_size, std::min(buffer_size, maximum_command_size), false};
    *writer.command = {header_size, type, command_without_player, 0};
}

void append_command_data(command_writer &writer, int32_t size, const void *data, const int16_t *codes)
{
    if (uint8_t *place = extend_command(writer, size)) {
        std::memcpy(place, data, size);
        byte_swap_data("command data", place, size, 1, codes);
    }
}

void append_command_array(
    command_writer &writer, uint16_t count, int32_t element_size, const void *elements, const int16_t *codes)
{
    uint8_t *place = extend_command(writer, 2 + static_cast<int64_t>(count) * element_size);
    if (!place)
        return;
    std::memcpy(place, &count, 2);
    byte_swap_data(array_header_definition, place);
    if (count && element_size) {
        std::memcpy(place + 2, elements, static_cast<size_t>(count) * element_size);
        byte_swap_data("command data", place + 2, element_size, count, codes);
    }
}

void append_command_string(command_writer &writer, const char *text, int32_t maximum_length)
{
    int32_t length = bounded_strlen(text, maximum_length);
    if (uint8_t *place = extend_command(writer, length + 1)) {
        std::memcpy(place, text, length);
        place[length] = 0;
    }
}

void start_reading_command(command_reader &reader, command_header *command) { reader = {command, header_size, false}; }

void *read_command_data(command_reader &reader, int32_t size, const int16_t *codes)
{
    uint8_t *place = advance_reader(reader, size);
    if (place)
        byte_swap_data("command data", place, size, 1, codes);
    return place;
}

void *read_command_array(command_reader &reader, uint16_t &count, int32_t element_size, const int16_t *codes)
{
    count = 0;
    uint8_t *header = advance_reader(reader, 2);
    if (!header)
        return nullptr;
    byte_swap_data(array_header_definition, header);
    uint16_t stored_count;
    std::memcpy(&stored_count, header, 2);
    uint8_t *elements = advance_reader(reader, static_cast<int64_t>(stored_count) * element_size);
    if (!elements)
        return nullptr;
    count = stored_count;
    if (count && element_size)
        byte_swap_data("command data", elements, element_size, count, codes);
    return elements;
}

const char *read_command_string(command_reader &reader, int32_t maximum_length)
{
    int32_t room = reader.is_damaged ? 0 : reader.command->size - reader.position;
    char *text = reinterpret_cast<char *>(bytes_of(reader.command) + reader.position);
    int32_t length = room > 0 ? bounded_strlen(text, std::min(maximum_length, room)) : 0;
    if (!advance_reader(reader, length + 1)) // the ending zero, too, lies inside
        return "";
    text[length] = 0;
    return text;
}

void initialize_command_queues()
{
    incoming_queue = new_command_queue("incoming", incoming_queue_size);
    if (!incoming_queue)
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate incoming command queues");
    outgoing_queue = new_command_queue("outgoing", outgoing_queue_size);
    if (!outgoing_queue)
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate outgoing command queues");
}

void reset_command_queues()
{
    reset_command_queue(*incoming_queue);
    reset_command_queue(*outgoing_queue);
}

void dispose_command_queues() {} // what is left is dropped by the next reset

bool enqueue_outgoing_command(const command_header *command) { return put_command(*outgoing_queue, command); }
command_header *dequeue_outgoing_command() { return take_command(*outgoing_queue, INT32_MAX); }

void enqueue_incoming_command(const command_header *command)
{
    if (!command_is_valid(command, maximum_command_size)) {
        log_message(__FILE__, __LINE__, "dropped a damaged command of player %d", command->player);
        return;
    }
    if (!put_command(*incoming_queue, command))
        mark_game_out_of_sync("the queue was full, and a command for tick %d is lost", command->time);
}

command_header *dequeue_incoming_command(int32_t game_time) { return take_command(*incoming_queue, game_time); }

int32_t incoming_queue_room()
{
    const command_queue &queue = *incoming_queue;
    int32_t room = queue.read_position - queue.write_position - incoming_queue_reserve;
    if (queue.read_position <= queue.write_position)
        room += queue.size;
    return std::max(room, 0);
}

void drain_incoming_queue()
{
    while (dequeue_incoming_command(INT32_MAX)) {
    }
}

command_queue *new_command_queue(const char *name, int32_t size)
{
    auto *queue = static_cast<command_queue *>(new_pointer(sizeof(command_queue) + size));
    if (queue)
        *queue = {name, 0, 0, 0, size, reinterpret_cast<uint8_t *>(queue + 1)};
    return queue;
}

void reset_command_queue(command_queue &queue) { queue.read_position = queue.write_position = 0; }

bool put_command(command_queue &queue, const command_header *command)
{
    int32_t size = command->size;
    if (!command_is_valid(command, maximum_command_size))
        return false;

    int32_t read = queue.read_position;
    int32_t write = queue.write_position;
    bool wraps = write >= read && write + size > queue.size;
    if (wraps) {
        if (read == 0)
            return false;
        write = 0;
    }
    int32_t free = read > write ? read - write : queue.size - write + read;
    if (free <= size) // a full ring would look like an empty one
        return false;

    if (wraps)
        queue.wrap_mark = queue.write_position;
    std::memcpy(queue.data + write, command, size);
    queue.write_position = write + size;
    return true;
}

command_header *take_command(command_queue &queue, int32_t latest_time)
{
    if (queue.read_position > queue.write_position && queue.read_position >= queue.wrap_mark)
        queue.read_position = 0;
    if (queue.read_position == queue.write_position)
        return nullptr;
    auto *command = reinterpret_cast<command_header *>(queue.data + queue.read_position);
    if (command->time > latest_time)
        return nullptr;
    queue.read_position += command->size;
    return command;
}

} // namespace vask
