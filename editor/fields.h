// The fields of the tag dialogs.
//
// Each takes its control's number, its label and the record's member. A field that the user left as it
// was stores nothing: most numbers would not come back from their rounded text as they went in.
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
field DDX_Number(int id, std::string label, const conversion &kind, integer_member value);
field DDX_Range(int from_id, int to_id, std::string label, const conversion &kind, integer_member lower, integer_member delta);
field DDX_Decimal(int id, std::string label, float &value, int32_t decimals);

field DDX_Seconds(int id, std::string label, member_32 ticks);
field DDX_ShortSeconds(int id, std::string label, member_16 ticks);
field DDX_Fixed(int id, std::string label, member_32 value, int32_t decimals);
field DDX_ShortFixed(int id, std::string label, member_16 value);
field DDX_WorldDistance(int id, std::string label, member_16 value);
field DDX_LongWorldDistance(int id, std::string label, member_32 value);
field DDX_Fraction(int id, std::string label, member_16 value);
field DDX_ByteFraction(int id, std::string label, member_8 value);
field DDX_Short(int id, std::string label, member_16 value);
field DDX_Char(int id, std::string label, member_8 value);
field DDX_Angle(int id, std::string label, member_16 value);
field DDX_Arc(int id, std::string label, member_16 value); // as wide as this, where an angle points there
field DDX_AngularRate(int id, std::string label, member_16 value);

field DDX_SecondsRange(int from_id, int to_id, std::string label, member_32 lower, member_32 delta);
field DDX_ShortSecondsRange(int from_id, int to_id, std::string label, member_16 lower, member_16 delta);
field DDX_FixedRange(int from_id, int to_id, std::string label, member_32 lower, member_32 delta, int32_t decimals);
field DDX_ShortFixedRange(int from_id, int to_id, std::string label, member_16 lower, member_16 delta);
field DDX_WorldDistanceRange(int from_id, int to_id, std::string label, member_16 lower, member_16 delta);
field DDX_LongWorldDistanceRange(int from_id, int to_id, std::string label, member_32 lower, member_32 delta);
field DDX_FractionRange(int from_id, int to_id, std::string label, member_16 lower, member_16 delta);
field DDX_ShortRange(int from_id, int to_id, std::string label, member_16 lower, member_16 delta);

// A line of the game's characters; the last byte stays 0.
field DDX_Text(int id, std::string label, std::span<char> text);

// Check boxes. The procedure of the first hears of the box on every OK, in the order of the fields.
field DDX_Check(
    int id, std::string label, bool is_ticked, std::function<void(bool is_ticked)> store = [](bool) {});
field DDX_FlagCheck(int id, std::string label, member_32 flags, uint32_t mask);
field DDX_FlagCheck16(int id, std::string label, member_16 flags, uint16_t mask);

struct flag_box {
    int id;
    const char *label;
    uint32_t mask;
};
form flag_checks(integer_member flags, std::initializer_list<flag_box> boxes);

// Combos of fixed entries: entry value + offset is shown. A value without an entry is kept.
using combo_entries = std::vector<std::string>;
field DDX_ComboIndexOffset(int id, std::string label, integer_member value, int32_t offset, combo_entries entries);
field DDX_CharComboIndexOffset(int id, std::string label, member_8 value, int32_t offset, combo_entries entries);
// The entries are asked for at loading and at each refill, which chooses the first.
field DDX_ComboIndexOffset(
    int id, std::string label, integer_member value, int32_t offset, std::function<combo_entries()> list_entries);

// Combos of tags. A reference to a tag that isn't there shows as "No Tag", and OK asks before it is cleared.
// At loading the stored tag is offered whatever the filter says; after a refill it is not.
using tag_filter = std::function<bool(tag_identifier identifier)>;
field DDX_CachedTagCombo(int id, std::string label, tag &value, tag group, tag_filter accepts = nullptr);
field DDX_TagCombo(int id, std::string label, tag &value, tag group, tag_filter accepts = nullptr);

tag_filter tag_user_data_has_bits(uint32_t mask);
tag_filter tag_user_data_equals(uint32_t value);
tag_filter tag_subgroup_differs(tag subgroup);
tag_filter core_collection_has_bits(uint32_t mask);

// Combos of sequences: of a given collection or collection reference, or of the one that an earlier combo shows.
field DDX_SequenceCombo(int id, std::string label, member_16 value, tag collection);
field DDX_CoreSequenceCombo(int id, std::string label, member_16 value, tag collection_reference);
field DDX_LinkedSequenceCombo(int collection_id, int id, std::string label, member_16 value);
field DDX_LinkedCoreSequenceCombo(int reference_id, int id, std::string label, member_16 value);

// Controls without a member: rules read and set them through dialog_items.h.
field button(int id, std::string label, procedure on_click);
field static_text(int id, std::string label, std::string text = "");
field text_edit(int id, std::string label, int32_t longest);
field slider(int id, std::string label);
field list_box(int id, std::string label, procedure on_double_click = nullptr); // its selection is what changes

// A button that opens an element's editor.
field dialog_button(int id, std::string label, std::function<void(CTagDialog &owner)> run);

template <class editor_dialog>
field item_button(int id, std::string label, typename editor_dialog::element &element, std::string title)
{
    return dialog_button(
        id, std::move(label), [&element, title](CTagDialog &owner) { editor_dialog(owner, title, element).DoModal(); });
}

} // namespace vask::editor
