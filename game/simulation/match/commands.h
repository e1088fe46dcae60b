// Commands: every change that a player makes to the world.
//
// A command is a small record executed at one game time on every machine. Builders write commands into
// the outgoing queue. Stamped with that time (alone by shell/world_update, together by the server, see
// networking/lock_step), they enter the film and the incoming queue, from which they are executed.
//
// The payload is big-endian, packed without gaps, at any address: its blocks are copied out, not
// pointed at. A command is read once, and record_command comes before the reading.
//
// Today's programs don't call drain_incoming_queue.
#pragma once

#include <cstdint>

namespace vask {

constexpr int maximum_command_size = 2048;
constexpr int32_t command_bytes_per_tick = 8192; // a machine's queue holds them and one command more
constexpr uint8_t command_without_player = 255;

#pragma pack(push, 1)
struct command_header {
    int16_t size; // with the header
    uint8_t type;
    uint8_t player; // command_without_player until it is stamped
    int32_t time;   // game time of its execution
};
#pragma pack(pop)
static_assert(sizeof(command_header) == 8 && alignof(command_header) == 1);

// Whether a command that came from outside is whole within the bytes received (header already in
// the machine's order).
bool command_is_valid(const command_header *command, int32_t bytes_received);
void byte_swap_command_header(command_header *command);

// Writing. What does not fit into the buffer makes the command invalid: it is not queued.
struct command_writer {
    command_header *command;
    int32_t length;
    int32_t capacity;
    bool is_too_long;
};
void start_command(command_writer &writer, void *buffer, int32_t buffer_size, uint8_t type);
void append_command_data(command_writer &writer, int32_t size, const void *data, const int16_t *codes);
void append_command_array(
    command_writer &writer, uint16_t count, int32_t element_size, const void *elements, const int16_t *codes);
void append_command_string(command_writer &writer, const char *text, int32_t maximum_length);

// Reading. A read past the command's end gives null, an empty array or an empty text, and so do all
// that follow: whoever executes a command reads all of it first and drops it when it is damaged.
struct command_reader {
    command_header *command;
    int32_t position;
    bool is_damaged;
};
void start_reading_command(command_reader &reader, command_header *command);
void *read_command_data(command_reader &reader, int32_t size, const int16_t *codes);
void *read_command_array(command_reader &reader, uint16_t &count, int32_t element_size, const int16_t *codes);
const char *read_command_string(command_reader &reader, int32_t maximum_length);

template <class record> bool read_command_data(command_reader &reader, record &result, const int16_t *codes)
{
    const void *data = read_command_data(reader, sizeof(record), codes);
    if (data)
        __builtin_memcpy(&result, data, sizeof(record));
    return data != nullptr;
}

// The two queues.
void initialize_command_queues();
void reset_command_queues();
void dispose_command_queues();

bool enqueue_outgoing_command(const command_header *command); // false: no room, the command is lost
command_header *dequeue_outgoing_command();
void enqueue_incoming_command(const command_header *command);
command_header *dequeue_incoming_command(int32_t game_time); // null: nothing is due
int32_t incoming_queue_room();
void drain_incoming_queue();

// A ring of whole commands.
struct command_queue {
    const char *name;
    int32_t read_position;
    int32_t write_position;
    int32_t wrap_mark; // end of the valid bytes before the writer wrapped
    int32_t size;
    uint8_t *data;
};
command_queue *new_command_queue(const char *name, int32_t size);
void reset_command_queue(command_queue &queue);
bool put_command(command_queue &queue, const command_header *command);
command_header *take_command(command_queue &queue, int32_t latest_time); // valid until the next put

} // namespace vask
