// The dialog of a collection reference: its colourings and its tint, each seen at once on any of its bitmaps.
#pragma once

#include "editor/bitmap_preview.h"
#include "editor/color_picker.h"
#include "editor/tag_dialog.h"
#include "images/collection_format.h"
#include "simulation/world/collection_references.h"

namespace vask::editor {

struct CCollectionReferenceDlg : definition_dialog<collection_reference_definition> {
    using definition_dialog::definition_dialog;
    form describe(collection_reference_definition &it) override;

private:
    bool write_tag_data() override;
    int32_t get_permutation() const; // the selected one, or NONE
    void load_collection();
    void add_permutation();
    void delete_permutation();
    void show_permutations(int32_t selected);
    void show_hue_changes();
    void show_preview();

    collection_contents collection; // empty when it is missing or damaged
    std::shared_ptr<CColorTableListBox> hue_changes = std::make_shared<CColorTableListBox>();
    std::shared_ptr<CBitmapPreview> preview = std::make_shared<CBitmapPreview>();
};

} // namespace vask::editor
