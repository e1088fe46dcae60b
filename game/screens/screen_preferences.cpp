// The screen's pane of the preferences dialog.

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/value_controls.h"
#include "cseries/bit_vectors.h"
#include "hardware/hardware_renderer.h"
#include "hardware/screen.h"
#include "screens/preferences_dialog.h"

#include <cstdio>

namespace vask {

namespace {

enum screen_item : uint16_t {
    high_resolution_item = 7,
    view_detail_item,
    device_item = 10,
    gamma_label_item,
    gamma_item,
    mode_item = 19,
    fog_item = 21,
};

void prepare_list(dialog *pane, uint16_t item)
{
    list_control_set_flags(pane, item, list_keeps_selection, true);
    string_list_set_sorted(pane, item, false);
}

void add_screen_devices_to_list(dialog *pane, uint16_t item)
{
    for (int16_t device = 0; device < get_screen_device_count(); ++device)
        if (screen_device_has_modes(device))
            string_list_add_string(pane, item, get_screen_device(device)->name, device, true);
}

void add_screen_modes_to_list(dialog *pane, uint16_t item, const screen_device &device)
{
    for (int16_t mode = 0; mode < device.mode_count; ++mode) {
        const screen_mode &it = device.modes[mode];
        char text[64];
        if (it.refresh_rate)
            snprintf(text, sizeof(text), "%d x %d, %d Hz", it.width, it.height, it.refresh_rate);
        else
            snprintf(text, sizeof(text), "%d x %d", it.width, it.height);
        if (screen_mode_is_switchable(device, mode))
            string_list_add_string(pane, item, text, mode, true);
    }
}

void show_modes(dialog *pane, const screen_settings &settings)
{
    const screen_device *device = get_screen_device(static_cast<int16_t>(string_list_get_selected_value(pane, device_item)));
    list_control_remove_all(pane, mode_item);
    if (!device)
        return;
    add_screen_modes_to_list(pane, mode_item, *device);
    if (!string_list_select_value(pane, mode_item, settings.mode))
        string_list_select_value(pane, mode_item, get_first_switchable_mode(*device));
}

// What the chosen device can't do is not offered. The choice stays, for a device that can.
void offer_device_options(dialog *pane)
{
    const screen_device *device = get_screen_device(static_cast<int16_t>(string_list_get_selected_value(pane, device_item)));
    if (!device)
        return;
    const bool is_software = device->kind == software_device;
    set_dialog_item_enabled(pane, high_resolution_item, is_software);
    set_dialog_item_enabled(pane, view_detail_item, is_software);
    const bool has_fog = hardware_device_supports_fog(*device), has_gamma = hardware_device_supports_gamma(*device);
    set_dialog_item_enabled(pane, fog_item, has_fog);
    set_dialog_item_enabled(pane, gamma_item, has_gamma);
    set_dialog_item_enabled(pane, gamma_label_item, has_gamma);
}

struct {
    uint16_t item;
    uint32_t flag;
} constexpr checkboxes[] = {
    {high_resolution_item, screen_high_resolution},
    {view_detail_item, screen_view_detail},
    {fog_item, screen_fog},
};

void initialize_pane(dialog *pane, const screen_settings &settings)
{
    prepare_list(pane, device_item);
    list_control_set_flags(pane, device_item, list_has_dark_background, false);
    prepare_list(pane, mode_item);
    add_screen_devices_to_list(pane, device_item);
    string_list_select_value(pane, device_item, settings.device);
    show_modes(pane, settings);
    for (const auto &box : checkboxes)
        checkbox_set_state(pane, box.item, settings.flags & box.flag);
    slider_set_range(pane, gamma_item, 2 * lowest_gamma, 2 * highest_gamma); // it has twice the steps
    slider_set_value(pane, gamma_item, 2 * settings.gamma);
    offer_device_options(pane);
}

bool store_pane(dialog *pane, screen_settings &settings)
{
    const int32_t device = string_list_get_selected_value(pane, device_item),
                  mode = string_list_get_selected_value(pane, mode_item);
    if (device != NONE && mode != NONE) {
        settings.device = static_cast<uint16_t>(device);
        settings.mode = static_cast<uint16_t>(mode);
    }
    for (const auto &box : checkboxes)
        set_flags(settings.flags, box.flag, checkbox_get_state(pane, box.item));
    settings.gamma = static_cast<uint16_t>(slider_get_value(pane, gamma_item) / 2);
    return save_screen_settings(settings);
}

} // namespace

bool screen_preferences_pane(dialog *pane, int16_t message, int16_t item)
{
    screen_settings settings;
    load_screen_settings(settings);
    if (message == pane_initialize) {
        initialize_pane(pane, settings);
    } else if (message == pane_item_hit) {
        if (item == device_item)
            show_modes(pane, settings);
        offer_device_options(pane);
    } else if (message == pane_accept) {
        return store_pane(pane, settings);
    }
    return true;
}

} // namespace vask
