// All that the editor knows about a group of tags: its dialog, what a new tag holds, its byte order.
#pragma once

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"

#include <memory>
#include <span>
#include <vector>

class QWidget;

namespace vask::editor {

class CTagDialog;

using editor_factory = std::unique_ptr<CTagDialog> (*)(tag group, tag subgroup, QWidget *parent);
using user_data_procedure = uint32_t (*)(const void *definition); // in memory order

enum tag_group_editor_flags : uint32_t {
    group_is_hidden = 0x1,     // in the tree only when Shift was held
    group_has_name_list = 0x2, // in the tag-name cache
};

struct tag_group_editor {
    tag group;
    editor_factory factory;
    uint32_t flags;
    const byte_swap_definition *byte_order; // of the record that the tag starts with
    const void *default_definition;         // in memory order
    user_data_procedure user_data;
    void (*swap_inner_records)(void *definition); // what the codes leave raw; the rest is in memory order
};

std::span<const tag_group_editor> get_tag_group_editors();
const tag_group_editor *find_tag_group_editor(tag group); // null when there is none

bool tag_group_has_editor(tag group);
bool tag_group_is_hidden(tag group);
std::unique_ptr<CTagDialog> create_tag_editor(tag group, tag subgroup, QWidget *parent); // null without an editor

std::vector<uint8_t> get_tag_group_default(tag group); // in file order; empty when there is none
int32_t get_tag_group_definition_size(tag group);      // of the default
user_data_procedure get_tag_group_user_data_proc(tag group);
uint32_t compute_user_data(tag group, std::span<const uint8_t> data); // of a tag's data; 0 without a procedure

void swap_to_memory_order(tag group, void *definition);
void swap_to_file_order(tag group, void *definition);

} // namespace vask::editor
