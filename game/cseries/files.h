// Files by name and number.
//
// A file is opened by its name and then named by a small number. Operations answer 0 or the error
// code of the file service. Names are written with backslashes and found whatever their letter
// case; see platform/files.h. The tag store uses the file service directly.
//
// Today's programs call only file_exists, convert_colon_path, scan_directory and
// find_cd_drive_by_volume_name.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vask {

using file_reference = int16_t; // NONE: no file

constexpr int32_t maximum_path_length = 256;

int16_t create_file(const char *name, tag file_type);
int16_t create_directory(const char *path);
int16_t open_file_for_reading(const char *name, file_reference *file);
int16_t open_file_write_only(const char *name, file_reference *file);
int16_t open_file_read_write(const char *name, file_reference *file);
int16_t close_file(file_reference file);

uint32_t get_file_position(file_reference file);
int16_t set_file_position(file_reference file, uint32_t position);
uint32_t get_file_length(file_reference file);
int16_t set_file_length(file_reference file, uint32_t length);
int16_t read_file(file_reference file, uint32_t count, void *buffer); // fewer bytes at the end are no error
int16_t write_file(file_reference file, uint32_t count, const void *buffer);
int16_t read_file_at_position(file_reference file, uint32_t position, uint32_t count, void *buffer);
int16_t write_file_at_position(file_reference file, uint32_t position, uint32_t count, const void *buffer);

int16_t delete_file(const char *name);
bool rename_file(const char *path, const char *new_file_name);
int16_t copy_file(const char *source, const char *destination);
bool file_exists(const char *name);
int16_t get_file_creation_time(const char *name, uint32_t *time);
bool get_free_disk_space(const char *path, uint32_t *bytes); // at most 4 GB - 1

// Paths.
void get_program_file_name(char *path);
void get_file_name_from_path(const char *path, char *name);
void set_file_name_in_path(char *path, const char *name);
int16_t convert_colon_path(const char *colon_path, char *path);
int16_t build_path(const char *folder, const char *relative_path, char *path);
int16_t get_full_path(const char *relative_path, char *path);
bool get_windows_folder(char *path);
bool same_file_name(const char *a, const char *b);
bool same_file_name_ignoring_case(char *a, char *b); // lower-cases both

// What the mode names of a file's path: the folder, the name up to its last dot, what follows the dot.
enum path_parts : uint16_t { path_folder = 1, path_base_name = 2, path_extension = 4 };
std::string format_file_specification_path(const char *path, uint16_t parts);

// The paths of a folder's files, in the order of their names; sub-folders at most 8 deep.
std::vector<std::string> scan_directory(const std::string &folder, bool enters_folders);

// The folder of the setting disc_folder is a drive with the game's disc in it.
constexpr const char *game_disc_label = "vask2";
bool find_cd_drive_by_volume_name(const char *volume_name, char *drive_name);

// The desktop's own choosers, for files in the game folder.
bool choose_file_to_open(char *path, tag file_type);
bool choose_file_to_save(char *path, const char *prompt, const char *default_name, bool *exists);

// Opens a file of the game folder, or a web address, with the program that the desktop has for it. An
// address that came from another machine goes to platform::open_web_address, which opens no file.
int16_t open_with_shell(const char *path);

} // namespace vask
