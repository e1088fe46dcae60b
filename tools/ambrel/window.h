// Ambrel's one dialog.
#pragma once

#include <QDialog>

class QLineEdit;
class QRadioButton;

namespace ambrel {

class builder_dialog : public QDialog {
public:
    builder_dialog();

private:
    void browse();
    std::string build(); // what went wrong; "": nothing

    QLineEdit *const path, *const name, *const code;
    QRadioButton *const overhead;
};

} // namespace ambrel
