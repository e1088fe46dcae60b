#include "editor/form.h"

#include "editor/prompts.h"
#include "editor/tag_dialog.h"
#include "editor/widgets.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QTabWidget>
#include <span>

namespace vask::editor {

namespace {

constexpr int line_spacing = 4;

bool takes_room(const field &it)
{
    if (it.behaviour)
        return it.behaviour->placed == control::shape::area;
    return std::ranges::any_of(it.children, takes_room);
}

// Lays out lists of fields that stand below each other: their labels get one width, across boxes too.
class column_builder {
public:
    explicit column_builder(CTagDialog &owner) : dialog(owner) {}

    QWidget *build(form &fields)
    {
        auto *widget = new QWidget;
        fill(widget, fields, 0)->setContentsMargins(0, 0, 0, 0);
        int width = 0;
        for (const auto &[label, indent] : labels)
            width = std::max(width, label->sizeHint().width() + indent);
        for (const auto &[label, indent] : labels)
            label->setMinimumWidth(width - indent);
        return widget;
    }

private:
    CTagDialog &dialog;
    std::vector<std::pair<QWidget *, int>> labels; // each with the width of the boxes' edges at its left

    QGridLayout *fill(QWidget *widget, form &fields, int indent)
    {
        auto *grid = new QGridLayout(widget);
        grid->setVerticalSpacing(line_spacing);
        grid->setColumnStretch(1, 1);
        int line = 0;
        for (field &it : fields) {
            add_line(*grid, line, it, indent);
            grid->setRowStretch(line++, takes_room(it));
        }
        if (!std::ranges::any_of(fields, takes_room))
            grid->setRowStretch(line, 1);
        return grid;
    }

    void add_line(QGridLayout &grid, int &line, field &it, int indent)
    {
        QWidget *label = nullptr;
        if (it.is == field::kind::headed_row)
            label = it.widgets.emplace_back(make_widget(it.children.front(), indent));
        QWidget *widget = make_widget(it, indent);
        if (!label)
            label = it.is == field::kind::row ? get_row_label(it) : make_label(it, widget);
        if (label && takes_room(it)) {
            grid.addWidget(label, line++, 0, 1, 2);
            grid.addWidget(widget, line, 0, 1, 2);
        } else if (label) {
            labels.emplace_back(label, indent);
            grid.addWidget(label, line, 0);
            grid.addWidget(widget, line, 1);
        } else {
            grid.addWidget(widget, line, 0, 1, 2);
        }
    }

    static QWidget *make_label(field &it, QWidget *widget)
    {
        if (!it.behaviour || it.label.empty() || it.behaviour->placed == control::shape::own_label)
            return nullptr;
        widget->setAccessibleName(to_qt(it.label));
        return it.widgets.emplace_back(new_label(to_qt(it.label)));
    }

    static QWidget *get_row_label(field &it)
    {
        QWidget *label = make_label(it.children.front(), it.children.front().widgets.front());
        return label ? it.widgets.emplace_back(label) : nullptr;
    }

    QWidget *make_widget(field &it, int indent)
    {
        switch (it.is) {
        case field::kind::control: return it.widgets.emplace_back(make_control(it));
        case field::kind::group: return it.widgets.emplace_back(make_group(it, indent));
        case field::kind::column: return it.widgets.emplace_back(column_builder(dialog).build(it.children));
        case field::kind::tabs: return it.widgets.emplace_back(make_tabs(it));
        default: return it.widgets.emplace_back(make_side_by_side(it));
        }
    }

    QWidget *make_control(field &it)
    {
        it.behaviour->dialog = &dialog;
        it.behaviour->label = it.label;
        QWidget *widget = it.behaviour->make_widget();
        if (it.behaviour->item)
            set_item_number(widget, it.behaviour->item);
        return widget;
    }

    QWidget *make_group(field &it, int indent)
    {
        constexpr int margin = 6;
        auto *box = new QGroupBox(to_qt(it.label));
        fill(box, it.children, indent + margin + box->contentsMargins().left())
            ->setContentsMargins(margin, margin, margin, margin);
        return box;
    }

    QWidget *make_tabs(field &it)
    {
        constexpr int margin = 8;
        auto *pages = new QTabWidget;
        pages->setUsesScrollButtons(false);
        for (field &page : it.children) {
            QWidget *widget = make_widget(page, 0);
            widget->layout()->setContentsMargins(margin, margin, margin, margin);
            pages->addTab(widget, to_qt(page.label));
        }
        return pages;
    }

    QWidget *make_side_by_side(field &it)
    {
        auto *widget = new QWidget;
        auto *line = new QHBoxLayout(widget);
        line->setContentsMargins(0, 0, 0, 0);
        if (it.is == field::kind::columns)
            line->setSpacing(get_text_columns_width(widget, 2));
        for (field &child : std::span(it.children).subspan(it.is == field::kind::headed_row)) {
            QWidget *part = make_widget(child, 0);
            if (QWidget *label = &child == &it.children.front() ? nullptr : make_label(child, part))
                line->addWidget(label);
            const bool ends_line = it.is == field::kind::headed_row && &child == &it.children.back();
            line->addWidget(part, it.is == field::kind::columns || ends_line);
        }
        return widget;
    }
};

field::condition is_on(edited_member member)
{
    return [member](CTagDialog &dialog) { return dialog.is_on(member); };
}

} // namespace

void control::report_change() { dialog->run_rules(*this); }

bool control::may_stay_empty(QWidget *widget, const std::string &what) const
{
    if (!is_required || !is_required() || !widget->isEnabled() ||
        ask_yes_or_no(what + "\nNo map that uses this tag starts without it. Do you want to store the tag all the same?",
            "Missing Tag", prompt_icon::warning))
        return true;
    bring_into_view(widget);
    widget->setFocus();
    return false;
}

field::field(std::string text, std::shared_ptr<control> its_control) : label(std::move(text)), behaviour(std::move(its_control))
{
}

field::field(kind arrangement, std::string title, form fields)
    : is(arrangement), label(std::move(title)), children(std::move(fields))
{
}

field field::enabled_by(edited_member other) &&
{
    enabling.push_back(is_on(other));
    return std::move(*this);
}

field field::enabled_when(std::function<bool()> holds) &&
{
    enabling.push_back([holds](CTagDialog &) { return holds(); });
    return std::move(*this);
}

field field::shown_by(edited_member other) &&
{
    showing.push_back(is_on(other));
    return std::move(*this);
}

field field::shown_when(std::function<bool()> holds) &&
{
    showing.push_back([holds](CTagDialog &) { return holds(); });
    return std::move(*this);
}

field field::required() &&
{
    return std::move(*this).required_when([] { return true; });
}

field field::required_when(std::function<bool()> holds) &&
{
    behaviour->is_required = std::move(holds);
    return std::move(*this);
}

field field::on_change(procedure run) &&
{
    changed.push_back(std::move(run));
    return std::move(*this);
}

field field::on_load(procedure run) &&
{
    loaded.push_back(std::move(run));
    return std::move(*this);
}

field group(std::string title, form fields) { return {field::kind::group, std::move(title), std::move(fields)}; }

field columns(std::vector<form> sides)
{
    form lists;
    for (form &side : sides)
        lists.emplace_back(field::kind::column, "", std::move(side));
    return {field::kind::columns, "", std::move(lists)};
}

field row(form fields) { return {field::kind::row, "", std::move(fields)}; }

field headed_row(form fields) { return {field::kind::headed_row, "", std::move(fields)}; }

field two_columns(form fields)
{
    const auto middle = fields.begin() + (std::ssize(fields) + 1) / 2;
    return columns({form(fields.begin(), middle), form(middle, fields.end())});
}

field tab(std::string title, form fields) { return {field::kind::column, std::move(title), std::move(fields)}; }

field tabs(form pages) { return {field::kind::tabs, "", std::move(pages)}; }

QWidget *lay_out_form(form &fields, CTagDialog &dialog) { return column_builder(dialog).build(fields); }

void for_each_field(form &fields, const std::function<void(field &)> &visit)
{
    for (field &it : fields) {
        visit(it);
        for_each_field(it.children, visit);
    }
}

} // namespace vask::editor
