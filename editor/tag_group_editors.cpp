#include "editor/tag_group_editors.h"

#include "editor/dialogs/attack_dialogs.h"
#include "editor/dialogs/collection_reference_dialog.h"
#include "editor/dialogs/effect_dialogs.h"
#include "editor/dialogs/font_dialog.h"
#include "editor/dialogs/local_physics_dialogs.h"
#include "editor/dialogs/map_dialogs.h"
#include "editor/dialogs/monster_dialogs.h"
#include "editor/dialogs/projectile_dialogs.h"
#include "editor/dialogs/sound_dialogs.h"
#include "editor/dialogs/text_dialog.h"
#include "editor/dialogs/world_dialogs.h"
#include "images/collection_format.h"

#include <algorithm>
#include <cstring>

namespace vask::editor {

namespace {

template <class dialog> std::unique_ptr<CTagDialog> make(tag group, tag subgroup, QWidget *parent)
{
    return std::make_unique<dialog>(group, subgroup, parent);
}

uint32_t no_user_data(const void *) { return 0xFFFFFFFF; }

uint32_t first_word(const void *definition)
{
    uint32_t word;
    std::memcpy(&word, definition, sizeof(word));
    return word;
}

void swap_monster_attacks(void *definition)
{
    auto &attacks = static_cast<monster_definition *>(definition)->attacks;
    byte_swap_monster_attacks(attacks, static_cast<int32_t>(std::size(attacks)));
}

void swap_artifact_attack(void *definition)
{
    byte_swap_monster_attacks(&static_cast<artifact_definition *>(definition)->attack, 1);
}

void swap_physics_parameters(void *definition)
{
    byte_swap_local_physics_parameters(*static_cast<local_physics_definition *>(definition));
}

const byte_swap_definition collection_order = {"collection", sizeof(collection_definition), collection_definition_codes};
const byte_swap_definition font_order = {"font", sizeof(font_definition), font_codes};
const byte_swap_definition formation_order = {"formations", sizeof(formation_definition), formation_definition_codes};
const byte_swap_definition interface_order = {"interface", sizeof(interface_definition), interface_codes};

tag_group_editor of_definitions(const definition_group &group, editor_factory factory, uint32_t flags,
    void (*swap_inner_records)(void *) = nullptr, user_data_procedure user_data = no_user_data)
{
    return {group.group_tag, factory, flags, &*group.byte_order, get_default_definition(group), user_data, swap_inner_records};
}

std::vector<tag_group_editor> list_editors()
{
    constexpr uint32_t listed = group_has_name_list, hidden = group_is_hidden;
    return {
        of_definitions(ambient_sound_definitions, make<CAmbientSoundDlg>, listed),
        of_definitions(artifact_definitions, make<CArtifactDlg>, listed, swap_artifact_attack),
        of_definitions(model_animation_definitions, make<CModelAnimationDlg>, 0),
        of_definitions(connector_definitions, make<CConnectorDlg>, listed),
        of_definitions(collection_reference_definitions, make<CCollectionReferenceDlg>, listed, nullptr, first_word),
        {"font"_tag, make<CFontDlg>, listed, &font_order},
        {"form"_tag, make<CFormationDlg>, 0, &formation_order, &get_default_formation_definition(), no_user_data},
        {"inte"_tag, make<CInterfaceDlg>, 0, &interface_order, &get_default_interface_definition(), no_user_data},
        of_definitions(lightning_definitions, make<CLightningDlg>, listed),
        of_definitions(local_physics_definitions, make<CLocalPhysicsDlg>, listed, swap_physics_parameters),
        of_definitions(local_projectile_group_definitions, make<CLocalProjGroupDlg>, listed),
        of_definitions(mesh_effect_definitions, make<CMeshEffectDlg>, listed),
        of_definitions(media_definitions, make<CMediaDlg>, listed),
        {"mesh"_tag, make<CMeshDlg>, listed, &*mesh_definitions.byte_order},
        {"meli"_tag, make<CMeshLightingDlg>, listed, &mesh_lighting_byte_order, &get_mesh_lighting_default(),
            mesh_lighting_user_data},
        of_definitions(monster_definitions, make<CMonsterDlg>, listed, swap_monster_attacks),
        of_definitions(object_definitions, make<CObjectDlg>, listed),
        of_definitions(observer_constants_definitions, make<CObserverConstantsDlg>, listed),
        of_definitions(particle_system_definitions, make<CParticleSystemDlg>, listed),
        of_definitions(projectile_group_definitions, make<CProjectileGroupDlg>, listed),
        of_definitions(projectile_definitions, make<CProjectileDlg>, listed),
        of_definitions(scenery_definitions, make<CSceneryDlg>, 0),
        of_definitions(sound_list_definitions, make<CSoundListDlg>, 0),
        of_definitions(sound_definitions, make<CSoundDlg>, listed, nullptr, first_word),
        {"stli"_tag, make<CTextDlg>, listed},
        {"temp"_tag, make<CTextDlg>, listed},
        {"text"_tag, make<CTextDlg>, listed},
        of_definitions(unit_definitions, make<CUnitDlg>, 0),
        of_definitions(wind_definitions, make<CWindDlg>, listed),
        {".256"_tag, nullptr, hidden | listed, &collection_order},
        {"ditl"_tag, nullptr, hidden},
        {"bina"_tag, nullptr, hidden},
        {"geom"_tag, nullptr, hidden},
        {"mode"_tag, nullptr, hidden | listed},
        {"pref"_tag, nullptr, hidden},
        {"prel"_tag, nullptr, hidden},
        {"reco"_tag, nullptr, hidden},
        {"reva"_tag, nullptr, hidden},
        {"save"_tag, nullptr, hidden},
    };
}

// A group without an entry has nothing.
const tag_group_editor &get_editor(tag group)
{
    static constexpr tag_group_editor nothing = {};
    const tag_group_editor *entry = find_tag_group_editor(group);
    return entry ? *entry : nothing;
}

} // namespace

std::span<const tag_group_editor> get_tag_group_editors()
{
    static const std::vector<tag_group_editor> editors = list_editors(); // some defaults are made at start-up
    return editors;
}

const tag_group_editor *find_tag_group_editor(tag group)
{
    const std::span<const tag_group_editor> editors = get_tag_group_editors();
    const auto found = std::ranges::find(editors, group, &tag_group_editor::group);
    return found == editors.end() ? nullptr : &*found;
}

bool tag_group_has_editor(tag group) { return get_editor(group).factory; }

bool tag_group_is_hidden(tag group) { return get_editor(group).flags & group_is_hidden; }

std::unique_ptr<CTagDialog> create_tag_editor(tag group, tag subgroup, QWidget *parent)
{
    return tag_group_has_editor(group) ? get_editor(group).factory(group, subgroup, parent) : nullptr;
}

std::vector<uint8_t> get_tag_group_default(tag group)
{
    const auto *definition = static_cast<const uint8_t *>(get_editor(group).default_definition);
    if (!definition)
        return {};
    std::vector<uint8_t> data(definition, definition + get_tag_group_definition_size(group));
    swap_to_file_order(group, data.data());
    return data;
}

int32_t get_tag_group_definition_size(tag group)
{
    const tag_group_editor &entry = get_editor(group);
    return entry.default_definition ? entry.byte_order->size : 0;
}

user_data_procedure get_tag_group_user_data_proc(tag group) { return get_editor(group).user_data; }

uint32_t compute_user_data(tag group, std::span<const uint8_t> data)
{
    const user_data_procedure user_data = get_tag_group_user_data_proc(group);
    const int32_t size = get_tag_group_definition_size(group);
    if (!user_data || std::ssize(data) < size)
        return 0;
    std::vector<uint8_t> definition(data.begin(), data.begin() + size);
    swap_to_memory_order(group, definition.data());
    return user_data(definition.data());
}

void swap_to_memory_order(tag group, void *definition)
{
    const tag_group_editor &entry = get_editor(group);
    if (entry.byte_order)
        byte_swap_data(*entry.byte_order, definition);
    if (entry.swap_inner_records)
        entry.swap_inner_records(definition);
}

void swap_to_file_order(tag group, void *definition)
{
    const tag_group_editor &entry = get_editor(group);
    if (entry.swap_inner_records)
        entry.swap_inner_records(definition);
    if (entry.byte_order)
        byte_swap_data(*entry.byte_order, definition);
}

} // namespace vask::editor
