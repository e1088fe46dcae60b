// Choosing colours: the picker, buttons that open it, and a list of colours.
#pragma once

#include "editor/form.h"
#include "images/colors.h"

namespace vask::editor {

// The system's colour dialog, with the boxes of a colour's flags beside it. A component
// that the user leaves as it was keeps its low byte.
class CCustomColorPickerDlg {
public:
    explicit CCustomColorPickerDlg(rgb_color &entry);
    CCustomColorPickerDlg(uint16_t &red, uint16_t &green, uint16_t &blue); // a plain colour: no boxes
    int DoModal();                                                         // IDOK: the colour is stored

private:
    uint16_t *components[3];
    uint16_t *flags = nullptr;
};

// Buttons that show their colour and open the picker. The first carries its label, the second stands beside it.
field color_button(std::string label, rgb_color &entry);
field plain_color_button(std::string label, uint16_t &red, uint16_t &green, uint16_t &blue);

// A double-click opens the picker on a row's colour; the field's on_change hears when one was changed.
class CColorTableListBox : public control {
public:
    CColorTableListBox() { placed = shape::area; }
    QWidget *make_widget() override;

    void AddColor(const std::string &text, rgb_color &entry);
    void clear();

private:
    void edit_row(int row);

    QWidget *list = nullptr;
    std::vector<rgb_color *> entries;
};

} // namespace vask::editor
