#include "definitions/string_definitions.h"

#include "cseries/characters.h"
#include "cseries/errors.h"
#include "definitions/definition_groups.h"

#include <cstring>
#include <iterator>
#include <memory>
#include <vector>

namespace vask {

namespace {

// These tags are plain text: the groups only keep the books.
struct text_definition {
    int32_t size; // of the tag's data
};

struct loaded_text {
    std::unique_ptr<char[]> text; // the tag's data, strings ended in place
    std::vector<const char *> strings;
};

definition_group_of<text_definition, loaded_text> strings{
    {.name = "string", .group_tag = "text"_tag, .version = 1, .maximum = 32}};
definition_group_of<text_definition, loaded_text> string_lists{
    {.name = "string list", .group_tag = "stli"_tag, .version = 1, .maximum = 128}};

std::vector<loaded_text> unloaded_lists; // others may hold addresses in them until the map ends

constexpr bool ends_line(uint16_t character) { return character == 0 || character == '\n' || character == '\r'; }

// Lines; empty ones don't count.
void split_list(char *text, int32_t size, std::vector<const char *> &result)
{
    bool starts_string = true;
    for (char *position = text; position < text + size; ++position) {
        if (ends_line(static_cast<uint8_t>(*position)))
            *position = 0;
        else if (starts_string)
            result.push_back(position);
        starts_string = !*position;
    }
}

// Lines, empty ones too. "|r" is a line break inside one.
void split_dialog_texts(char *text, int32_t, std::vector<const char *> &result)
{
    const char *string = text;
    const char *next = text;
    for (;;) {
        char *position = text + (next - text);
        uint16_t character = get_next_character(next);
        if (ends_line(character)) {
            *position = 0;
            result.push_back(string);
            string = next;
            if (!character)
                return;
        } else if (position[0] == '|' && position[1] == 'r') {
            position[0] = '\r';
            position[1] = '\n';
        }
    }
}

void take_whole_text(char *text, int32_t, std::vector<const char *> &result) { result.push_back(text); }

using text_splitter = void(char *text, int32_t size, std::vector<const char *> &result);

struct text_kind {
    tag group_tag;
    definition_group_of<text_definition, loaded_text> &group;
    text_splitter *split;
};
const text_kind text_kinds[] = {
    {"text"_tag, strings, take_whole_text},
    {"stli"_tag, string_lists, split_list},
    {"temp"_tag, string_lists, split_list},
    {"ditl"_tag, string_lists, split_dialog_texts},
};

int16_t load_text(const text_kind &kind, tag subgroup_tag, bool reads_ahead)
{
    auto &[group_tag, group, split] = kind;
    if (subgroup_tag == no_tag)
        return NONE;
    if (int16_t index = find_definition(group, subgroup_tag); index != NONE)
        return index;

    tag_identifier source = find_tag(group_tag, subgroup_tag);
    if (source == no_tag_identifier) {
        report_error(
            error_file_read, __FILE__, __LINE__, "couldn't read tag header for string '%s'.", tag_to_string(subgroup_tag));
        return NONE;
    }
    text_definition definition{get_tag_size(source)};
    loaded_text loaded{std::make_unique<char[]>(definition.size + 1), {}};
    const auto read = reads_ahead ? tag_file_read_ahead : tag_file_read;
    if (definition.size && !read(source, 0, definition.size, loaded.text.get())) {
        report_error(error_file_read, __FILE__, __LINE__, "couldn't read string data for %s.", get_tag_name(source));
        log_tag_file(source);
        return NONE;
    }
    split(loaded.text.get(), definition.size, loaded.strings);

    int16_t index = add_definition(group, subgroup_tag, &definition);
    if (index != NONE)
        *group.get_run_time(index) = std::move(loaded);
    return index;
}

} // namespace

void initialize_string_definitions()
{
    allocate_definition_group(strings);
    allocate_definition_group(string_lists);
}

void initialize_string_definitions_for_new_map()
{
    initialize_definition_group(strings);
    initialize_definition_group(string_lists);
}

void dispose_string_definitions()
{
    dispose_definition_group(strings);
    dispose_definition_group(string_lists);
    unloaded_lists.clear();
}

int16_t load_string_definition(tag group_tag, tag subgroup_tag, bool reads_ahead)
{
    for (const text_kind &kind : text_kinds)
        if (kind.group_tag == group_tag)
            return load_text(kind, subgroup_tag, reads_ahead);
    return NONE;
}

int16_t load_string(tag subgroup_tag) { return load_string_definition("text"_tag, subgroup_tag, false); }

int16_t load_string_list(tag subgroup_tag) { return load_string_definition("stli"_tag, subgroup_tag, false); }

int16_t load_template_string_list(tag subgroup_tag) { return load_string_definition("temp"_tag, subgroup_tag, false); }

int16_t load_dialog_string_list(tag subgroup_tag)
{
    if (find_tag("ditl"_tag, subgroup_tag) == no_tag_identifier)
        return NONE;
    return load_string_definition("ditl"_tag, subgroup_tag, false);
}

const char *get_string_text(int16_t string_index, int16_t *length)
{
    const loaded_text *loaded = strings.get_run_time(string_index);
    const char *text = loaded ? loaded->text.get() : "";
    if (length)
        *length = static_cast<int16_t>(strlen(text));
    return text;
}

int32_t get_string_list_count(int16_t list_index)
{
    const loaded_text *loaded = string_lists.get_run_time(list_index);
    return loaded ? static_cast<int32_t>(loaded->strings.size()) : 0;
}

const char *get_string_from_list(int16_t list_index, int32_t string_index)
{
    if (string_index < 0 || string_index >= get_string_list_count(list_index))
        return "";
    return string_lists.get_run_time(list_index)->strings[string_index];
}

std::string get_string_without_plugins(tag list, int32_t string_index)
{
    std::vector<uint8_t> data;
    std::vector<const char *> texts;
    if (read_tag_without_plugins("stli"_tag, list, data)) {
        data.push_back(0);
        split_list(reinterpret_cast<char *>(data.data()), static_cast<int32_t>(data.size()), texts);
    }
    return string_index >= 0 && string_index < std::ssize(texts) ? texts[static_cast<size_t>(string_index)] : "";
}

void unload_string_list(int16_t list_index)
{
    loaded_text *loaded = string_lists.get_run_time(list_index);
    if (loaded && list_index != string_lists.count - 1)
        unloaded_lists.push_back(std::move(*loaded));
    remove_definition(string_lists, list_index);
}

void detach_string_list(int16_t list_index) { detach_definition(string_lists, list_index); }

} // namespace vask
