#include "cseries/errors.h"

#include "cseries/exit_procedures.h"
#include "cseries/unicode.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/system.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <new>
#include <span>
#include <string>
#include <utility>

namespace vask {

namespace {

constexpr const char *error_names[number_of_error_kinds] = {
    "None",
    "Unknown",
    "User Quit or Cancel",
    "File system Read",
    "File system Write",
    "File system Open",
    "File system Create",
    "File system General",
    "Out of Memory",
    "Data Version Mismatch",
    "Data Corrupted",
    "Data Missing",
    "Data Mismatch",
    "Array Full",
    "Fatal Recursion",
    "Array Out of Bounds",
    "Assertion Failure",
    "Out of Sync",
    "Warning",
};

constexpr size_t memory_reserve_size = 4 << 20;

// Static, because modules report before the manager is initialized and while the program ends.
struct {
    error_kind pending;
    bool is_map_loaded;
    bool is_handling;
    platform::file_handle log = platform::no_file;
    int64_t log_length;
    void *memory_reserve;
    size_t lines_written_once[100]; // their hashes, since the last map
    size_t count_written_once;
} error_globals;

bool is_fatal(error_kind kind)
{
    return kind == error_out_of_memory || kind == error_assertion_failure || kind == error_out_of_sync;
}

// "game/cseries/files.cpp" is the module "files".
std::string get_module_name(const char *source_file)
{
    const char *slash = std::strrchr(source_file, '/');
    const std::string name = slash ? slash + 1 : source_file;
    return name.substr(0, name.find('.'));
}

std::string format_message(const char *format, va_list arguments)
{
    char message[1024]; // what is longer is cut
    std::vsnprintf(message, sizeof(message), format, arguments);
    return message;
}

std::string format_log_line(const char *source_file, int32_t line, const char *format, va_list arguments)
{
    const std::string text = format_message(format, arguments) + "\n";
    return source_file ? get_module_name(source_file) + ", line #" + std::to_string(line) + ": " + text : text;
}

// Containers end here. What the report and the exit procedures need was set aside for them.
void report_lack_of_memory()
{
    std::free(std::exchange(error_globals.memory_reserve, nullptr));
    std::set_new_handler([] { std::_Exit(error_out_of_memory); });
    report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate memory.");
}

} // namespace

void initialize_error_manager(const char *application_name, const char *log_file_name)
{
    close_error_log();
    if (platform::create_or_empty_file(log_file_name) == platform::file_ok)
        platform::open_file(log_file_name, platform::write_access, error_globals.log);
    error_globals.log_length = 0;
    register_atexit_function(__FILE__, __LINE__, close_error_log);
    if (!error_globals.memory_reserve)
        error_globals.memory_reserve = std::malloc(memory_reserve_size);
    std::set_new_handler(report_lack_of_memory);
    const std::string line = std::string(application_name) + " running under " + platform::get_system_name() +
        " ----------------------------------------------\n";
    write_log_line(line.c_str(), true);
    clear_pending_error();
}

void close_error_log()
{
    if (error_globals.log != platform::no_file)
        platform::close_file(error_globals.log);
    error_globals.log = platform::no_file;
}

bool report_error(error_kind kind, const char *source_file, int32_t line, const char *format, ...)
{
    if (error_globals.pending == error_none || is_fatal(kind))
        error_globals.pending = kind;

    if (format) {
        va_list arguments;
        va_start(arguments, format);
        std::string text = format_message(format, arguments);
        va_end(arguments);
        if (source_file) {
            const std::string place = get_module_name(source_file) + ", line #" + std::to_string(line) + ": ";
            if (error_globals.pending == error_assertion_failure)
                text = (is_fatal(kind) ? "halt in " : "pause in ") + place + text;
            else
                text = std::string("Error: ") + error_names[error_globals.pending] + " in " + place + text;
        }
        write_log_line((text + "\n").c_str(), false);
    }
    return is_fatal(kind) ? handle_error() : false;
}

void log_message(const char *source_file, int32_t line, const char *format, ...)
{
    if (!format)
        return;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = format_log_line(source_file, line, format, arguments);
    va_end(arguments);
    write_log_line(text.c_str(), false);
}

void log_once(const char *source_file, int32_t line, const char *format, ...)
{
    const std::span written(error_globals.lines_written_once, error_globals.count_written_once);
    if (written.size() == std::size(error_globals.lines_written_once))
        return;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = format_log_line(source_file, line, format, arguments);
    va_end(arguments);
    const size_t hash = std::hash<std::string>{}(text);
    if (std::ranges::find(written, hash) != written.end())
        return;
    error_globals.lines_written_once[error_globals.count_written_once++] = hash;
    write_log_line(text.c_str(), false);
}

bool handle_error()
{
    if (error_globals.pending == error_none || error_globals.is_handling)
        return false;
    error_globals.is_handling = true;
    if (is_fatal(error_globals.pending))
        exit_program(error_globals.pending);
    error_globals.pending = error_none;
    error_globals.is_handling = false;
    return true;
}

void clear_pending_error() { error_globals.pending = error_none; }

error_kind get_pending_error() { return error_globals.pending; }

void set_error_manager_map_loaded(bool is_loaded)
{
    error_globals.is_map_loaded = is_loaded;
    if (!is_loaded)
        error_globals.count_written_once = 0;
}

void write_log_line(const char *text, bool with_time_stamp)
{
    std::string line;
    if (with_time_stamp) {
        const platform::date_and_time now = platform::local_date_and_time();
        char stamp[64];
        std::snprintf(stamp, sizeof(stamp), "%02d.%02d.%02d %02d:%02d:%02d  ", now.month, now.day, now.year % 100, now.hour,
            now.minute, now.second);
        line = stamp;
    }
    line += get_shown_text(text);
    if (error_globals.log == platform::no_file) {
        std::fputs(line.c_str(), stderr);
        return;
    }
    if (platform::write_at(error_globals.log, error_globals.log_length, static_cast<uint32_t>(line.size()), line.data()) ==
        platform::file_ok)
        error_globals.log_length += static_cast<int64_t>(line.size());
}

void report_assertion(const char *message, const char *source_file, int32_t line, bool halt)
{
    report_error(
        halt ? error_assertion_failure : error_warning, source_file, line, "%s", message ? message : "<no reason given>");
}

} // namespace vask
