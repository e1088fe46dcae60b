// Creating and changing tags.
//
// Only local tags can change. A tag of a data file is first copied to a local one, which then takes
// its place; so every operation that changes a tag takes its identifier by reference and may replace it.
#pragma once

#include "tag_files/tag_files.h"

namespace vask {

// A local tag of that group and name is replaced and its subgroup kept, as is that of a tag in a data
// file; otherwise the subgroup is made from the name. no_tag_identifier when it can't be made.
tag_identifier create_local_tag(tag group, const char *name, int16_t version);

// For data whose code other data refers to.
tag_identifier create_local_tag_with_subgroup(tag group, tag subgroup, const char *name, int16_t version);

// The same with all of its data. The tag that it replaces goes only when all is written.
tag_identifier write_whole_local_tag(tag group, const char *name, int16_t version, std::span<const uint8_t> data);

// What that wrote, even where a tag with the same code hides it. False when its version or its size differs.
bool read_whole_local_tag(tag group, const char *name, int16_t version, std::span<uint8_t> data);

bool delete_local_tag(tag_identifier identifier);              // the tag that it hid comes back
tag_identifier find_renamed_copy(tag group, const char *name); // of a data file's tag, which would come back with this name
bool make_tag_local(tag_identifier &identifier);
void remeasure_local_tag(tag_identifier identifier); // another program may have written it since
int32_t count_hidden_local_tags(); // by others with the same code, as two map makers' tags may have; copies don't count

bool tag_file_write(tag_identifier &identifier, uint32_t offset, uint32_t size, const void *data);
bool tag_file_write_byte_swapped(tag_identifier &identifier, uint32_t offset, int32_t record_size, int32_t record_count,
    const void *records, const int16_t *codes); // no codes: as they are

// The tag gets exactly this data, or stays as it was.
bool replace_tag_data(tag_identifier &identifier, std::span<const uint8_t> data);

// Of the info, name, user data, version and destination are taken.
bool set_tag_info(tag_identifier &identifier, const tag_info &info);
bool set_tag_name(tag_identifier &identifier, const char *name);
bool set_tag_user_data(tag_identifier &identifier, uint32_t user_data);
bool set_tag_version(tag_identifier &identifier, int16_t version);
bool set_tag_destination(tag_identifier &identifier, int16_t destination);

} // namespace vask
