#include "editor/dialogs/collection_reference_dialog.h"

#include "cseries/text.h"
#include "editor/character_table.h"
#include "editor/dialogs/attack_dialogs.h"
#include "editor/fields.h"
#include "editor/tag_data.h"
#include "images/collections.h"

#include <algorithm>

namespace vask::editor {

namespace {

enum item { permutations_list = first_own_item, bitmap_slider, bitmap_text, tint_slider, tint_text };
constexpr int16_t full_tint = 256;

int16_t get_tint(const collection_reference_definition &it)
{
    return std::clamp<int16_t>(static_cast<int16_t>(it.tint_fraction), 0, full_tint);
}

// A colour index for each pixel, however the bitmap is stored.
std::vector<uint8_t> expand_bitmap_pixels(const bitmap &image)
{
    std::vector<uint8_t> pixels(static_cast<size_t>(image.width * image.height));
    uint8_t *next = pixels.data();
    build_bitmap_texels(nullptr, image, next, image.width, image.height, image.width, index_texels);
    return pixels;
}

} // namespace

form CCollectionReferenceDlg::describe(collection_reference_definition &it)
{
    it.permutation_count = std::clamp<int16_t>(it.permutation_count, 0, maximum_color_permutations);
    const auto redraw = [this] { show_preview(); };
    const auto load = [this, &it] {
        set_slider(window, tint_slider, 0, full_tint, get_tint(it));
        load_collection();
    };
    const auto take_tint = [this, &it] {
        it.tint_fraction = static_cast<uint16_t>(get_control_value(window, tint_slider));
        show_preview();
    };
    const form colors = {
        DDX_CachedTagCombo("Collection:", it.collection_tag, collection_group).required().on_load(load).on_change([this] {
            load_collection();
        }),
        list_box(permutations_list, "Permutations:").enabled_by(&it.collection_tag).on_change([this] { show_hue_changes(); }),
        row({
                button("Add", [this] { add_permutation(); }).enabled_when([&it] {
                    return it.permutation_count < maximum_color_permutations;
                }),
                button("Delete", [this] { delete_permutation(); }).enabled_when([this] {
                    return get_permutation() != NONE && definition.permutation_count > 1;
                }),
            })
            .enabled_by(&it.collection_tag),
        field("Hue Changes:", hue_changes).enabled_by(&it.collection_tag).on_change(redraw),
        group("Tint",
            {
                row({slider(tint_slider, "").on_change(take_tint), static_text(tint_text)}),
                color_button("Tint Color..", it.tint_color).on_change(redraw),
            }),
    };
    const form picture = {
        field("", preview),
        row({
            slider(bitmap_slider, "Bitmap:").on_change(redraw).enabled_when([this] { return !collection.bitmaps.empty(); }),
            static_text(bitmap_text),
        }),
    };
    return {columns({colors, picture})};
}

bool CCollectionReferenceDlg::write_tag_data()
{
    if (!definition_dialog::write_tag_data())
        return false;
    warn_of_mismatched_units(subgroup_tag);
    return true;
}

int32_t CCollectionReferenceDlg::get_permutation() const { return get_control_value(window, permutations_list); }

void CCollectionReferenceDlg::load_collection()
{
    std::vector<uint8_t> data;
    std::string fault;
    if (!is_on(&definition.collection_tag) ||
        !read_whole_tag(find_tag(collection_group, get_chosen_tag(&definition.collection_tag)), data) ||
        !decode_collection(std::move(data), collection, fault))
        collection = {};
    const int32_t last_bitmap = std::max(static_cast<int32_t>(collection.bitmaps.size()), 1);
    set_slider(window, bitmap_slider, 1, last_bitmap, get_control_value(window, bitmap_slider));
    if (is_on(&definition.collection_tag) && definition.permutation_count == 0)
        add_permutation(); // the game wants one
    else
        show_permutations(0);
}

void CCollectionReferenceDlg::add_permutation()
{
    const int16_t added = definition.permutation_count++;
    if (added > 0)
        std::ranges::copy(definition.hue_values[added - 1], definition.hue_values[added]);
    else // zeros would paint the parts black
        std::ranges::fill(definition.hue_values[added], rgb_color{.flags = color_leaves_hue_unchanged});
    show_permutations(added);
}

void CCollectionReferenceDlg::delete_permutation()
{
    const int32_t deleted = get_permutation();
    --definition.permutation_count;
    for (int32_t i = deleted; i < definition.permutation_count; ++i)
        std::ranges::copy(definition.hue_values[i + 1], definition.hue_values[i]);
    show_permutations(deleted);
}

void CCollectionReferenceDlg::show_permutations(int32_t selected)
{
    std::vector<std::string> rows;
    for (int32_t i = 0; i < definition.permutation_count; ++i)
        rows.push_back(fill_text("Permutation #%d", {i + 1}));
    set_list_rows(window, permutations_list, rows, std::min(selected, definition.permutation_count - 1));
    show_hue_changes();
}

void CCollectionReferenceDlg::show_hue_changes()
{
    hue_changes->clear();
    if (get_permutation() != NONE) {
        const std::span<rgb_color> values = definition.hue_values[get_permutation()];
        for (size_t i = 0; i < std::min(values.size(), collection.hue_changes.size()); ++i)
            hue_changes->AddColor(get_shown_name(collection.hue_changes[i].name), values[i]);
    }
    show_preview();
}

void CCollectionReferenceDlg::show_preview()
{
    const int32_t number = get_control_value(window, bitmap_slider), count = static_cast<int32_t>(collection.bitmaps.size());
    set_dialog_item_text(window, bitmap_text, count ? fill_text("%d/%d", {number, count}) : "None");
    set_dialog_item_text(window, tint_text, show_percentage(get_tint(definition), full_tint));
    if (count == 0 || collection.color_tables.empty())
        return preview->SetImage({}, {}, {}, {}, 0);

    color_table colors = collection.color_tables.front();
    if (get_permutation() != NONE)
        apply_hue_changes(
            collection.color_tables.front(), colors, collection.hue_changes, definition.hue_values[get_permutation()]);
    const bitmap &image = collection.bitmaps[static_cast<size_t>(number - 1)];
    preview->SetImage(
        {image.width, image.height}, expand_bitmap_pixels(image), colors, definition.tint_color, get_tint(definition));
}

} // namespace vask::editor
