// Cyrel makes a map's ground texture, preview or overhead map of bitmaps.

#include "platform/run_options.h"
#include "tools/cyrel/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    platform::use_run_options(platform::read_run_options()); // file dialogs start in the game folder
    cyrel::TForm1 window;
    window.show();
    return application.exec();
}
