// Ambrel makes a map's preview or overhead map of a bitmap.

#include "tools/ambrel/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    ambrel::builder_dialog window;
    window.show();
    return application.exec();
}
