#include "editor/dialogs/font_dialog.h"

#include "cseries/text.h"
#include "cseries/unicode.h"
#include "editor/fields.h"
#include "images/collection_format.h"

#include <algorithm>
#include <cstddef>

namespace vask::editor {

namespace {

enum item { character_text = first_own_item, kerning_slider, kerning_text };

std::string describe_character(uint16_t code)
{
    const auto low_byte = static_cast<uint8_t>(code);
    const std::string shown = low_byte < ' ' ? "?" : get_shown_text(std::string(1, static_cast<char>(low_byte)));
    char text[256];
    return bounded_sprintf(text, "Char. %d (0x%02X) '%s'", code, low_byte, shown.c_str());
}

} // namespace

form CFontDlg::describe(font_definition &it)
{
    const auto has_selection = [this] { return get_selected() != nullptr; };
    const auto take_kerning = [this] {
        get_selected()->advance = static_cast<int16_t>(get_control_value(window, kerning_slider));
        show_selected();
    };
    return {
        field("", grid).on_load([this, &it] { grid->SetFont(it, characters); }).on_change([this] { show_selected(); }),
        static_text(character_text).shown_when(has_selection),
        row({slider(kerning_slider, "Kerning:").on_change(take_kerning), static_text(kerning_text)}).shown_when(has_selection),
        group("Font Styles",
            {two_columns({
                DDX_CachedTagCombo("Italic:", it.style_fonts[italic_text], "font"_tag),
                DDX_CachedTagCombo("Bold:", it.style_fonts[bold_text], "font"_tag),
                DDX_CachedTagCombo("Condensed:", it.style_fonts[condensed_text], "font"_tag),
                DDX_CachedTagCombo("Underlined:", it.style_fonts[underlined_text], "font"_tag),
            })}),
    };
}

bool CFontDlg::decode(const std::vector<uint8_t> &data)
{
    if (!definition_dialog::decode(data))
        return false;
    const int64_t start = definition.characters_offset, end = start + definition.characters_size;
    if (start < 0 || end < start || end > std::ssize(data))
        return false;
    character_data.assign(data.begin() + start, data.begin() + end);
    return split_characters(character_data, definition.character_count, characters);
}

void CFontDlg::encode(std::vector<uint8_t> &data)
{
    for (const font_character &it : characters) {
        uint8_t *header =
            data.data() + definition.characters_offset + (it.pixels - character_data.data()) - sizeof(character_header);
        write_big_endian_16(header + offsetof(character_header, advance), static_cast<uint16_t>(it.advance));
    }
    definition_dialog::encode(data);
}

font_character *CFontDlg::get_selected()
{
    return grid->GetSelection() == NONE ? nullptr : &characters[static_cast<size_t>(grid->GetSelection())];
}

void CFontDlg::show_selected()
{
    const font_character &it = *get_selected();
    const int32_t widest = std::ranges::max(characters, {}, &font_character::width).width;
    set_dialog_item_text(window, character_text, describe_character(it.code));
    set_slider(window, kerning_slider, 0, std::min(2 * widest, INT16_MAX), it.advance);
    set_dialog_item_text(window, kerning_text, fill_text("%2d", {it.advance}));
}

form CInterfaceDlg::describe(interface_definition &it)
{
    constexpr const char *labels[] = {
        "System:", "High Resolution:", "Low Resolution:", "Narration Header:", "Narration Body:", "Narration Caption:"};
    form fonts;
    for (int i = 0; i < std::ssize(labels); ++i)
        fonts.push_back(
            DDX_CachedTagCombo(labels[i], it.fonts[i], "font"_tag).required_when([i] { return i <= low_resolution_font; }));
    return {DDX_CachedTagCombo("Collection:", it.collection, collection_group).required(), group("Fonts", fonts)};
}

} // namespace vask::editor
