#include "tests/editor/editor_test.h"

#include "editor/character_table.h"
#include "editor/prompts.h"
#include "editor/tag_group_editors.h"
#include "editor/tag_name_cache.h"
#include "editor/widgets.h"
#include "tests/support/qt_application.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QSlider>
#include <QTimer>
#include <csignal>
#include <sys/resource.h>

using namespace vask::editor;

namespace {

QString get_own_text(const QWidget *widget)
{
    const bool is_group = widget->inherits("QGroupBox");
    if (!is_group && !widget->inherits("QLabel") && !widget->inherits("QAbstractButton"))
        return widget->accessibleName();
    return widget->property(is_group ? "title" : "text").toString().remove('&');
}

template <class widget> widget &get_control(QWidget *dialog, const control_name &name)
{
    return *static_cast<widget *>(find_control(dialog, name, {widget::staticMetaObject.className()}));
}

QWidget *find_choice(QWidget *dialog, const control_name &name)
{
    return find_control(dialog, name, {"QComboBox", "QListWidget"});
}

void set_file_size_limit(rlim_t size)
{
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    limit.rlim_cur = std::min(size, limit.rlim_max);
    setrlimit(RLIMIT_FSIZE, &limit);
}

} // namespace

editor_test::editor_test()
{
    build_character_table();
    GetNameCache().Initialize();
    const auto answer_message = [this](const std::string &text) {
        messages.push_back(text);
        return answer;
    };
    set_prompt_answers({answer_message, [this] { return chosen_file; }});
}

editor_test::~editor_test() { set_prompt_answers({}); }

std::unique_ptr<CTagDialog> open_editor(vask::tag group, vask::tag subgroup)
{
    GetNameCache().Initialize();
    std::unique_ptr<CTagDialog> dialog = create_tag_editor(group, subgroup, nullptr);
    dialog->create_window();
    return dialog;
}

void in_next_dialog(std::function<void(QWidget *dialog)> work)
{
    QTimer::singleShot(0, [work] {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog) << "no dialog opened";
        work(dialog);
        if (dialog->isVisible())
            dialog->reject();
    });
}

QWidget *find_control(QWidget *dialog, const control_name &name, std::initializer_list<const char *> kinds)
{
    if (name.number)
        return find_dialog_item(dialog, name.number);
    QList<QWidget *> rest = dialog->findChildren<QWidget *>(); // in the order in which they are read
    rest.removeIf([=](const QWidget *it) { return it->window() != dialog->window(); });
    const auto skip_to = [&](auto is_wanted) {
        rest.erase(rest.begin(), std::ranges::find_if(rest, is_wanted));
        if (rest.isEmpty())
            throw std::runtime_error("there is no such control: " + name.text);
    };
    for (const QString &text : to_qt(name.text).split(" > ", Qt::SkipEmptyParts)) {
        skip_to([&](const QWidget *it) { return get_own_text(it) == text; });
        if (rest.front()->inherits("QLabel"))
            rest.removeFirst();
    }
    skip_to(
        [&](const QWidget *it) { return std::ranges::any_of(kinds, [=](const char *kind) { return it->inherits(kind); }); });
    return rest.front();
}

void click(QWidget *dialog, const control_name &name) { get_control<QAbstractButton>(dialog, name).click(); }

void type_text(QWidget *dialog, const control_name &name, const std::string &text)
{
    QLineEdit &edit = get_control<QLineEdit>(dialog, name);
    edit.selectAll();
    edit.insert(to_qt(text));
}

void choose(QWidget *dialog, const control_name &name, const std::string &entry)
{
    const std::vector<std::string> entries = get_entries(dialog, name);
    const int index = static_cast<int>(std::ranges::find(entries, entry) - entries.begin());
    ASSERT_LT(index, std::ssize(entries)) << entry << " is not offered";
    QWidget *choice = find_choice(dialog, name);
    if (auto *list = qobject_cast<QListWidget *>(choice))
        list->setCurrentRow(index);
    else
        static_cast<QComboBox *>(choice)->setCurrentIndex(index);
}

void double_click_row(QWidget *dialog, const control_name &name, int row)
{
    QListWidget &list = get_control<QListWidget>(dialog, name);
    list.setCurrentRow(row);
    list.itemDoubleClicked(list.item(row));
}

void move_slider(QWidget *dialog, const control_name &name, int position)
{
    get_control<QSlider>(dialog, name).setValue(position);
}

bool is_enabled(QWidget *dialog, const control_name &name) { return find_control(dialog, name)->isEnabled(); }

std::string get_text(QWidget *dialog, const control_name &name)
{
    return find_control(dialog, name, {"QLineEdit", "QLabel"})->property("text").toString().toStdString();
}

std::vector<std::string> get_entries(QWidget *dialog, const control_name &name)
{
    QWidget *choice = find_choice(dialog, name);
    const auto *list = qobject_cast<QListWidget *>(choice);
    const QAbstractItemModel *model = list ? list->model() : static_cast<QComboBox *>(choice)->model();
    std::vector<std::string> entries;
    for (int row = 0; row < model->rowCount(); ++row)
        entries.push_back(model->index(row, 0).data().toString().toStdString());
    return entries;
}

std::string get_choice(QWidget *dialog, const control_name &name)
{
    QWidget *choice = find_choice(dialog, name);
    const auto *list = qobject_cast<QListWidget *>(choice);
    const int row = list ? get_selected_row(list) : static_cast<QComboBox *>(choice)->currentIndex();
    return row < 0 ? "" : get_entries(dialog, name)[row];
}

std::string get_title(QWidget *dialog) { return dialog->windowTitle().toStdString(); }

bool is_open(QWidget *dialog) { return dialog->isVisible(); }

file_size_limit::file_size_limit(uint64_t size)
{
    std::signal(SIGXFSZ, SIG_IGN);
    set_file_size_limit(size);
}

file_size_limit::~file_size_limit() { set_file_size_limit(RLIM_INFINITY); }
