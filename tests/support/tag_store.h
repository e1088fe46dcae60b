// A tag store in a folder of its own, empty and open.
#pragma once

#include "cseries/errors.h"
#include "definitions/definition_groups.h"
#include "images/collection_format.h"
#include "images/fonts.h"
#include "platform/files.h"
#include "tag_files/local_tags.h"
#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <string>
#include <type_traits>
#include <vector>

struct tag_store_test : testing::Test {
    temporary_folder folder;

    tag_store_test()
    {
        platform::set_game_folder(folder.path.c_str());
        vask::initialize_error_manager("tests"); // its log lies in the folder too
        vask::initialize_tag_files();
        vask::open_tag_files();
    }
    ~tag_store_test() override
    {
        vask::close_tag_files();
        vask::clear_pending_error();
    }
};

inline std::string to_text(const std::vector<uint8_t> &data) { return {data.begin(), data.end()}; }

inline vask::tag_identifier make_tag(
    vask::tag group, vask::tag subgroup, const char *name, const std::string &data, int16_t version = 1)
{
    vask::tag_identifier identifier = vask::create_local_tag_with_subgroup(group, subgroup, name, version);
    EXPECT_TRUE(vask::tag_file_write(identifier, 0, static_cast<uint32_t>(data.size()), data.data()));
    return identifier;
}

// A tag that holds one record, given as it is in memory.
template <class record>
vask::tag_identifier make_record_tag(
    vask::tag group, vask::tag subgroup, record value, const int16_t *codes, int16_t version = 1)
{
    vask::byte_swap_data("record", &value, sizeof(value), 1, codes);
    return make_tag(
        group, subgroup, vask::tag_to_string(subgroup), {reinterpret_cast<const char *>(&value), sizeof(value)}, version);
}

template <class record, class run_time>
vask::tag_identifier make_definition_tag(
    const vask::definition_group_of<record, run_time> &group, vask::tag subgroup, const std::type_identity_t<record> &value)
{
    return make_record_tag(group.group_tag, subgroup, value, group.byte_order->codes, static_cast<int16_t>(group.version));
}

inline void delete_tag_if_there(vask::tag group, vask::tag subgroup)
{
    if (const vask::tag_identifier old = vask::find_tag(group, subgroup); old != vask::no_tag_identifier)
        vask::delete_local_tag(old);
}

template <class group_type, class record>
void replace_definition_tag(group_type &group, vask::tag subgroup, const record &value)
{
    delete_tag_if_there(group.group_tag, subgroup);
    make_definition_tag(group, subgroup, value);
}

inline vask::tag_identifier make_collection_tag(vask::tag code, const vask::collection_contents &contents)
{
    return make_tag(vask::collection_group, code, vask::tag_to_string(code), to_text(vask::encode_collection(contents)),
        vask::collection_version);
}

inline vask::tag_identifier make_font_tag(vask::tag code, const vask::font_source &font)
{
    using namespace vask;
    return make_tag("font"_tag, code, tag_to_string(code), to_text(encode_font(font)));
}

inline std::string read_tag(vask::tag_identifier identifier)
{
    std::string data(static_cast<size_t>(std::max(vask::get_tag_size(identifier), 0)), 0);
    return vask::tag_file_read(identifier, 0, static_cast<uint32_t>(data.size()), data.data()) ? data : "unreadable";
}
