// The frame of the dialogs that edit no tag: labelled lines and areas above OK and Cancel.
#pragma once

#include "editor/widgets.h"

#include <QDialog>

class QGridLayout;
class QPushButton;

namespace vask::editor {

class small_dialog : public QDialog {
public:
    explicit small_dialog(const std::string &title); // it belongs to the window in front
    int exec() override;                             // IDOK or IDCANCEL

protected:
    virtual bool finish() { return true; } // false: the dialog stays

    // In the order of the Tab key. "&" marks a label's key.
    void add_line(const QString &label, QWidget *widget);
    void add_line(const QString &label, const std::vector<QWidget *> &widgets); // the first takes the spare room
    void add_area(const QString &label, QWidget *widget);
    QPushButton *new_button(const QString &text, std::function<void()> run);
    QPushButton &get_ok_button();

private:
    QGridLayout *grid;
    QDialogButtonBox *buttons;
};

} // namespace vask::editor
