// The puzzle's two small dialogs: the help, and the choice of a game.
#pragma once

#include <QDialog>
#include <QPixmap>
#include <vector>

class QLineEdit;
class QScrollBar;

namespace vask::puzzle {

struct help_image {
    QPixmap picture;
    int height;
    std::vector<int> example_tops;
};
help_image build_help_image(int width, const QWidget &window); // in the window's font and colours

class CPuzzleHelpDlg : public QDialog {
public:
    CPuzzleHelpDlg(help_image &image, QWidget *parent); // builds the image if it is empty

private:
    void paintEvent(QPaintEvent *) override;
    void wheelEvent(QWheelEvent *event) override;

    help_image &image;
    QScrollBar *scroll_bar;
};

class CGameNumberDlg : public QDialog {
public:
    CGameNumberDlg(int32_t number, QWidget *parent);
    int32_t get_number() const;
    void accept() override;

private:
    QLineEdit *edit;
};

} // namespace vask::puzzle
