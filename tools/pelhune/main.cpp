// Pelhune changes the name and the code in a tag file's header, and converts the header's layout.

#include "tools/pelhune/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    pelhune::frmmain window;
    window.show();
    return application.exec();
}
