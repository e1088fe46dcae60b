#include "editor/fields.h"

#include "editor/prompts.h"
#include "editor/widgets.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSlider>
#include <bit>
#include <cfloat>
#include <cmath>

namespace vask::editor {

namespace {

constexpr char not_a_number[] = "Please enter a number. Its decimals follow a point, as in 1.5.";

// An edit that knows whether the user changed it.
class tracked_edit {
public:
    QLineEdit *make(control &owner)
    {
        edit = new QLineEdit;
        QObject::connect(edit, &QLineEdit::textEdited, [&owner] { owner.report_change(); });
        return edit;
    }

    QLineEdit *make_for_number(control &owner, const std::string &tip)
    {
        // Qt's own width has room for a word, and for what the desktop's style keeps free around it.
        make(owner)->setFixedWidth(edit->sizeHint().width() - get_text_columns_width(edit, 3));
        edit->setAlignment(Qt::AlignRight);
        edit->setToolTip(to_qt(tip));
        return edit;
    }

    void show(const QString &text)
    {
        edit->setText(text);
        settle();
    }
    void settle() { stored_text = edit->text(); }
    std::string get_text() const { return edit->text().toStdString(); }

    bool is_changed() const
    {
        const auto is_hidden = [](const QWidget *widget) {
            return widget->isHidden() && widget->testAttribute(Qt::WA_WState_ExplicitShowHide);
        };
        return edit->text() != stored_text && edit->isEnabled() && !is_hidden(edit) && !is_hidden(edit->parentWidget());
    }

    bool refuse(const control &owner, const std::string &message) const
    {
        bring_into_view(edit);
        edit->setFocus();
        edit->selectAll();
        show_message(owner.label.empty() ? message : owner.label + "\n" + message, program_name, prompt_icon::warning);
        return false;
    }

private:
    QLineEdit *edit = nullptr;
    QString stored_text;
};

QWidget *line_up(std::initializer_list<QWidget *> widgets, const char *unit)
{
    auto *line = new QWidget;
    auto *layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    if (*unit)
        layout->addWidget(new_label(to_qt(unit)));
    layout->addStretch();
    return line;
}

struct number_control : control {
    number_control(const conversion &its_kind, integer_member member) : kind(its_kind), value(member) {}

    QWidget *make_widget() override { return line_up({make_edit(edit)}, kind.unit); }
    void load() override { show(edit, get_stored()); }
    bool check() override { return check_edit(edit); }
    void store() override
    {
        if (!edit.is_changed())
            return;
        value.set(*read(edit, 0));
        edit.settle();
    }

protected:
    int64_t get_stored() const { return kind.wrap(value.get()); }
    QWidget *make_edit(tracked_edit &it) { return it.make_for_number(*this, describe_wanted_number(kind)); }
    void show(tracked_edit &it, int64_t raw) const { it.show(to_qt(show_number(kind, raw))); }
    std::optional<int64_t> read(const tracked_edit &it, int64_t unchanged) const
    {
        return it.is_changed() ? read_number(kind, it.get_text()) : unchanged;
    }
    bool check_edit(const tracked_edit &it) const
    {
        const bool is_malformed = kind.decimals > 0 && !read_decimal(it.get_text());
        return read(it, 0) || it.refuse(*this, is_malformed ? not_a_number : describe_wanted_number(kind));
    }

    const conversion kind;
    const integer_member value;
    tracked_edit edit;
};

struct range_control : number_control {
    range_control(const conversion &its_kind, integer_member lower, integer_member its_delta)
        : number_control(its_kind, lower), delta(its_delta)
    {
    }

    QWidget *make_widget() override { return line_up({make_edit(edit), new_label("to"), make_edit(end_edit)}, kind.unit); }
    void load() override
    {
        number_control::load();
        show(end_edit, get_stored_end());
    }
    bool check() override
    {
        if (!check_edit(edit) || !check_edit(end_edit))
            return false;
        if (!is_changed() || read_delta())
            return true;
        return end_edit.refuse(*this,
            get_typed_end() < get_typed_start()
                ? "The second number can't be less than the first."
                : "The two numbers can't be further apart than " + show_number(kind, kind.highest() - 1) + ".");
    }
    void store() override
    {
        if (!is_changed())
            return;
        delta.set(*read_delta());
        number_control::store();
        end_edit.settle();
    }

private:
    bool is_changed() const { return edit.is_changed() || end_edit.is_changed(); }
    int64_t get_stored_end() const { return get_range_end(kind, get_stored(), kind.wrap(delta.get())); }
    int64_t get_typed_start() const { return *read(edit, get_stored()); }
    int64_t get_typed_end() const { return *read(end_edit, get_stored_end()); }
    std::optional<int64_t> read_delta() const { return get_range_delta(kind, get_typed_start(), get_typed_end()); }

    const integer_member delta;
    tracked_edit end_edit;
};

struct decimal_control : control {
    decimal_control(float &member, int32_t its_decimals) : value(member), decimals(its_decimals) {}

    QWidget *make_widget() override { return line_up({edit.make_for_number(*this, "")}, ""); }
    void load() override { edit.show(to_qt(show_decimal(value, decimals))); }
    bool check() override
    {
        const std::optional<double> typed = read_decimal(edit.get_text());
        return !edit.is_changed() || (typed && std::abs(*typed) <= FLT_MAX) || edit.refuse(*this, not_a_number);
    }
    void store() override
    {
        if (!edit.is_changed())
            return;
        value = static_cast<float>(*read_decimal(edit.get_text()));
        edit.settle();
    }

private:
    float &value;
    const int32_t decimals;
    tracked_edit edit;
};

struct text_control : control {
    text_control(std::span<char> member, int32_t its_longest) : text(member), longest(its_longest) {}

    QWidget *make_widget() override
    {
        QLineEdit *widget = edit.make(*this);
        widget->setMaxLength(longest);
        return widget;
    }
    void load() override { edit.show(game_text_to_qt({text.begin(), std::ranges::find(text, 0)})); }
    bool check() override { return text.empty() || !edit.is_changed() || confirm_characters(label, edit.get_text()); }
    void store() override
    {
        if (text.empty() || !edit.is_changed())
            return;
        std::ranges::fill(text, 0);
        to_game_text(to_qt(edit.get_text())).copy(text.data(), text.size() - 1);
        edit.settle();
    }

private:
    const std::span<char> text; // empty: there is no member
    const int32_t longest;
    tracked_edit edit;
};

struct check_control : control {
    check_control(edited_member member, std::function<bool()> get, std::function<void(bool)> set)
        : get_stored(std::move(get)), set_stored(std::move(set))
    {
        edited = member;
        placed = shape::own_label;
    }

    QWidget *make_widget() override
    {
        box = new QCheckBox(to_qt(label));
        QObject::connect(box, &QCheckBox::toggled, [this] { report_change(); });
        return box;
    }
    void load() override { box->setChecked(get_stored()); }
    void store() override { set_stored(is_on()); }
    bool is_on() const override { return box->isChecked(); }

private:
    const std::function<bool()> get_stored;
    const std::function<void(bool)> set_stored;
    QCheckBox *box = nullptr;
};

field make_flag_check(std::string label, integer_member flags, uint32_t mask)
{
    const auto is_set = [=] { return (flags.get() & mask) == mask; };
    const auto set = [=](bool is_ticked) {
        if (is_ticked != is_set())
            flags.set(is_ticked ? flags.get() | mask : flags.get() & ~int64_t{mask});
    };
    return {std::move(label), std::make_shared<check_control>(edited_member(flags.get_address(), mask), is_set, set)};
}

// A control that is only its widget.
struct plain_control : control {
    using maker = std::function<QWidget *(control &owner)>;
    plain_control(shape its_shape, maker its_maker) : make(std::move(its_maker)) { placed = its_shape; }
    QWidget *make_widget() override { return make(*this); }

private:
    const maker make;
};

field make_item(int item, std::string label, std::shared_ptr<control> its_control)
{
    its_control->item = item;
    return {std::move(label), std::move(its_control)};
}

} // namespace

int64_t integer_member::get() const
{
    static_assert(std::endian::native == std::endian::little);
    uint64_t bits = 0;
    std::memcpy(&bits, address, size);
    const size_t unused_bits = 64 - 8 * size;
    return static_cast<int64_t>(bits << unused_bits) >> unused_bits;
}

void integer_member::set(int64_t value) const { std::memcpy(address, &value, size); }

field number_edit(std::string label, const conversion &kind, integer_member value)
{
    return {std::move(label), std::make_shared<number_control>(kind, value)};
}

field range_edit(std::string label, const conversion &kind, integer_member lower, integer_member delta)
{
    return {std::move(label), std::make_shared<range_control>(kind, lower, delta)};
}

field DDX_Decimal(std::string label, float &value, int32_t decimals)
{
    return {std::move(label), std::make_shared<decimal_control>(value, decimals)};
}

field DDX_Seconds(std::string label, member_32 ticks) { return number_edit(std::move(label), as_seconds, ticks); }

field DDX_SecondsRange(std::string label, member_32 lower, member_32 delta)
{
    return range_edit(std::move(label), as_seconds, lower, delta);
}

field DDX_ShortSeconds(std::string label, member_16 ticks) { return number_edit(std::move(label), as_short_seconds, ticks); }

field DDX_ShortSecondsRange(std::string label, member_16 lower, member_16 delta)
{
    return range_edit(std::move(label), as_short_seconds, lower, delta);
}

field DDX_Fixed(std::string label, member_32 value, int32_t decimals)
{
    return number_edit(std::move(label), as_fixed(decimals), value);
}

field DDX_FixedRange(std::string label, member_32 lower, member_32 delta, int32_t decimals)
{
    return range_edit(std::move(label), as_fixed(decimals), lower, delta);
}

field DDX_ShortFixed(std::string label, member_16 value) { return number_edit(std::move(label), as_short_fixed, value); }

field DDX_ShortFixedRange(std::string label, member_16 lower, member_16 delta)
{
    return range_edit(std::move(label), as_short_fixed, lower, delta);
}

field DDX_WorldDistance(std::string label, member_16 value) { return number_edit(std::move(label), as_world_distance, value); }

field DDX_WorldDistanceRange(std::string label, member_16 lower, member_16 delta)
{
    return range_edit(std::move(label), as_world_distance, lower, delta);
}

field DDX_LongWorldDistance(std::string label, member_32 value)
{
    return number_edit(std::move(label), as_long_world_distance, value);
}

field DDX_LongWorldDistanceRange(std::string label, member_32 lower, member_32 delta)
{
    return range_edit(std::move(label), as_long_world_distance, lower, delta);
}

field DDX_Fraction(std::string label, member_16 value) { return number_edit(std::move(label), as_fraction, value); }

field DDX_FractionRange(std::string label, member_16 lower, member_16 delta)
{
    return range_edit(std::move(label), as_fraction, lower, delta);
}

field DDX_ByteFraction(std::string label, member_8 value) { return number_edit(std::move(label), as_byte_fraction, value); }

field DDX_Short(std::string label, member_16 value) { return number_edit(std::move(label), as_short, value); }

field DDX_ShortRange(std::string label, member_16 lower, member_16 delta)
{
    return range_edit(std::move(label), as_short, lower, delta);
}

field DDX_Char(std::string label, member_8 value) { return number_edit(std::move(label), as_char, value); }

field DDX_Angle(std::string label, member_16 value) { return number_edit(std::move(label), as_angle, value); }

field arc_edit(std::string label, member_16 value) { return number_edit(std::move(label), as_arc, value); }

field DDX_AngularRate(std::string label, member_16 value) { return number_edit(std::move(label), as_angular_rate, value); }

field text_edit(std::string label, std::span<char> text)
{
    return {std::move(label), std::make_shared<text_control>(text, static_cast<int32_t>(text.size()) - 1)};
}

field check_box(std::string label, bool &is_ticked)
{
    return {std::move(label),
        std::make_shared<check_control>(
            &is_ticked, [&is_ticked] { return is_ticked; }, [&is_ticked](bool becomes_ticked) { is_ticked = becomes_ticked; })};
}

field DDX_FlagCheck(std::string label, member_32 flags, uint32_t mask)
{
    return make_flag_check(std::move(label), flags, mask);
}

field DDX_FlagCheck16(std::string label, member_16 flags, uint16_t mask)
{
    return make_flag_check(std::move(label), flags, mask);
}

form flag_checks(integer_member flags, std::initializer_list<flag_box> boxes)
{
    form checks;
    for (const flag_box &box : boxes)
        checks.push_back(make_flag_check(box.label, flags, box.mask));
    return checks;
}

field button(std::string label, procedure on_click)
{
    return dialog_button(std::move(label), [on_click](CTagDialog &) { on_click(); });
}

field dialog_button(std::string label, std::function<void(CTagDialog &owner)> run)
{
    return {std::move(label), std::make_shared<plain_control>(control::shape::own_label, [run](control &owner) {
                auto *widget = new QPushButton(to_qt(owner.label));
                widget->setAutoDefault(false); // Enter stays OK
                QObject::connect(widget, &QPushButton::clicked, [run, &owner] {
                    run(*owner.dialog);
                    owner.report_change();
                });
                return widget;
            })};
}

field static_text(int item)
{
    return make_item(item, "", std::make_shared<plain_control>(control::shape::labelled, [](control &) {
        QLabel *widget = new_label("");
        widget->setMinimumWidth(get_text_columns_width(widget, 7)); // a slider beside it keeps its length as it moves
        return widget;
    }));
}

field text_edit(int item, std::string label, int32_t longest)
{
    return make_item(item, std::move(label), std::make_shared<text_control>(std::span<char>(), longest));
}

field slider(int item, std::string label)
{
    return make_item(item, std::move(label), std::make_shared<plain_control>(control::shape::labelled, [](control &owner) {
        auto *widget = new QSlider(Qt::Horizontal);
        ignore_wheel_without_focus(widget);
        QObject::connect(widget, &QSlider::valueChanged, [&owner] { owner.report_change(); });
        return widget;
    }));
}

field list_box(int item, std::string label, procedure on_double_click)
{
    return make_item(item, std::move(label), std::make_shared<plain_control>(control::shape::area, [=](control &owner) {
        QListWidget *widget = new_short_list();
        QObject::connect(widget, &QListWidget::itemSelectionChanged, [&owner] { owner.report_change(); });
        if (on_double_click)
            on_row_opened(widget, [on_double_click](int) { on_double_click(); });
        return widget;
    }));
}

} // namespace vask::editor
