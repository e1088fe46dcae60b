// Pelhune's window: a tag file's name, its tag id, and the layout that its header is saved in.
#pragma once

#include "tools/pelhune/header_text.h"

#include <QMainWindow>
#include <optional>

class QLineEdit;
class QRadioButton;

namespace pelhune {

class frmmain : public QMainWindow {
public:
    frmmain();

private:
    void mnuopen_Click();
    void mnusave_Click();
    void mnusaveas_Click();
    void mnuabout_Click();
    bool can_save();
    std::optional<std::string> make_header();
    void tell(const char *text);

    QLineEdit *const txttitle, *const txttagid;
    QRadioButton *const optfirst, *const optsecond;
    header_text header{};
    std::string OpenedFile; // the one that the header is of
};

} // namespace pelhune
