// The editor as a program: its start, its splash window and its end.
#pragma once

#include <memory>

class QWidget;

namespace vask::editor {

class CQuillonFrameWnd;

int run_editor(int argument_count, char **arguments);

class CQuillonApp {
public:
    CQuillonApp();
    ~CQuillonApp();
    bool InitInstance(); // in the game folder that is set; false: the user was told why not

private:
    std::unique_ptr<CQuillonFrameWnd> frame;
};

// For a moment, or until a key or a click, which nothing else hears of.
void show_splash(QWidget *frame);

} // namespace vask::editor
