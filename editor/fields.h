// The fields of the tag dialogs.
//
// Each takes its label and the record's member. "DDX" is for the exchange of data between the two: DDX_Seconds shows and stores
// a member that counts ticks. A field that the user left as it was stores nothing: most numbers would not come back from their
// rounded text as they went in.
#pragma once

#include "editor/conversions.h"
#include "editor/tag_dialog.h"
#include "tag_files/tag_files.h"

#include <type_traits>

namespace vask::editor {

// An integer member of any type. A conversion reads its low bits, and all of it is written.
struct integer_member {
    template <class integer>
    requires(std::is_integral_v<integer> || std::is_enum_v<integer>) integer_member(integer &member)
        : address(&member), size(sizeof(member))
    {
    }
    const void *get_address() const { return address; }
    int64_t get() const; // with its sign
    void set(int64_t value) const;

private:
    void *address;
    size_t size;
};

template <size_t bytes> struct member_of_width : integer_member {
    template <class integer>
    requires(sizeof(integer) == bytes) member_of_width(integer &member) : integer_member(member) {}
};
using member_8 = member_of_width<1>;
using member_16 = member_of_width<2>;
using member_32 = member_of_width<4>;

// Numbers. The first two also serve a member that is wider than its conversion.
field number_edit(std::string label, const conversion &kind, integer_member value);
field range_edit(std::string label, const conversion &kind, integer_member lower, integer_member delta);
field DDX_Decimal(std::string label, float &value, int32_t decimals);

field DDX_Seconds(std::string label, member_32 ticks);
field DDX_ShortSeconds(std::string label, member_16 ticks);
field DDX_Fixed(std::string label, member_32 value, int32_t decimals);
field DDX_ShortFixed(std::string label, member_16 value);
field DDX_WorldDistance(std::string label, member_16 value);
field DDX_LongWorldDistance(std::string label, member_32 value);
field DDX_Fraction(std::string label, member_16 value);
field DDX_ByteFraction(std::string label, member_8 value);
field DDX_Short(std::string label, member_16 value);
field DDX_Char(std::string label, member_8 value);
field DDX_Angle(std::string label, member_16 value);
field arc_edit(std::string label, member_16 value); // as wide as this, where an angle points there
field DDX_AngularRate(std::string label, member_16 value);

field DDX_SecondsRange(std::string label, member_32 lower, member_32 delta);
field DDX_ShortSecondsRange(std::string label, member_16 lower, member_16 delta);
field DDX_FixedRange(std::string label, member_32 lower, member_32 delta, int32_t decimals);
field DDX_ShortFixedRange(std::string label, member_16 lower, member_16 delta);
field DDX_WorldDistanceRange(std::string label, member_16 lower, member_16 delta);
field DDX_LongWorldDistanceRange(std::string label, member_32 lower, member_32 delta);
field DDX_FractionRange(std::string label, member_16 lower, member_16 delta);
field DDX_ShortRange(std::string label, member_16 lower, member_16 delta);

// A line of the game's characters; the last byte stays 0.
field text_edit(std::string label, std::span<char> text);

// Check boxes.
field check_box(std::string label, bool &is_ticked);
field DDX_FlagCheck(std::string label, member_32 flags, uint32_t mask);
field DDX_FlagCheck16(std::string label, member_16 flags, uint16_t mask);

struct flag_box {
    const char *label;
    uint32_t mask;
};
form flag_checks(integer_member flags, std::initializer_list<flag_box> boxes);

// Combos of fixed entries: entry value + offset is shown. A value without an entry is kept.
using combo_entries = std::vector<std::string>;
field DDX_ComboIndexOffset(std::string label, integer_member value, int32_t offset, combo_entries entries);
field DDX_CharComboIndexOffset(std::string label, member_8 value, int32_t offset, combo_entries entries);
// The entries are asked for at loading and at each refill, which chooses the first.
field DDX_ComboIndexOffset(
    std::string label, integer_member value, int32_t offset, std::function<combo_entries()> list_entries);

// Combos of tags. A reference to a tag that isn't there shows as "No Tag", and OK asks before it is cleared.
// At loading the stored tag is offered whatever the filter says; after a refill it is not.
using tag_filter = std::function<bool(tag_identifier identifier)>;
field DDX_CachedTagCombo(std::string label, tag &value, tag group, tag_filter accepts = nullptr);
field DDX_TagCombo(std::string label, tag &value, tag group, tag_filter accepts = nullptr);

tag_filter tag_user_data_has_bits(uint32_t mask);
tag_filter tag_user_data_equals(uint32_t value);
tag_filter tag_subgroup_differs(tag subgroup);
tag_filter core_collection_has_bits(uint32_t mask);

// Combos of sequences: of a given collection or collection reference, or of the one that the combo of that member shows.
field DDX_SequenceCombo(std::string label, member_16 value, tag collection);
field DDX_CoreSequenceCombo(std::string label, member_16 value, tag collection_reference);
field DDX_LinkedSequenceCombo(std::string label, member_16 value, const tag *collection);
field DDX_LinkedCoreSequenceCombo(std::string label, member_16 value, const tag *collection_reference);

// Controls without a member: the dialog numbers them, to read and set them through dialog_items.h.
field static_text(int item);
field text_edit(int item, std::string label, int32_t longest);
field slider(int item, std::string label);
field list_box(int item, std::string label, procedure on_double_click = nullptr); // its selection is what changes

field button(std::string label, procedure on_click);

// A button that opens an element's editor.
field dialog_button(std::string label, std::function<void(CTagDialog &owner)> run);

template <class editor_dialog> field item_button(std::string label, typename editor_dialog::element &element, std::string title)
{
    return dialog_button(
        std::move(label), [&element, title](CTagDialog &owner) { editor_dialog(owner, title, element).DoModal(); });
}

} // namespace vask::editor
