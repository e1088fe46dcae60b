// MacBinary: a header of 128 bytes, the file's data fork, and a resource fork that nobody here needs.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace strivel {

constexpr size_t macbinary_header_size = 128;

bool is_macbinary_header(std::string_view header, uint32_t &data_fork_length);

// The file becomes its data fork, in its place and with its rights, or stays as it is. Answers what went wrong; "": nothing.
std::string strip_macbinary_file(const std::string &path, uint32_t data_fork_length);

} // namespace strivel
