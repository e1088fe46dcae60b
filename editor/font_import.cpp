#include "editor/font_import.h"

#include "cseries/text.h"
#include "editor/character_table.h"
#include "editor/dialog_items.h"
#include "editor/prompts.h"
#include "editor/small_dialog.h"
#include "editor/tag_commands.h"
#include "tag_files/tag_groups.h"

#include <QCheckBox>
#include <QFontDatabase>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QProgressDialog>
#include <QPushButton>
#include <QSlider>

namespace vask::editor {

namespace {

constexpr tag font_group = "font"_tag;
constexpr int32_t smallest_size = 4, largest_size = 72;
constexpr int32_t oversampling = 4;
constexpr uint8_t paper = 255, ink = 0;
constexpr char default_face[] = "Arial";
constexpr char sample_text[] = "Pack my box with five dozen liquor jugs";

int16_t reduce(int32_t length) { return static_cast<int16_t>((length + oversampling - 1) / oversampling); }

QFont make_font(const font_choice &choice, int32_t magnification)
{
    QFont font(to_qt(choice.face));
    font.setPixelSize(qRound(choice.points * magnification * 96 / 72.0)); // the same tag on every screen
    font.setBold(choice.is_bold);
    font.setItalic(choice.is_italic);
    font.setUnderline(choice.is_underlined);
    font.setStrikeOut(choice.is_struck_out);
    font.setStyleStrategy(QFont::NoAntialias);
    return font;
}

font_glyph draw_glyph(const QFont &font, uint8_t code, QChar character)
{
    const QFontMetrics metrics(font);
    const auto width = static_cast<int16_t>(std::max(metrics.horizontalAdvance(character), 0));
    font_glyph glyph = {code, width, width, static_cast<int16_t>(metrics.ascent() + metrics.descent())};
    QImage image(glyph.width + 1, glyph.height + 1, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setFont(font);
    painter.setPen(Qt::black);
    painter.drawText(0, metrics.ascent(), character);
    painter.end();
    for (int y = 0; y < glyph.height; ++y)
        for (int x = 0; x < glyph.width; ++x)
            glyph.pixels.push_back(qGray(image.pixel(x, y)) >= 128 ? paper : ink);
    return glyph;
}

font_source measure_font(const QFont &font, bool is_reduced)
{
    const QFontMetrics metrics(font);
    const int32_t ascent = metrics.ascent(), height = std::max(ascent + metrics.descent(), 1);
    const int32_t leading = std::max(height - font.pixelSize(), 0) + std::max(metrics.leading(), 0); // inside and between lines
    const int32_t stored_height = is_reduced ? reduce(height) : height, stored_ascent = ascent * stored_height / height;
    return {static_cast<int16_t>(stored_ascent), static_cast<int16_t>(stored_height - stored_ascent),
        static_cast<int16_t>(is_reduced ? leading / oversampling : leading)};
}

class CImportFontDlg : public small_dialog {
public:
    CImportFontDlg() : small_dialog("Import Font")
    {
        faces->addItems(QFontDatabase::families());
        faces->sortItems();
        faces->setCurrentItem(faces->findItems(default_face, Qt::MatchStartsWith).value(0));
        size->setRange(smallest_size, largest_size);
        size->setValue(choice.points);
        size_text->setMinimumWidth(get_text_columns_width(this, 2));
        sample->setFixedHeight(2 * largest_size - 24);

        add_area("&Font:", faces);
        add_line("&Size:", {size, size_text});
        add_line("",
            {new_box("Bold", choice.is_bold), new_box("Italic", choice.is_italic),
                new_box("Antialiased", choice.is_antialiased)});
        add_line("",
            {new_box("Underline", choice.is_underlined), new_box("Strikeout", choice.is_struck_out),
                new_box("All Caps", choice.is_all_caps)});
        add_line("", sample);
        connect(faces, &QListWidget::itemSelectionChanged, this, &CImportFontDlg::update_preview);
        connect(size, &QSlider::valueChanged, this, &CImportFontDlg::update_preview);
        update_preview();
    }
    ~CImportFontDlg() override { faces->disconnect(this); }

    font_choice choice;

private:
    QCheckBox *new_box(const char *text, bool &option)
    {
        auto *box = new QCheckBox(text);
        connect(box, &QCheckBox::toggled, this, [this, &option](bool is_ticked) {
            option = is_ticked;
            if (&option == &choice.is_all_caps)
                sample->setText(is_ticked ? QString(sample_text).toUpper() : sample_text);
            update_preview();
        });
        return box;
    }

    void update_preview()
    {
        const QListWidgetItem *face = faces->selectedItems().value(0);
        choice.face = face ? face->text().toStdString() : "";
        choice.points = size->value();
        size_text->setNum(choice.points);
        sample->setFont(make_font(choice, 1));
        sample->setCursorPosition(0);
        get_ok_button().setEnabled(face);
    }

    QListWidget *faces = new_short_list(10);
    QSlider *size = new QSlider(Qt::Horizontal);
    QLabel *size_text = new_label("");
    QLineEdit *sample = new QLineEdit(sample_text);
};

struct CProgressDlg : QProgressDialog {
    CProgressDlg() : QProgressDialog("Drawing the characters...", {}, 0, 100, get_front_window())
    {
        setWindowTitle(program_name);
        setWindowModality(Qt::ApplicationModal);
        setMinimumDuration(200);
    }
};

} // namespace

tag_identifier import_font_as_tag()
{
    CImportFontDlg dialog;
    if (dialog.exec() != IDOK)
        return no_tag_identifier;
    const std::string name = ask_for_tag_name(font_group, "New Font", propose_font_name(dialog.choice));
    if (name.empty())
        return no_tag_identifier;
    CProgressDlg progress;
    const font_source font = draw_font(dialog.choice, [&](int32_t percent) { progress.setValue(percent); });
    progress.close();
    return save_tag_or_tell(font_group, name, get_tag_group_version(font_group), 0, encode_font(font));
}

std::string propose_font_name(const font_choice &choice)
{
    const std::pair<bool, const char *> options[] = {{choice.is_bold, " bold"}, {choice.is_italic, " italic"},
        {choice.is_underlined, " underline"}, {choice.is_struck_out, " strikeout"}, {choice.is_antialiased, " antialiased"}};
    std::string name = get_game_text(choice.face);
    for (const auto &[is_on, word] : options)
        name += is_on ? word : "";
    std::ranges::transform(name, name.begin(), lowercase_character);
    return name;
}

font_source draw_font(const font_choice &choice, const std::function<void(int32_t percent)> &show_progress)
{
    const QFont font = make_font(choice, choice.is_antialiased ? oversampling : 1);
    font_source drawn = measure_font(font, choice.is_antialiased);
    for (int32_t number = 1; number <= 255; ++number) {
        const auto code = static_cast<uint8_t>(number);
        if (!is_game_character(code))
            continue;
        const QChar character(static_cast<char16_t>(get_shown_character(code)));
        const font_glyph glyph = draw_glyph(font, code, choice.is_all_caps && code < 128 ? character.toUpper() : character);
        drawn.glyphs.push_back(choice.is_antialiased ? reduce_glyph(glyph) : glyph);
        drawn.glyphs.back().origin_y = drawn.ascent;
        show_progress(100 * number / 255);
    }
    return drawn;
}

font_glyph reduce_glyph(const font_glyph &large)
{
    font_glyph small = {large.code, reduce(large.width), reduce(large.width), reduce(large.height)};
    for (int32_t top = 0; top < large.height; top += oversampling)
        for (int32_t left = 0; left < large.width; left += oversampling) {
            int32_t sum = 0;
            for (int32_t y = top; y < top + oversampling; ++y)
                for (int32_t x = left; x < left + oversampling; ++x)
                    sum += x < large.width && y < large.height ? large.pixels[y * large.width + x] : paper;
            small.pixels.push_back(static_cast<uint8_t>(sum / (oversampling * oversampling)));
        }
    return small;
}

} // namespace vask::editor
