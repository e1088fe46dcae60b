// The fields of fields.h that are combo boxes.

#include "cseries/unicode.h"
#include "editor/fields.h"
#include "editor/prompts.h"
#include "editor/tag_data.h"
#include "editor/tag_name_cache.h"
#include "editor/widgets.h"

#include <QAbstractItemView>
#include <QComboBox>

namespace vask::editor {

namespace {

// Its list opens as wide as its entries, however narrow the box is.
struct combo_box : QComboBox {
    void showPopup() override
    {
        view()->setMinimumWidth(view()->sizeHintForColumn(0) + get_text_columns_width(this, 4));
        QComboBox::showPopup();
    }
};

struct combo_control : control {
    QWidget *make_widget() override
    {
        combo = new combo_box;
        combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // measures no entry
        combo->setMinimumContentsLength(13);
        combo->setMaxVisibleItems(24);
        combo->setStyleSheet("QComboBox { combobox-popup: 0; }"); // a list that scrolls, not a menu as high as the screen
        ignore_wheel_without_focus(combo);
        QObject::connect(combo, &QComboBox::currentIndexChanged, [this] { report_change(); });
        return combo;
    }

protected:
    void fill(const combo_entries &entries, int64_t selected)
    {
        QStringList texts;
        for (const std::string &entry : entries)
            texts << to_qt(entry);
        const QSignalBlocker quiet(combo);
        combo->clear();
        combo->addItems(texts);
        combo->setCurrentIndex(selected < combo->count() ? static_cast<int>(selected) : -1);
    }

    QComboBox *combo = nullptr;
};

struct index_combo : combo_control {
    using lister = std::function<combo_entries(CTagDialog &dialog)>;
    index_combo(integer_member member, int32_t its_offset, lister its_lister, edited_member its_leader = {})
        : value(member), offset(its_offset), list_entries(std::move(its_lister)), leader(its_leader)
    {
        edited = member.get_address();
    }

    void load() override
    {
        const int64_t index = as_short.wrap(value.get());
        fill(list_entries(*dialog), std::max<int64_t>(index + offset, 0));
        stored_entry = combo->currentIndex();
        if (stored_entry < 0)
            combo->setPlaceholderText(QString("#%1").arg(index));
    }
    void refill() override
    {
        fill(list_entries(*dialog), 0);
        stored_entry = -1;
    }
    void notice_change(const control &changed) override
    {
        if (leader.address && changed.edited == leader)
            refill();
    }
    void store() override
    {
        if (combo->currentIndex() < 0 || combo->currentIndex() == stored_entry)
            return;
        stored_entry = combo->currentIndex();
        value.set(stored_entry - offset);
    }

private:
    const integer_member value;
    const int32_t offset;
    const lister list_entries;
    const edited_member leader; // the combo that the entries depend on
    int stored_entry = -1;
};

// Its entries are known beforehand, and it is wide enough for each.
struct fixed_combo : index_combo {
    fixed_combo(integer_member member, int32_t its_offset, const combo_entries &its_entries)
        : index_combo(member, its_offset, [its_entries](CTagDialog &) { return its_entries; }), entries(its_entries)
    {
    }

    QWidget *make_widget() override
    {
        index_combo::make_widget();
        int widest = 0;
        for (const std::string &entry : entries)
            widest = std::max(widest, combo->fontMetrics().horizontalAdvance(to_qt(entry)));
        combo->setMinimumContentsLength(widest / combo->fontMetrics().horizontalAdvance('X') + 1);
        return combo;
    }

private:
    const combo_entries entries;
};

// Older tags hold 0 for none, and a new monster's entrance holds -2.
bool names_a_tag(tag value) { return value != no_tag && value != 0 && value != static_cast<tag>(-2); }

struct tag_combo : combo_control {
    using lister = std::function<tag_name_list()>;
    tag_combo(tag &member, tag its_group, lister its_lister) : value(member), group(its_group), list_tags(std::move(its_lister))
    {
        edited = &member;
    }

    void load() override
    {
        tags = list_tags();
        const tag_identifier stored = find_tag(group, value);
        if (stored != no_tag_identifier && find_stored() == 0)
            tags.push_back({value, get_tag_name(stored)});
        show_tags();
    }
    void refill() override
    {
        tags = list_tags();
        show_tags();
        if (is_required && !is_on() && tags.size() > 1)
            combo->setCurrentIndex(1); // the first that fits
    }

    // The tag may well exist, in a plug-in that the editor doesn't open.
    bool check() override
    {
        const bool is_lost = !is_on() && names_a_tag(value) && find_tag(group, value) == no_tag_identifier;
        keeps_value = is_lost &&
            !ask_yes_or_no(label + "\nThis refers to the tag '" + get_shown_code(value) +
                    "', which is not there. Do you want to store \"No Tag\" in its place?",
                "Missing Tag", prompt_icon::warning);
        return keeps_value || is_on() || may_stay_empty(combo, label);
    }
    void store() override
    {
        if (!keeps_value)
            value = get_chosen_tag();
    }
    bool is_on() const override { return get_chosen_tag() != no_tag; }
    tag get_chosen_tag() const override
    {
        return combo->currentIndex() < 0 ? no_tag : tags[static_cast<size_t>(combo->currentIndex())].subgroup;
    }

private:
    int64_t find_stored() const // "No Tag" when it isn't offered
    {
        const auto found = std::ranges::find(tags, value, &tag_name_entry::subgroup);
        return found == tags.end() ? 0 : found - tags.begin();
    }
    void show_tags()
    {
        combo_entries names;
        for (const tag_name_entry &entry : tags)
            names.push_back(get_shown_text(entry.name));
        fill(names, find_stored());
    }

    tag &value;
    const tag group;
    const lister list_tags;
    tag_name_list tags;
    bool keeps_value = false;
};

tag_name_list fill_tag_combo(tag group, const tag_filter &accepts)
{
    tag_name_list tags = {no_tag_entry};
    for (const tag_identifier identifier : list_all_tags_of_group(group))
        if (!accepts || accepts(identifier))
            tags.push_back({get_tag_subgroup(identifier), get_tag_name(identifier)});
    return tags;
}

combo_entries fill_collection_sequence_combo(CTagDialog &dialog, tag collection)
{
    combo_entries entries = dialog.get_sequence_names(collection);
    entries.insert(entries.begin(), "No Sequence");
    return entries;
}

combo_entries fill_core_sequence_combo(CTagDialog &dialog, tag collection_reference)
{
    return fill_collection_sequence_combo(dialog, get_core_collection(collection_reference));
}

field make_linked_combo(std::string label, integer_member value, edited_member leader, combo_entries (*list)(CTagDialog &, tag))
{
    const auto list_entries = [=](CTagDialog &dialog) { return list(dialog, dialog.get_chosen_tag(leader)); };
    return field(std::move(label), std::make_shared<index_combo>(value, 1, list_entries, leader)).enabled_by(leader);
}

} // namespace

field DDX_ComboIndexOffset(std::string label, integer_member value, int32_t offset, std::function<combo_entries()> list_entries)
{
    return {std::move(label),
        std::make_shared<index_combo>(value, offset, [list_entries](CTagDialog &) { return list_entries(); })};
}

field DDX_ComboIndexOffset(std::string label, integer_member value, int32_t offset, combo_entries entries)
{
    return {std::move(label), std::make_shared<fixed_combo>(value, offset, entries)};
}

field DDX_CharComboIndexOffset(std::string label, member_8 value, int32_t offset, combo_entries entries)
{
    return DDX_ComboIndexOffset(std::move(label), value, offset, std::move(entries));
}

field DDX_CachedTagCombo(std::string label, tag &value, tag group, tag_filter accepts)
{
    const auto list_tags = [group, accepts] {
        CTagNameCache &cache = GetNameCache();
        if (!cache.Find(group))
            cache.Rebuild(group, true);
        tag_name_list tags = *cache.Find(group);
        if (accepts)
            std::erase_if(tags, [&](const tag_name_entry &entry) {
                return entry.subgroup != no_tag && !accepts(find_tag(group, entry.subgroup));
            });
        return tags;
    };
    return {std::move(label), std::make_shared<tag_combo>(value, group, list_tags)};
}

field DDX_TagCombo(std::string label, tag &value, tag group, tag_filter accepts)
{
    return {std::move(label),
        std::make_shared<tag_combo>(value, group, [group, accepts] { return fill_tag_combo(group, accepts); })};
}

tag_filter tag_user_data_has_bits(uint32_t mask)
{
    return [mask](tag_identifier identifier) { return (get_tag_user_data(identifier) & mask) == mask; };
}

tag_filter tag_user_data_equals(uint32_t value)
{
    return [value](tag_identifier identifier) { return get_tag_user_data(identifier) == value; };
}

tag_filter tag_subgroup_differs(tag subgroup)
{
    return [subgroup](tag_identifier identifier) { return get_tag_subgroup(identifier) != subgroup; };
}

tag_filter core_collection_has_bits(uint32_t mask)
{
    return [mask](tag_identifier reference) {
        const tag code = get_core_collection(get_tag_subgroup(reference));
        const tag_identifier collection = find_tag(".256"_tag, code);
        return code != no_tag && collection != no_tag_identifier && tag_user_data_has_bits(mask)(collection);
    };
}

field DDX_SequenceCombo(std::string label, member_16 value, tag collection)
{
    const auto list = [collection](CTagDialog &dialog) { return fill_collection_sequence_combo(dialog, collection); };
    return {std::move(label), std::make_shared<index_combo>(value, 1, list)};
}

field DDX_CoreSequenceCombo(std::string label, member_16 value, tag collection_reference)
{
    return DDX_SequenceCombo(std::move(label), value, get_core_collection(collection_reference));
}

field DDX_LinkedSequenceCombo(std::string label, member_16 value, const tag *collection)
{
    return make_linked_combo(std::move(label), value, collection, fill_collection_sequence_combo);
}

field DDX_LinkedCoreSequenceCombo(std::string label, member_16 value, const tag *collection_reference)
{
    return make_linked_combo(std::move(label), value, collection_reference, fill_core_sequence_combo);
}

} // namespace vask::editor
