#include "editor/application.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/lock_file.h"
#include "editor/editor_art.h"
#include "editor/main_frame.h"
#include "editor/prompts.h"
#include "images/fonts.h"
#include "platform/run_options.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_files.h"

#include <QApplication>
#include <QLabel>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <clocale>

namespace vask::editor {

namespace {

constexpr int splash_milliseconds = 750;

class CSplashWindow : public QLabel {
public:
    explicit CSplashWindow(QWidget *frame) : QLabel(frame, Qt::SplashScreen)
    {
        setObjectName("splash");
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_ShowWithoutActivating);
        setPixmap(draw_splash(devicePixelRatioF()));
        adjustSize();
        move(screen()->geometry().center() - rect().center());
        qApp->installEventFilter(this);
        QTimer::singleShot(splash_milliseconds, this, &QWidget::close);
    }

private:
    bool eventFilter(QObject *, QEvent *event) override { return isVisible() && splash_filter(*event); }

    bool splash_filter(QEvent &event)
    {
        switch (event.type()) {
        case QEvent::ShortcutOverride: event.accept(); return true; // the key comes as a key, not as a command
        case QEvent::KeyPress:
        case QEvent::MouseButtonPress:
        case QEvent::NonClientAreaMouseButtonPress: close(); return true;
        default: return false;
        }
    }
};

} // namespace

int run_editor(int argument_count, char **arguments)
{
    QApplication qt(argument_count, arguments);
    std::setlocale(LC_NUMERIC, "C"); // Qt has just set the user's; the engine's texts have points
    QApplication::setApplicationName(program_name);
    QApplication::setWindowIcon(get_program_icon());
    if (!platform::use_run_options(platform::read_run_options())) {
        show_error(platform::get_run_options_error());
        return 1;
    }
    CQuillonApp application;
    const int result = application.InitInstance() ? QApplication::exec() : 1;
    call_atexit_functions();
    return result;
}

CQuillonApp::CQuillonApp() = default;
CQuillonApp::~CQuillonApp() = default;

bool CQuillonApp::InitInstance()
{
    // Before anything else: starting the log would empty that of the program which holds the lock.
    if (!create_lock_file()) {
        show_error("Vask II, Tesk, or Brelloch is already running. Please exit the other application and try again.");
        return false;
    }
    initialize_error_manager("WinQuillon", "tesk_log.txt"); // the game's may say why a map didn't start
    initialize_bitmap_text();
    initialize_tag_files();
    open_tag_files();
    clear_pending_error();
    if (const int32_t hidden = count_hidden_local_tags())
        show_warning(
            "Local tags that are left out, as others have the same codes: %d. tesk_log.txt names them; Pelhune changes codes.",
            hidden);

    frame = std::make_unique<CQuillonFrameWnd>(shift_is_held());
    // Wayland tells of held keys only once a window has the keyboard.
    const auto show_hidden_groups = [this] {
        if (shift_is_held())
            frame->FillTree(true);
    };
    QObject::connect(qApp, &QApplication::focusWindowChanged, frame.get(), show_hidden_groups, Qt::SingleShotConnection);
    frame->show();
    show_splash(frame.get());
    return true;
}

void show_splash(QWidget *frame)
{
    if (!frame->findChild<QWidget *>("splash"))
        (new CSplashWindow(frame))->show();
}

} // namespace vask::editor
