// Ambrel makes a map's preview or overhead map of a bitmap.

#include "platform/run_options.h"
#include "tools/ambrel/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    platform::use_run_options(platform::read_run_options()); // file dialogs start in the game folder
    ambrel::builder_dialog window;
    window.show();
    return application.exec();
}
