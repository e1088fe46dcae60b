// Zirnel shows the tags of a data file or a plug-in, and takes single ones out: zirnel [FILE]

#include "platform/run_options.h"
#include "tools/zirnel/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    platform::use_run_options(platform::read_run_options()); // file dialogs start in the game folder
    zirnel::CMainFrame window;
    if (argument_count > 1 && !window.open_file(arguments[1]))
        return 1;
    window.show();
    return application.exec();
}
