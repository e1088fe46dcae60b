// Fields that show an array inside a tag as a list, and open an element's editor on a row.
//
//     DDX_ListEditor<CAttackDlg>(it.attacks, it.attack_count, &monster_attack::projectile_tag, "proj"_tag,
//         "Attack #", default_attack)
#pragma once

#include "editor/fields.h"

#include <span>

namespace vask::editor {

// An array whose type only its editor knows.
struct element_array {
    std::span<std::byte> bytes;
    size_t element_size;
    int (*edit)(CTagDialog &owner, const std::string &title, void *element); // IDOK or IDCANCEL

    template <class editor_dialog> static element_array of(std::span<typename editor_dialog::element> elements)
    {
        using element = typename editor_dialog::element;
        return {
            std::as_writable_bytes(elements), sizeof(element), [](CTagDialog &owner, const std::string &title, void *edited) {
                return editor_dialog(owner, title, *static_cast<element *>(edited)).DoModal();
            }};
    }
    int32_t get_capacity() const { return static_cast<int32_t>(bytes.size() / element_size); }
    std::byte *get(int32_t index) const { return bytes.data() + static_cast<size_t>(index) * element_size; }
};

struct list_editor_description {
    element_array elements;
    integer_member count;
    std::function<tag(int32_t row)> get_row_tag;
    tag tag_group;
    std::string row_prefix; // of rows without a tag
    std::vector<std::byte> default_element;
};
field make_list_editor(list_editor_description description);
field make_sequence_list(std::string label, element_array elements, std::function<int16_t(int32_t row)> get_sequence);

// With Add, Duplicate and Delete; a row is named after the tag that its element refers to.
template <class editor_dialog, class element = typename editor_dialog::element>
field DDX_ListEditor(std::span<std::type_identity_t<element>> elements, member_16 count, tag element::*row_tag, tag tag_group,
    std::string row_prefix, const std::type_identity_t<element> &default_element)
{
    const std::span<const std::byte> bytes = std::as_bytes(std::span(&default_element, 1));
    return make_list_editor({element_array::of<editor_dialog>(elements), count,
        [=](int32_t row) { return elements[row].*row_tag; }, tag_group, std::move(row_prefix), {bytes.begin(), bytes.end()}});
}

// Of a fixed length; a row is named after its element's sequence in the dialog's GetCollectionTag.
template <class editor_dialog, class element = typename editor_dialog::element>
field sequence_list(std::string label, std::span<std::type_identity_t<element>> elements, int16_t element::*sequence)
{
    return make_sequence_list(
        std::move(label), element_array::of<editor_dialog>(elements), [=](int32_t row) { return elements[row].*sequence; });
}

} // namespace vask::editor
