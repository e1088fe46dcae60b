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
    bool file_is_as_opened() const;
    std::optional<std::string> make_header();
    void save_to(const std::string &path, const std::string &bytes);
    void tell(const char *text);

    QLineEdit *const txttitle, *const txttagid;
    QRadioButton *const optfirst, *const optsecond;
    header_text header{};
    std::string OpenedFile;  // the one that the header is of
    std::string first_bytes; // of that file, as this window read or wrote them
};

} // namespace pelhune
