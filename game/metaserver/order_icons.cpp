#include "metaserver/order_icons.h"

#include "cseries/text.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <string_view>

namespace vask {

namespace {

constexpr std::string_view name_start = "internal order icons";
constexpr int32_t most_collections_looked_at = 500;
constexpr size_t icons_per_collection = 64;

} // namespace

order_icon_table build_order_icon_table()
{
    std::vector<tag_identifier> found = search_tags({.group = ".256"_tag}, most_collections_looked_at);
    std::erase_if(found, [](tag_identifier it) { return !std::string_view(get_tag_name(it)).starts_with(name_start); });
    std::ranges::stable_sort(
        found, [](const char *a, const char *b) { return compare_strings_ignoring_case(a, b) < 0; }, get_tag_name);
    order_icon_table table(found.size());
    std::ranges::transform(found, table.begin(), get_tag_subgroup);
    return table;
}

order_icon get_order_icon(const order_icon_table &table, uint16_t number)
{
    if (number / icons_per_collection < table.size())
        return {table[number / icons_per_collection], static_cast<int16_t>(number % icons_per_collection)};
    return {table.empty() ? no_tag : table.front(), 0};
}

} // namespace vask
