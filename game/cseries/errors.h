// The error manager and the log.
//
// report_error writes to the log and leaves its kind pending; handle_error, called after each larger
// step, acts on what is pending. Any pending report, a warning too, makes a map's start fail: what
// may be absent is looked for first, and what is only worth knowing goes to log_message.
//
// Today's programs don't call report_assertion.
#pragma once

#include <cstdint>

namespace vask {

enum error_kind : int16_t {
    error_none,
    error_unknown,
    error_user_cancel,
    error_file_read,
    error_file_write,
    error_file_open,
    error_file_create,
    error_file_general,
    error_out_of_memory, // fatal
    error_version_mismatch,
    error_data_corrupted,
    error_data_missing,
    error_data_mismatch,
    error_array_full,
    error_fatal_recursion,
    error_out_of_bounds,
    error_assertion_failure, // fatal
    error_out_of_sync,       // fatal
    error_warning,
    number_of_error_kinds,
};

constexpr const char *game_log = "vask_log.txt";

// Begins the log anew. From then on a failed new is a fatal report.
void initialize_error_manager(const char *application_name, const char *log_file_name = game_log);
void close_error_log();

// Pass __FILE__ and __LINE__; the log names the module. A fatal kind ends the program and does not
// come back, except inside an exit procedure. The result is false, so that callers can return it.
bool report_error(error_kind kind, const char *source_file, int32_t line, const char *format, ...)
    __attribute__((format(printf, 4, 5)));

// A line for the log alone.
void log_message(const char *source_file, int32_t line, const char *format, ...) __attribute__((format(printf, 3, 4)));

// The same for what a stranger's packets or a map's script may cause without end: a line is written once a map, and of
// all such lines only the first hundred.
void log_once(const char *source_file, int32_t line, const char *format, ...) __attribute__((format(printf, 3, 4)));

// True when something was pending: the caller abandons what it was doing. Ends the program for a
// fatal kind.
bool handle_error();

void clear_pending_error();
error_kind get_pending_error();
void set_error_manager_map_loaded(bool is_loaded);
void write_log_line(const char *text, bool with_time_stamp); // the log is in UTF-8, for other programs

void report_assertion(const char *message, const char *source_file, int32_t line, bool halt);

} // namespace vask
