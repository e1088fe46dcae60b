// The dialogs that edit a tag, and those that edit a part of one.
//
// A group's dialog derives from definition_dialog and only describes its fields (see fields.h):
//
//     struct CWindDlg : definition_dialog<wind_definition> {
//         using definition_dialog::definition_dialog;
//         form describe(wind_definition &it) override { return {DDX_Fixed("Change:", it.change, 5)}; }
//     };
//
// The tag is read whole and written whole, so what no field shows survives. OK checks all fields, then
// stores those that were changed; nothing reaches the tag before that.
#pragma once

#include "editor/dialog_items.h"
#include "editor/form.h"

#include <cstring>
#include <map>

namespace vask::editor {

class CTagDialog {
public:
    CTagDialog(tag group, tag subgroup, QWidget *parent);
    virtual ~CTagDialog();
    CTagDialog(const CTagDialog &) = delete;
    CTagDialog &operator=(const CTagDialog &) = delete;

    int DoModal(); // IDOK or IDCANCEL

    // Its steps.
    void create_window(); // the window, filled but not shown
    bool save();          // on OK; false: the dialog stays

    // The collection whose sequences the element editors offer.
    virtual tag GetCollectionTag() { return no_tag; }

    // For rules: what the control of a member shows now. dialog_items.h has more.
    QWidget *window = nullptr;
    bool is_on(edited_member member); // a ticked box, or a combo that shows a tag
    tag get_chosen_tag(edited_member member);
    void refill(edited_member member); // after a change of what its entries depend on
    void store(edited_member member);  // before OK, as something else depends on it
    void apply_rules();                // after a change that no control reported

    const tag group_tag, subgroup_tag;

    // For controls.
    void run_rules(control &changed);
    const std::vector<std::string> &get_sequence_names(tag collection);
    // The sequence of that name, or of that number if its name is new. NONE: it has neither.
    int16_t find_counterpart(int16_t sequence, tag collection, tag other_collection);

protected:
    virtual form describe_fields() = 0; // once, after the tag is read

    // Between the tag's data and what the fields edit. False: the data is damaged.
    virtual bool decode(const std::vector<uint8_t> &data) { return true; }
    virtual void encode(std::vector<uint8_t> &data) {} // it comes as it was read
    bool decode_record(const std::vector<uint8_t> &data, void *record, size_t size) const;
    void encode_record(std::vector<uint8_t> &data, const void *record, size_t size) const;

    virtual bool read_tag_data();
    virtual bool write_tag_data();
    virtual void OnInitDialog(); // the fields are loaded: version check and title

private:
    enum class exchange { load, save };
    bool DoDataExchange(exchange direction);
    control *find_control(edited_member member);
    void close_window();

    QWidget *parent_window;
    form fields;
    std::vector<uint8_t> tag_data;
    std::map<tag, std::vector<std::string>> sequence_names;
    bool is_loaded = false;
};

// For a tag that starts with a record. One with more to show behind it extends decode and encode.
template <class record> class definition_dialog : public CTagDialog {
public:
    using CTagDialog::CTagDialog;

protected:
    record definition{}; // in memory order
    virtual form describe(record &it) = 0;

    form describe_fields() final { return describe(definition); }
    bool decode(const std::vector<uint8_t> &data) override { return decode_record(data, &definition, sizeof(record)); }
    void encode(std::vector<uint8_t> &data) override { encode_record(data, &definition, sizeof(record)); }
};

// Edits a part of its owner's record, and never touches the store.
class CTagItemDialog : public CTagDialog {
public:
    CTagItemDialog(CTagDialog &its_owner, std::string its_title);
    tag GetCollectionTag() override { return owner.GetCollectionTag(); }

protected:
    bool read_tag_data() override { return true; }
    void OnInitDialog() override;

private:
    CTagDialog &owner;
    std::string title;
};

// The element may be an array. The fields edit a copy of it, which OK copies back.
template <class element_type> class item_dialog : public CTagItemDialog {
public:
    using element = element_type;
    item_dialog(CTagDialog &its_owner, std::string its_title, element &edited)
        : CTagItemDialog(its_owner, std::move(its_title)), original(edited)
    {
        std::memcpy(static_cast<void *>(&copy), &original, sizeof(element));
    }

protected:
    element copy;
    virtual form describe(element &it) = 0;

    bool write_tag_data() override
    {
        std::memcpy(static_cast<void *>(&original), &copy, sizeof(element));
        return true;
    }

private:
    form describe_fields() final { return describe(copy); }

    element &original;
};

} // namespace vask::editor
