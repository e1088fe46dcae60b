#include "shell/vask.h"

#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/lock_file.h"
#include "cseries/system_services.h"
#include "cseries/vector_math.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "definitions/loading_progress.h"
#include "definitions/memory_budget.h"
#include "definitions/preload_lists.h"
#include "definitions/string_definitions.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "hardware/screen_windows.h"
#include "images/collections.h"
#include "images/fades.h"
#include "images/fonts.h"
#include "images/interface_definition.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "input/window_services.h"
#include "interface/announcements.h"
#include "interface/control_panel.h"
#include "interface/drag_display.h"
#include "interface/key_help.h"
#include "interface/overhead_map.h"
#include "interface/scoreboard.h"
#include "interface/screen_overlays.h"
#include "interface/selection.h"
#include "interface/status_bar.h"
#include "interface/tutorial_watcher.h"
#include "interface/unit_trading_dialog.h"
#include "platform/message_box.h"
#include "render/auto_camera.h"
#include "render/camera_flights.h"
#include "render/effects/effect_rendering.h"
#include "render/effects/particles.h"
#include "render/observer.h"
#include "render/renderer.h"
#include "screens/main_menu.h"
#include "shell/shell.h"
#include "shell/world_update.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/model_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/match/commands.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/game_result.h"
#include "simulation/match/recording.h"
#include "simulation/match/statistics.h"
#include "simulation/presentation.h"
#include "simulation/units/formations.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/connectors.h"
#include "simulation/world/markers.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"
#include "simulation/world/wind.h"
#include "sound/cd_audio.h"
#include "sound/sound_manager.h"
#include "tag_files/data_files.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

namespace vask {

namespace {

// Each table lists the modules in the order in which they need each other. What is more than a call
// without arguments is a small function above the table.

const char *get_map_name(tag map)
{
    mesh_header header;
    return read_mesh_header(map, &header) ? get_string_from_list(load_string_list(header.description_tag), 0) : nullptr;
}

// Start-up.

void require_lock()
{
    if (create_lock_file())
        return;
    platform::show_message_box(
        "Error", "Vask II, Tesk, or Brelloch is already running. Please exit the other application and try again.");
    exit_program(1);
}

void dispose_vask_at_exit() { save_game_preferences(); } // the screen's settings are saved whenever they change

void act_on_errors() { handle_error(); }

constexpr void (*start_up[])() = {
    require_lock, // before the log is emptied: another game that runs writes to it
    initialize_system_layer,
    initialize_definitions,
    [] { initialize_error_manager("Vask II"); },
    initialize_preload_definitions,
    initialize_shapes,
    initialize_collection_references,
    initialize_string_definitions,
    initialize_bitmap_text,
    allocate_game_data,
    initialize_tag_files,
    [] { open_tag_files(); },
    initialize_keyboard_configurations,
    initialize_world_math,
    initialize_vector_math,
    initialize_renderer,
    initialize_interface,
    initialize_drag_display,
    initialize_screen_overlays,
    initialize_fades,
    initialize_overhead_map,
    initialize_media,
    initialize_models,
    initialize_markers,
    initialize_objects,
    initialize_scenery,
    initialize_projectiles,
    initialize_monsters,
    initialize_damage,
    initialize_players,
    initialize_statistics,
    initialize_scoreboard,
    initialize_flags,
    initialize_mesh_effects,
    initialize_map_actions,
    initialize_particle_systems,
    initialize_particles,
    initialize_wind,
    initialize_command_queues,
    initialize_recording,
    initialize_mesh,
    initialize_lightning,
    initialize_connectors,
    initialize_fire,
    initialize_local_projectiles,
    initialize_model_animations,
    install_key_help_overlay,
    initialize_cd_audio,
    initialize_screen,
    initialize_game_preferences,
    [] { register_atexit_function(__FILE__, __LINE__, dispose_vask_at_exit); },
    initialize_selection,
    initialize_action_queue,
    initialize_observer,
    initialize_formations,
    initialize_sound,
    initialize_announcements,
    initialize_model_effects,
    kill_screen_saver,
    show_cursor,
    act_on_errors,
    dispose_vask_map,
};

// The start of a map. A row may take the setup, and may answer false: then the map can't start.

struct map_start_step {
    void (*run)() = nullptr;
    bool (*run_or_fail)() = nullptr;
    bool (*run_with_setup)(game_setup *) = nullptr; // null: there will be no world

    template <class procedure> constexpr map_start_step(procedure step)
    {
        if constexpr (std::is_convertible_v<procedure, void (*)()>)
            run = step;
        else if constexpr (std::is_convertible_v<procedure, bool (*)()>)
            run_or_fail = step;
        else
            run_with_setup = step;
    }

    bool operator()(game_setup *setup) const
    {
        if (run)
            run();
        return (!run_or_fail || run_or_fail()) && (!run_with_setup || run_with_setup(setup));
    }
};

bool divide_memory(game_setup *setup)
{
    partition_memory_pools(!setup, screen_is_hardware(), sound_is_available());
    return true;
}

bool load_preload_list(game_setup *setup)
{
    if (setup) {
        load_preload_data(setup->map);
        load_preloaded_tags(get_preload_data());
    }
    return true;
}

// A map that starts again gets the veterans that it was first started with, and not the survivors of the last try.
bool restore_veterans(game_setup *setup)
{
    if (setup && setup->game_type == game_type_single_player && setup->options & option_restart)
        restore_monster_initializers();
    return true;
}

bool start_game(game_setup *setup)
{
    if (!setup) {
        game_data->flags = game_has_no_world;
        return true;
    }
    if (!open_tag_files_for_game(*setup))
        return false;
    if (!(setup->options & option_series_goes_on)) {
        clear_monster_initializers();
        clear_post_game_standings();
    }
    set_game_random_seed(setup->random_seed);
    set_game_from_parameters(*setup);
    return true;
}

bool main_menu_is_there(game_setup *setup) { return setup || main_menu_can_be_made(); }

bool no_error_is_pending() { return !handle_error(); }

// With and without a world.
constexpr map_start_step first_steps[] = {
    divide_memory,
    step_loading_progress,
    load_preload_list,
    initialize_string_definitions_for_new_map,
    restore_veterans,
    start_game,
    initialize_shapes_for_new_map,
    initialize_collection_references_for_new_map,
    initialize_bitmap_text_for_new_map,
    initialize_sound_for_new_map,
    initialize_action_queue_for_new_map,
    [] { return initialize_interface_for_new_map("stin"_tag); },
    main_menu_is_there,
    reset_command_queues,
    flush_action_queue,
    no_error_is_pending,
};

bool open_progress_dialog(game_setup *setup)
{
    if (setup->game_type != game_type_demo && !was_map_named_on_command_line())
        begin_loading_progress(get_map_name(setup->map), map_cache_must_be_written(setup->map));
    return true;
}

bool copy_from_disc(game_setup *setup)
{
    open_map_cache(setup->map);
    return true;
}

bool set_up_players(game_setup *setup)
{
    set_up_players_and_teams(setup->player_count, setup->players, setup->local_player);
    return true;
}

constexpr map_start_step world_steps[] = {
    initialize_renderer_for_new_map,
    start_renderer_for_map,
    open_progress_dialog,
    copy_from_disc,
    step_loading_progress,
    [] { set_sound_suspended(true); },
    start_announcements_for_map,
    initialize_local_projectiles_for_new_map,
    initialize_models_for_new_map,
    initialize_model_animations_for_new_map,
    step_loading_progress,
    initialize_map_actions_for_new_map,
    initialize_objects_for_new_map,
    initialize_scenery_for_new_map,
    initialize_projectiles_for_new_map,
    initialize_monsters_for_new_map,
    initialize_damage_for_new_map,
    initialize_mesh_effects_for_new_map,
    step_loading_progress,
    initialize_model_effects_for_new_map,
    initialize_media_for_new_map,
    initialize_connectors_for_new_map,
    initialize_lightning_for_new_map,
    step_loading_progress,
    [](game_setup *setup) { return initialize_mesh_for_new_map(setup->map); },
    [] { initialize_media_surface_effects(get_mesh_header()->media); },
    prepare_sound_driver_for_new_map,
    initialize_hardware_renderer_for_new_map,
    reset_map_markers,
    set_up_players,
    initialize_statistics_for_new_map,
    initialize_flags_for_new_map,
    initialize_fire_for_new_map,
    step_loading_progress,
    [] { set_error_manager_map_loaded(true); },
    initialize_screen_overlays_for_new_map,
    initialize_observer_for_new_map,
    initialize_selection_for_new_map,
    initialize_overhead_map_for_new_map,
    [] { initialize_wind_for_new_map(get_mesh_header()->wind_tag); },
    [] { initialize_particle_systems_for_new_map(get_mesh_header()->particle_system_tag); },
    backup_monster_initializers,
    place_map_markers,
    no_error_is_pending,
    update_all_monster_visibility,
    initialize_camera_for_new_map,
    initialize_scripted_camera_for_new_map,
    initialize_sniffing_for_new_map,
    place_map_connectors,
    step_loading_progress,
    preload_submesh_textures,
    step_loading_progress,
    preload_monster_sequences,
    step_loading_progress,
    update_statistics,
    update_map_actions,
    [] { initialize_formations_for_new_map("info"_tag); },
    [] { return create_status_bar(game_data->type != game_type_demo); },
    [] { create_control_panel(!game_is_replay() && get_local_team_index() != NONE); },
    map_leaves_room_for_dialogs,
    open_unit_trading_dialog,
};

bool run_steps(std::span<const map_start_step> steps, game_setup *setup)
{
    for (const map_start_step &step : steps)
        if (!step(setup))
            return false;
    return true;
}

// The end of a map. Also called when there was none.

constexpr void (*map_end[])() = {
    [] { set_error_manager_map_loaded(false); },
    dispose_preload_data,
    dispose_sound_for_map,
    close_unit_trading_dialog,
    dispose_observer_for_map,
    dispose_selection_for_map,
    dispose_formations,
    dispose_camera_for_map,
    dispose_media,
    dispose_models,
    dispose_model_effects,
    dispose_fire,
    dispose_mesh,
    dispose_command_queues,
    dispose_particle_systems,
    dispose_wind,
    dispose_lightning,
    dispose_connectors,
    dispose_mesh_effects,
    dispose_map_actions,
    invalidate_statistics,
    dispose_sniffing_for_map,
    dispose_flags_map,
    dispose_players_for_map,
    dispose_monsters_map,
    dispose_damage,
    dispose_projectiles,
    dispose_local_projectiles,
    dispose_model_animations,
    dispose_scenery,
    dispose_objects,
    dispose_recording_for_map,
    dispose_overhead_map_for_map,
    stop_announcements_for_map,
    dispose_string_definitions,
    dispose_fonts,
    dispose_collection_references,
    dispose_shapes,
    dispose_interface,
    dispose_screen_overlays_for_map,
    stop_hardware_renderer,
    dispose_renderer_for_map,
    dispose_status_bar,
    dispose_control_panel,
    clear_memory_pools,
    act_on_errors,
    expect_first_tick,
};

// The disk may be full: what is only to be remembered stops nothing.
void remember_start(const game_setup *setup)
{
    end_loading_progress();
    if (setup && game_has_option(option_campaign))
        mark_level_reached(setup->map);
    const bool has_disc = is_root_available(platform::file_root::disc);
    if (setup && has_disc && key_is_down(key_space)) // its next start copies these tags from the disc
        save_preload_data(setup->map);
    clear_pending_error();
}

void run_all(std::span<void (*const)()> procedures)
{
    for (void (*procedure)() : procedures)
        procedure();
}

} // namespace

void initialize_vask() { run_all(start_up); }

bool initialize_vask_for_new_map(game_setup *setup)
{
    bool is_started = run_steps(first_steps, setup) && (!setup || run_steps(world_steps, setup));
    is_started = !handle_error() && is_started;
    if (is_started) {
        remember_start(setup);
    } else {
        cancel_loading_progress();
        if (setup)
            log_tag_file(find_tag("mesh"_tag, setup->map));
    }
    return is_started;
}

void dispose_vask_map() { run_all(map_end); }

bool restart_vask_without_world()
{
    dispose_vask_map();
    return initialize_vask_for_new_map(nullptr);
}

bool find_plugins_of_game(const game_setup &setup, std::vector<int16_t> &plugins)
{
    std::string missing;
    if (decode_plugin_list(plugins, setup.plugins, sizeof(setup.plugins), &missing))
        return true;
    std::ranges::replace(missing, '\r', '\n');
    return report_error(error_data_missing, __FILE__, __LINE__, "%s%s",
        missing.empty() ? "the game's list of plug-ins is damaged" : "the game needs these plug-ins:\n", missing.c_str());
}

bool open_tag_files_for_game(const game_setup &setup)
{
    std::vector<int16_t> plugins;
    return find_plugins_of_game(setup, plugins) && open_tag_files(false, plugins);
}

} // namespace vask
