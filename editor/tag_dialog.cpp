#include "editor/tag_dialog.h"

#include "cseries/text.h"
#include "editor/prompts.h"
#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"
#include "editor/widgets.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"

#include <QBoxLayout>
#include <QDialog>
#include <QDialogButtonBox>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

namespace vask::editor {

namespace {

// As large as its contents; the window around it is cut to the screen.
struct form_area : QScrollArea {
    QSize sizeHint() const override { return widget()->sizeHint(); }
};

void fit_to_screen(QWidget &window, const QScrollArea &area)
{
    constexpr QSize window_frame(16, 48);
    constexpr int narrowest_columns = 40; // leaves room for the title
    const QSize room = window.screen()->availableSize() - window_frame;
    QSize size = window.sizeHint().expandedTo({get_text_columns_width(&window, narrowest_columns), 0});
    if (size.height() > room.height())
        size.rwidth() += area.verticalScrollBar()->sizeHint().width();
    window.resize(size.boundedTo(room));
}

void warn_of_version(const std::string &text) { show_message(text, "Version Warning", prompt_icon::warning); }

} // namespace

CTagDialog::CTagDialog(tag group, tag subgroup, QWidget *parent)
    : group_tag(group), subgroup_tag(subgroup), parent_window(parent)
{
}

CTagDialog::~CTagDialog() { close_window(); }

int CTagDialog::DoModal()
{
    create_window();
    const bool is_accepted = static_cast<QDialog *>(window)->exec() == QDialog::Accepted;
    close_window();
    return is_accepted ? IDOK : IDCANCEL;
}

void CTagDialog::create_window()
{
    auto *dialog = new QDialog(parent_window);
    window = dialog;
    const bool is_read = read_tag_data();
    fields = describe_fields();

    auto *area = new form_area;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(lay_out_form(fields, *this));
    QDialogButtonBox *buttons = new_dialog_buttons(dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, [this, dialog] {
        if (save())
            dialog->accept();
    });
    auto *layout = new QVBoxLayout(dialog);
    layout->addWidget(area, 1);
    layout->addWidget(buttons);

    area->widget()->setEnabled(is_read);
    enable_dialog_items(window, is_read, {IDOK});
    if (is_read)
        DoDataExchange(exchange::load);
    OnInitDialog();
    fit_to_screen(*dialog, *area);
}

bool CTagDialog::save() { return is_loaded && DoDataExchange(exchange::save) && write_tag_data(); }

bool CTagDialog::is_on(edited_member member)
{
    const control *found = find_control(member);
    return found && found->is_on();
}

tag CTagDialog::get_chosen_tag(edited_member member)
{
    const control *found = find_control(member);
    return found ? found->get_chosen_tag() : no_tag;
}

void CTagDialog::refill(edited_member member)
{
    if (control *found = find_control(member))
        found->refill();
}

void CTagDialog::store(edited_member member)
{
    if (control *found = find_control(member))
        found->store();
}

void CTagDialog::apply_rules()
{
    const auto all_hold = [this](const std::vector<field::condition> &conditions) {
        return std::ranges::all_of(conditions, [this](const field::condition &holds) { return holds(*this); });
    };
    for_each_field(fields, [&](field &it) {
        for (QWidget *widget : it.widgets) {
            if (!it.enabling.empty())
                widget->setEnabled(all_hold(it.enabling));
            if (it.showing.empty())
                continue;
            QSizePolicy policy = widget->sizePolicy();
            policy.setRetainSizeWhenHidden(true); // the other fields stay where they are
            widget->setSizePolicy(policy);
            widget->setVisible(all_hold(it.showing));
        }
    });
}

void CTagDialog::run_rules(control &changed)
{
    if (!is_loaded)
        return;
    for_each_field(fields, [&](field &it) {
        if (it.behaviour)
            it.behaviour->notice_change(changed);
    });
    for_each_field(fields, [&](field &it) {
        if (it.behaviour.get() == &changed)
            for (const procedure &run : it.changed)
                run();
    });
    apply_rules();
}

const std::vector<std::string> &CTagDialog::get_sequence_names(tag collection)
{
    const auto [names, is_new] = sequence_names.try_emplace(collection);
    if (is_new)
        names->second = read_collection_sequence_names(collection);
    return names->second;
}

int16_t CTagDialog::find_counterpart(int16_t sequence, tag collection, tag other_collection)
{
    if (collection == other_collection)
        return sequence;
    const std::vector<std::string> &names = get_sequence_names(collection), &others = get_sequence_names(other_collection);
    if (sequence < 0 || sequence >= std::ssize(names))
        return NONE;
    const std::string &name = names[sequence];
    const bool has_number = sequence < std::ssize(others);
    if (has_number && others[sequence] == name)
        return sequence; // some have several of one name
    if (const auto found = std::ranges::find(others, name); found != others.end())
        return static_cast<int16_t>(found - others.begin());
    return has_number && !std::ranges::count(names, others[sequence]) ? sequence : int16_t{NONE};
}

bool CTagDialog::decode_record(const std::vector<uint8_t> &data, void *record, size_t size) const
{
    if (data.size() < size)
        return false;
    std::memcpy(record, data.data(), size);
    swap_to_memory_order(group_tag, record);
    return true;
}

void CTagDialog::encode_record(std::vector<uint8_t> &data, const void *record, size_t size) const
{
    data.resize(std::max(data.size(), size));
    std::memcpy(data.data(), record, size);
    swap_to_file_order(group_tag, data.data());
}

bool CTagDialog::read_tag_data()
{
    if (read_whole_tag(find_tag(group_tag, subgroup_tag), tag_data) && decode(tag_data))
        return true;
    show_message("Error reading tag file!", program_name, prompt_icon::error);
    return false;
}

bool CTagDialog::write_tag_data()
{
    std::vector<uint8_t> data = tag_data;
    encode(data);
    tag_identifier identifier = find_tag(group_tag, subgroup_tag);
    const int16_t version = get_tag_group_version(group_tag);
    const bool has_other_version = get_tag_version(identifier) != version;
    if (has_other_version)
        warn_of_version(fill_text("Updating the version number to %d", {version}));

    const bool is_written = replace_tag_data(identifier, data) &&
        (!has_other_version || set_tag_version(identifier, version)) &&
        (!get_tag_group_user_data_proc(group_tag) || set_tag_user_data(identifier, compute_user_data(group_tag, data)));
    flush_tag_files();
    if (!is_written)
        show_message("Error writing tag file!", program_name, prompt_icon::error);
    return is_written;
}

void CTagDialog::OnInitDialog()
{
    const tag_identifier identifier = find_tag(group_tag, subgroup_tag);
    const bool exists = identifier != no_tag_identifier;
    const int16_t expected = get_tag_group_version(group_tag), found = get_tag_version(identifier);
    if (exists && found != expected)
        warn_of_version(fill_text("Warning: expected version %d, got version %d", {expected, found}));
    const std::string name = exists ? get_shown_tag_name(identifier) + " " : "";
    window->setWindowTitle(to_qt(name + "(" + get_shown_code(subgroup_tag) + ")"));
}

bool CTagDialog::DoDataExchange(exchange direction)
{
    std::vector<control *> controls;
    for_each_field(fields, [&](field &it) {
        if (it.behaviour)
            controls.push_back(it.behaviour.get());
    });
    if (direction == exchange::save) {
        if (!std::ranges::all_of(controls, &control::check))
            return false;
        std::ranges::for_each(controls, &control::store);
        return true;
    }
    std::ranges::for_each(controls, &control::load);
    for_each_field(fields, [](field &it) {
        for (const procedure &run : it.loaded)
            run();
    });
    is_loaded = true;
    apply_rules();
    return true;
}

control *CTagDialog::find_control(edited_member member)
{
    control *found = nullptr;
    for_each_field(fields, [&](field &it) {
        if (it.behaviour && it.behaviour->edited == member)
            found = it.behaviour.get();
    });
    return found;
}

void CTagDialog::close_window()
{
    is_loaded = false; // widgets that are taken apart still send signals
    delete std::exchange(window, nullptr);
}

CTagItemDialog::CTagItemDialog(CTagDialog &its_owner, std::string its_title)
    : CTagDialog("dumy"_tag, "dumy"_tag, its_owner.window), owner(its_owner), title(std::move(its_title))
{
}

void CTagItemDialog::OnInitDialog() { window->setWindowTitle(to_qt(title)); }

} // namespace vask::editor
