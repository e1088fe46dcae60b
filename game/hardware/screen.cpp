#include "hardware/screen.h"

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"
#include "cseries/errors.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/memory_budget.h"
#include "definitions/preferences.h"
#include "hardware/direct3d/direct3d.h"
#include "hardware/frame_rate_display.h"
#include "hardware/glide/glide.h"
#include "hardware/screen_windows.h"
#include "render/scene.h"
#include "simulation/match/game_data.h"

#include <vector>

namespace vask {

screen_state screen;
color_table world_color_table, visible_color_table, interface_color_table;

namespace {

constexpr int16_t screen_bits_per_pixel = 16;

constexpr struct {
    int16_t width, height;
} screen_sizes[number_of_screen_sizes] = {{640, 480}, {800, 600}, {1024, 768}};

constexpr int16_t screen_settings_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, 2, _end_bs_array};

void default_screen_settings(screen_settings &settings)
{
    int16_t device, mode;
    get_default_screen_mode(device, mode);
    if (!screen_mode_is_switchable(*get_screen_device(device), mode))
        mode = get_first_switchable_mode(*get_screen_device(device));
    settings = {screen_high_resolution | screen_view_detail, static_cast<uint16_t>(device), static_cast<uint16_t>(mode),
        normal_gamma, 0};
}

bool validate_screen_settings(const screen_settings &settings)
{
    const screen_device *device = get_screen_device(static_cast<int16_t>(settings.device));
    return device && screen_mode_is_switchable(*device, static_cast<int16_t>(settings.mode)) &&
        settings.gamma >= lowest_gamma && settings.gamma <= highest_gamma;
}

preferences_of<screen_settings> preferences{{.name = "screen preferences",
    .version = 2,
    .codes = screen_settings_codes,
    .set_defaults = default_screen_settings,
    .is_valid = validate_screen_settings}};

std::vector<screen_device> devices;
screen_settings current_settings;

bool has_switched; // the first switch always makes the surfaces

// The software device draws into our own memory, so it has every size that the game knows. A new player
// gets the first, which is the largest.
void add_software_device()
{
    screen_device device{};
    device.kind = software_device;
    copy_text(device.name, "Software");
    for (int16_t size = number_of_screen_sizes - 1; size >= 0; --size)
        device.modes[device.mode_count++] = get_screen_mode_of_size(size);
    add_screen_device(device);
}

void scan_for(const char *kind, void (*add_devices)())
{
    const int16_t before = get_screen_device_count();
    log_message(nullptr, -1, "Scanning for %s devices...", kind);
    add_devices();
    log_message(nullptr, -1, "\tFound %d to use", get_screen_device_count() - before);
}

// Only a running game has a device and mode record.
void describe_running_mode()
{
    screen.device_record = nullptr;
    screen.mode_record = nullptr;
    if (!game_data || game_data->state != game_state_playing || screen.device == NONE || screen.mode == NONE)
        return;
    screen.device_record = get_screen_device(screen.device);
    screen.mode_record = &screen.device_record->modes[screen.mode];
    const screen_mode &mode = *screen.mode_record;
    if (mode.refresh_rate)
        log_message(nullptr, -1, "Running %s at %d x %d, %d Hz, %d bit", screen.device_record->name, mode.width, mode.height,
            mode.refresh_rate, mode.bits_per_pixel);
    else
        log_message(nullptr, -1, "Running %s at %d x %d, %d bit", screen.device_record->name, mode.width, mode.height,
            mode.bits_per_pixel);
}

} // namespace

void initialize_screen()
{
    constexpr int32_t before_all_others = 100;
    initialize_screen_windows();
    add_post_draw_hook(before_all_others, draw_frame_rate);
    load_screen_settings(current_settings);
    screen.device = screen.mode = NONE;
    screen.gamma = current_settings.gamma;
    screen.flags = current_settings.flags & (screen_high_resolution | screen_view_detail);
    screen.is_initialized = true;
    switch_screen_mode(screen.device, screen.mode);
}

void apply_screen_settings()
{
    screen.device = static_cast<int16_t>(current_settings.device);
    screen.mode = static_cast<int16_t>(current_settings.mode);
    screen.gamma = current_settings.gamma;
    screen.flags = current_settings.flags & (screen_high_resolution | screen_view_detail);
    if (const screen_device *device = get_screen_device(screen.device); device && is_hardware_device(device->kind))
        screen.flags |= screen_high_resolution;
}

void set_current_screen_mode(int16_t device, int16_t mode)
{
    const screen_device *record = get_screen_device(device);
    const bool is_menu_mode = !record || !screen_mode_is_switchable(*record, mode);
    screen.device = is_menu_mode ? NONE : device;
    screen.mode = is_menu_mode ? NONE : mode;
    const screen_mode size = is_menu_mode ? get_screen_mode_of_size(0) : record->modes[mode];
    screen.device_type = is_menu_mode ? static_cast<uint16_t>(software_device) : record->kind;
    screen.width = size.width;
    screen.height = size.height;
    screen.bits_per_pixel = size.bits_per_pixel;
    screen.size_index = get_screen_size_index(static_cast<uint16_t>(size.width), static_cast<uint16_t>(size.height));
}

void switch_screen_mode(int16_t previous_device, int16_t previous_mode)
{
    const screen_state previous = screen;
    set_current_screen_mode(screen.device, screen.mode);
    const bool has_changed = screen.device != previous_device || screen.mode != previous_mode ||
        screen.device_type != previous.device_type || screen.size_index != previous.size_index ||
        screen.bits_per_pixel != previous.bits_per_pixel;
    if (!has_switched || has_changed) {
        has_switched = true;
        release_screen_surfaces();
        create_screen_surfaces(screen.device, screen.mode);
    }
    reset_world_color_table(world_color_table);
    visible_color_table = world_color_table;
    restart_frame_rate_measurement();
    describe_running_mode();
}

bool screen_size_is_supported(int16_t width, int16_t height)
{
    return get_screen_size_index(static_cast<uint16_t>(width), static_cast<uint16_t>(height)) != NONE;
}

int16_t get_screen_size_index(uint16_t width, uint16_t height)
{
    for (int16_t i = 0; i < number_of_screen_sizes; ++i)
        if (screen_sizes[i].width == width && screen_sizes[i].height == height)
            return i;
    return NONE;
}

void get_screen_size(int16_t index, int16_t &width, int16_t &height)
{
    const bool exists = index >= 0 && index < number_of_screen_sizes;
    width = exists ? screen_sizes[index].width : int16_t{0};
    height = exists ? screen_sizes[index].height : int16_t{0};
}

screen_mode get_screen_mode_of_size(int16_t index)
{
    screen_mode mode = {.bits_per_pixel = screen_bits_per_pixel};
    get_screen_size(index, mode.width, mode.height);
    return mode;
}

void load_screen_settings(screen_settings &settings)
{
    settings = *load_preferences(preferences);
    dispose_preferences(preferences);
}

bool save_screen_settings(const screen_settings &settings)
{
    current_settings = settings;
    *load_preferences(preferences) = settings;
    const bool is_saved = save_preferences(preferences);
    dispose_preferences(preferences);
    return is_saved;
}

void scan_screen_devices()
{
    devices.clear();
    scan_for("software", add_software_device);
    if (get_memory_tier() < large_memory_tier)
        return;
    scan_for("3Dfx", scan_3dfx_devices);
    scan_for("Direct3D", scan_direct3d_devices);
}

int16_t add_screen_device(const screen_device &device)
{
    if (devices.size() < maximum_screen_devices) {
        devices.reserve(maximum_screen_devices); // their addresses stay
        devices.push_back(device);
    }
    return get_screen_device_count();
}

int16_t get_screen_device_count() { return static_cast<int16_t>(devices.size()); }

const screen_device *get_screen_device(int16_t index)
{
    return index >= 0 && index < get_screen_device_count() ? &devices[static_cast<size_t>(index)] : nullptr;
}

bool screen_mode_is_switchable(const screen_device &device, int16_t mode) { return mode >= 0 && mode < device.mode_count; }

int16_t get_first_switchable_mode(const screen_device &device)
{
    return screen_mode_is_switchable(device, 0) ? int16_t{0} : NONE;
}

void get_default_screen_mode(int16_t &device, int16_t &mode)
{
    mode = 0;
    for (device = 0; device < get_screen_device_count(); ++device)
        if (devices[static_cast<size_t>(device)].kind == software_device)
            return;
    device = 0;
    if (devices.empty()) {
        log_message(nullptr, -1, "No valid screen devices were found!");
        exit_program(1);
    }
}

bool screen_device_has_modes(int16_t device)
{
    const screen_device *record = get_screen_device(device);
    if (record && get_first_switchable_mode(*record) != NONE)
        return true;
    log_message(nullptr, -1, "Couldn't find any switchable modes for %s", record ? record->name : "");
    return false;
}

void reset_world_color_table(color_table &colors)
{
    constexpr int32_t grey_count = 32;
    colors.color_count = grey_count;
    colors.unused_4 = static_cast<int32_t>(machine_tick_count()); // tables built from it are seen to be new
    for (int32_t i = 0; i < grey_count; ++i) {
        const uint16_t grey = static_cast<uint16_t>(i * 65535 / (grey_count - 1));
        set_rgb_color(colors.colors[i], grey, grey, grey);
    }
}

} // namespace vask
