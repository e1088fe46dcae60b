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

template <class widget> widget &get_item(QWidget *dialog, int item)
{
    auto *found = qobject_cast<widget *>(find_dialog_item(dialog, item));
    if (!found)
        throw std::runtime_error("there is no such control: " + std::to_string(item));
    return *found;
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
    dialog->Create();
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

void click(QWidget *dialog, int item) { get_item<QAbstractButton>(dialog, item).click(); }

void type_text(QWidget *dialog, int item, const std::string &text)
{
    QLineEdit &edit = get_item<QLineEdit>(dialog, item);
    edit.selectAll();
    edit.insert(to_qt(text));
}

void choose(QWidget *dialog, int item, const std::string &entry)
{
    const std::vector<std::string> entries = get_entries(dialog, item);
    const int index = static_cast<int>(std::ranges::find(entries, entry) - entries.begin());
    ASSERT_LT(index, std::ssize(entries)) << entry << " is not offered";
    if (auto *list = qobject_cast<QListWidget *>(find_dialog_item(dialog, item)))
        list->setCurrentRow(index);
    else
        get_item<QComboBox>(dialog, item).setCurrentIndex(index);
}

void double_click_row(QWidget *dialog, int item, int row)
{
    QListWidget &list = get_item<QListWidget>(dialog, item);
    list.setCurrentRow(row);
    list.itemDoubleClicked(list.item(row));
}

void move_slider(QWidget *dialog, int item, int position) { get_item<QSlider>(dialog, item).setValue(position); }

std::vector<std::string> get_entries(QWidget *dialog, int item)
{
    const auto *list = qobject_cast<QListWidget *>(find_dialog_item(dialog, item));
    const QAbstractItemModel *model = list ? list->model() : get_item<QComboBox>(dialog, item).model();
    std::vector<std::string> entries;
    for (int row = 0; row < model->rowCount(); ++row)
        entries.push_back(model->index(row, 0).data().toString().toStdString());
    return entries;
}

std::string get_choice(QWidget *dialog, int item)
{
    const int32_t index = get_control_value(dialog, item);
    return index < 0 ? "" : get_entries(dialog, item)[index];
}

std::string get_title(QWidget *dialog) { return dialog->windowTitle().toStdString(); }

bool is_open(QWidget *dialog) { return dialog->isVisible(); }

file_size_limit::file_size_limit(uint64_t size)
{
    std::signal(SIGXFSZ, SIG_IGN);
    set_file_size_limit(size);
}

file_size_limit::~file_size_limit() { set_file_size_limit(RLIM_INFINITY); }
