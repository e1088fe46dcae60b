// Pelhune changes the name and the code in a tag file's header, and converts the header's layout.

#include "platform/run_options.h"
#include "tools/pelhune/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    platform::use_run_options(platform::read_run_options()); // file dialogs start in the game folder
    pelhune::frmmain window;
    window.show();
    return application.exec();
}
