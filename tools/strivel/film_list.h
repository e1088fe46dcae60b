// The walk over the downloaded files: wrapped ones are stripped, and the members of archives join the list.
#pragma once

#include <span>
#include <string_view>

namespace strivel {

bool has_zip_suffix(std::string_view path);

void process_film_list(std::span<char *const> paths); // tells each outcome on the console

} // namespace strivel
