// Cyrel makes a map's ground texture, preview or overhead map of bitmaps.

#include "tools/cyrel/window.h"

#include <QApplication>

int main(int argument_count, char **arguments)
{
    QApplication application(argument_count, arguments);
    cyrel::TForm1 window;
    window.show();
    return application.exec();
}
