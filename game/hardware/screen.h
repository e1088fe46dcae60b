// Display devices, screen modes and the player's screen settings.
//
// The software device draws into an image in main memory; hardware back ends add theirs. Menus always
// run in the fixed mode, the software device at 640 x 480.
#pragma once

#include "images/colors.h"
#include "render/view.h"

#include <cstdint>

namespace vask {

constexpr bool is_hardware_device(uint16_t kind) { return kind >= rendition_device && kind <= glide_device; }

struct screen_mode {
    uint32_t flags;
    int16_t width, height;
    int16_t bits_per_pixel;
    int16_t refresh_rate; // Hz, 0: unknown
};

constexpr int maximum_screen_devices = 16;
constexpr int maximum_screen_modes = 64;

struct screen_device {
    uint16_t kind; // graphics_device_type
    char name[66];
    uint32_t device_word; // the back end's own
    int16_t mode_count;
    screen_mode modes[maximum_screen_modes];
};

enum screen_setting_flags : uint32_t {
    screen_high_resolution = 0x1, // else the view is drawn at half size and doubled; software only
    screen_view_detail = 0x2,
    screen_fog = 0x4,
};

constexpr uint16_t lowest_gamma = 128, normal_gamma = 256, highest_gamma = 341;

struct screen_settings { // stored
    uint32_t flags;
    uint16_t device, mode;
    uint16_t gamma;
    uint16_t reserved;
};
static_assert(sizeof(screen_settings) == 12);

// The current screen. Only this module changes it, but for the two flags that the shell's keys turn.
struct screen_state {
    bool is_initialized;
    uint32_t flags;       // screen_high_resolution and screen_view_detail
    int16_t device, mode; // NONE, NONE: the fixed menu mode
    uint16_t gamma;
    int16_t size_index;
    uint16_t device_type; // graphics_device_type
    int16_t width, height, bits_per_pixel;
    const screen_device *device_record; // only during a game
    const screen_mode *mode_record;
};
extern screen_state screen;

inline bool screen_is_high_resolution() { return screen.flags & screen_high_resolution; }
inline bool screen_is_hardware() { return is_hardware_device(screen.device_type); }

extern color_table world_color_table, visible_color_table, interface_color_table;

void initialize_screen();

// The settings go into the current screen; switching then makes it so. The shell says what was before.
void apply_screen_settings();
void set_current_screen_mode(int16_t device, int16_t mode);
void switch_screen_mode(int16_t previous_device, int16_t previous_mode);

constexpr int number_of_screen_sizes = 3; // 640 x 480, 800 x 600, 1024 x 768
bool screen_size_is_supported(int16_t width, int16_t height);
int16_t get_screen_size_index(uint16_t width, uint16_t height); // NONE when there is none
void get_screen_size(int16_t index, int16_t &width, int16_t &height);
screen_mode get_screen_mode_of_size(int16_t index);

void load_screen_settings(screen_settings &settings);
bool save_screen_settings(const screen_settings &settings);

// Devices.
void scan_screen_devices();
int16_t add_screen_device(const screen_device &device); // the new count; the same when there is no room
int16_t get_screen_device_count();
const screen_device *get_screen_device(int16_t index); // null outside the table
bool screen_mode_is_switchable(const screen_device &device, int16_t mode);
int16_t get_first_switchable_mode(const screen_device &device);
void get_default_screen_mode(int16_t &device, int16_t &mode);
bool screen_device_has_modes(int16_t device);

void reset_world_color_table(color_table &colors); // grey

} // namespace vask
