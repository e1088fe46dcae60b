#include "editor/list_editors.h"

#include "editor/tag_data.h"
#include "editor/widgets.h"

#include <QBoxLayout>
#include <QListWidget>
#include <QPushButton>

namespace vask::editor {

namespace {

class element_list : public control {
public:
    explicit element_list(element_array array) : elements(array) { placed = shape::area; }
    void load() override { refill_rows(NONE); }

protected:
    virtual int32_t count_rows() const = 0;
    virtual std::string get_row_text(int32_t row) const = 0;

    QListWidget *make_list()
    {
        list = new_short_list(std::min(elements.get_capacity(), 8));
        on_row_opened(list, [this](int row) { edit_row(row); });
        list->setToolTip("Double-click a row to edit it.");
        return list;
    }

    int32_t get_selection() const { return get_selected_row(list); }

    virtual void refill_rows(int32_t selected)
    {
        list->clear();
        for (int32_t row = 0; row < count_rows(); ++row)
            list->addItem(to_qt(get_row_text(row)));
        list->setCurrentRow(std::min(selected, count_rows() - 1));
    }

    bool edit_row(int32_t row)
    {
        if (elements.edit(*dialog, get_row_text(row), elements.get(row)) != IDOK)
            return false;
        list->item(row)->setText(to_qt(get_row_text(row)));
        report_change();
        return true;
    }

    const element_array elements;
    QListWidget *list = nullptr;
};

class CListEditorDlg : public element_list {
public:
    explicit CListEditorDlg(list_editor_description description)
        : element_list(description.elements), it(std::move(description))
    {
    }

    QWidget *make_widget() override
    {
        auto *widget = new QWidget;
        auto *layout = new QVBoxLayout(widget);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(make_list());
        auto *buttons = new QHBoxLayout;
        layout->addLayout(buttons);
        const auto add_button = [&](const char *text, procedure run) {
            auto *made = new QPushButton(text);
            made->setAutoDefault(false);
            QObject::connect(made, &QPushButton::clicked, run);
            buttons->addWidget(made);
            return made;
        };
        add = add_button("Add", [this] { append(it.default_element.data()); });
        duplicate = add_button("Duplicate", [this] { append(elements.get(get_selection())); });
        remove = add_button("Delete", [this] { delete_row(get_selection()); });
        QObject::connect(list, &QListWidget::itemSelectionChanged, add, [this] { update_buttons(); });
        return widget;
    }

    void load() override
    {
        count = static_cast<int32_t>(std::clamp<int64_t>(it.count.get(), 0, elements.get_capacity()));
        element_list::load();
    }

    bool check() override { return count > 0 || may_stay_empty(list, it.row_prefix + "1"); }
    void store() override { it.count.set(count); }

private:
    int32_t count_rows() const override { return count; }

    std::string get_row_text(int32_t row) const override
    {
        const tag code = it.get_row_tag(row);
        return code == no_tag ? it.row_prefix + std::to_string(row + 1) : get_shown_tag_name(find_tag(it.tag_group, code));
    }

    void refill_rows(int32_t selected) override
    {
        element_list::refill_rows(selected);
        update_buttons();
    }

    void update_buttons()
    {
        const bool has_room = count < elements.get_capacity(), has_selection = get_selection() != NONE;
        add->setEnabled(has_room);
        duplicate->setEnabled(has_room && has_selection);
        remove->setEnabled(has_selection);
    }

    void append(const std::byte *element)
    {
        const int32_t row = count++, selected = get_selection();
        std::byte *slot = elements.get(row);
        const std::vector<std::byte> unused(slot, slot + elements.element_size);
        std::copy_n(element, elements.element_size, slot);
        refill_rows(row);
        if (edit_row(row))
            return;
        std::ranges::copy(unused, slot);
        --count;
        refill_rows(selected);
    }

    void delete_row(int32_t row)
    {
        std::copy(elements.get(row + 1), elements.get(elements.get_capacity()), elements.get(row));
        --count;
        refill_rows(row);
        report_change();
    }

    const list_editor_description it;
    int32_t count = 0;
    QPushButton *add = nullptr, *duplicate = nullptr, *remove = nullptr;
};

class CSequenceListBox : public element_list {
public:
    CSequenceListBox(element_array array, std::function<int16_t(int32_t row)> get)
        : element_list(array), get_sequence(std::move(get))
    {
    }
    QWidget *make_widget() override { return make_list(); }

private:
    int32_t count_rows() const override { return elements.get_capacity(); }

    std::string get_row_text(int32_t row) const override
    {
        const int16_t sequence = get_sequence(row);
        if (sequence == NONE)
            return "Sequence #" + std::to_string(row + 1);
        const std::vector<std::string> &names = dialog->get_sequence_names(dialog->GetCollectionTag());
        return sequence >= 0 && sequence < std::ssize(names) ? names[sequence] : "#" + std::to_string(sequence);
    }

    const std::function<int16_t(int32_t row)> get_sequence;
};

} // namespace

field make_list_editor(list_editor_description description)
{
    return {"", std::make_shared<CListEditorDlg>(std::move(description))};
}

field make_sequence_list(std::string label, element_array elements, std::function<int16_t(int32_t row)> get_sequence)
{
    return {std::move(label), std::make_shared<CSequenceListBox>(elements, std::move(get_sequence))};
}

} // namespace vask::editor
