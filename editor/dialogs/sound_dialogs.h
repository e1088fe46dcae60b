// The dialogs of sounds, of their lists and of ambient sounds. Samples enter the tags here, from WAVE files.
#pragma once

#include "editor/tag_dialog.h"
#include "sound/sound_definitions.h"

namespace vask::editor {

class CSoundDlg : public definition_dialog<sound_definition> {
public:
    CSoundDlg(tag group, tag subgroup, QWidget *parent); // it has the sound output while it lives
    ~CSoundDlg() override;

private:
    form describe(sound_definition &it) override;
    field describe_permutations();
    bool decode(const std::vector<uint8_t> &data) override;
    void encode(std::vector<uint8_t> &data) override;

    stored_permutation *get_selected(); // null when there is none
    void show_list(int32_t selected);
    void show_selected();
    void show_skip_fraction();
    void offer_name();

    void import_permutation();
    void append_permutation(stored_permutation added);
    void delete_selected();
    void rename_selected();
    void take_skip_fraction();
    void play_selected();

    std::vector<stored_permutation> permutations;
    bool permutations_have_changed = false;
};

struct CSoundListDlg : definition_dialog<sound_list_definition> {
    using definition_dialog::definition_dialog;
    form describe(sound_list_definition &it) override;
};

struct CAmbientSoundDlg : definition_dialog<ambient_sound_definition> {
    using definition_dialog::definition_dialog;
    form describe(ambient_sound_definition &it) override;
};

} // namespace vask::editor
