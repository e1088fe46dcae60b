#include "editor/dialogs/text_dialog.h"

#include "editor/prompts.h"
#include "editor/widgets.h"

#include <QPlainTextEdit>

namespace vask::editor {

namespace {

struct page_edit : QPlainTextEdit {
    QSize sizeHint() const override { return {get_text_columns_width(this, 100), 28 * fontMetrics().lineSpacing()}; }
};

// The game ends a line with CR, LF, both or NUL. An edited text has only CR; an unedited one stays as it is.
struct text_page : control {
    explicit text_page(std::string &edited) : text(edited) { placed = shape::area; }

    QWidget *make_widget() override
    {
        constexpr int tab_columns = 5;
        QFont font("Times New Roman", 10);
        font.setStyleHint(QFont::Serif);
        edit = new page_edit;
        edit->setFont(font);
        edit->setTabStopDistance(get_text_columns_width(edit, tab_columns));
        return edit;
    }

    void load() override
    {
        QString lines = game_text_to_qt(text).replace("\r\n", "\n").replace('\r', '\n');
        edit->setPlainText(lines.replace(game_text_to_qt({"\0", 1}), "\n"));
        stored_text = get_text();
    }

    bool check() override { return confirm_characters(label, get_text().toStdString()); }

    void store() override
    {
        if (get_text() == stored_text)
            return;
        stored_text = get_text();
        text = to_game_text(stored_text);
    }

private:
    QString get_text() const // toPlainText would make a space of the no-break space
    {
        return edit->document()->toRawText().replace(QChar::ParagraphSeparator, '\r').replace(QChar::LineSeparator, '\r');
    }

    std::string &text;
    QString stored_text;
    QPlainTextEdit *edit = nullptr;
};

} // namespace

form CTextDlg::describe_fields() { return {field("", std::make_shared<text_page>(text))}; }

bool CTextDlg::decode(const std::vector<uint8_t> &data)
{
    text.assign(data.begin(), data.end());
    return true;
}

void CTextDlg::encode(std::vector<uint8_t> &data) { data.assign(text.begin(), text.end()); }

} // namespace vask::editor
