#include "input/action_queue.h"

#include "cseries/codes.h"
#include "cseries/exit_procedures.h"
#include "cseries/system_services.h"
#include "input/application.h"
#include "input/input_devices.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "input/window_services.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "simulation/match/game_data.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t samples_per_second = 30;
constexpr int16_t queue_size = 32;
constexpr int16_t maximum_pending_samples = 30;

constexpr int16_t samples_before_repeat = 10;
constexpr int16_t samples_between_repeats = 3;

// A flag's counter stands at its top while the flag is set and falls after the release.
constexpr int16_t held = 15;
constexpr int16_t latest_double_press = 6;

enum derivation : int16_t { new_press, double_press };
constexpr struct {
    derivation kind;
    int16_t source, derived;
} derived_flags[] = {
    {double_press, action_left_button, action_left_double_click},
    {double_press, action_right_button, action_right_double_click},
    {new_press, action_left_button, action_left_button_pressed},
    {new_press, action_right_button, action_right_button_pressed},
    {new_press, action_group_mode, action_group_mode_pressed},
    {new_press, action_attack_mode, action_attack_mode_pressed},
    {new_press, action_number_key, action_number_key_pressed},
};

// What the camera keys do while the alternate key is held.
constexpr struct {
    int16_t key, meaning;
} alternate_camera_keys[] = {
    {action_move_forward, action_zoom_in},
    {action_move_backward, action_zoom_out},
    {action_turn_left, action_orbit_left},
    {action_turn_right, action_orbit_right},
};

struct {
    input_sample samples[queue_size];
    int16_t read_index, write_index;
    int16_t press_counters[number_of_action_flags];
    bool edges_scroll; // the pointer has been inside since the last screen opened, or since it came back
} queue;

struct {
    int32_t timer_task = -1;
    bool is_enabled;
    platform::typed_key last_typed;
    int16_t repeat_counter;
} sampler;

int16_t count_pending_samples()
{
    return static_cast<int16_t>((queue.write_index - queue.read_index + queue_size) % queue_size);
}

void forget_last_typed_key()
{
    sampler.last_typed = {};
    sampler.repeat_counter = 0;
}

platform::typed_key get_typed_key()
{
    if (platform::take_typed_key(sampler.last_typed)) {
        sampler.repeat_counter = 0;
        return sampler.last_typed;
    }
    const uint8_t key = sampler.last_typed.key;
    if (!platform::key_is_down(key) || !key_repeats(find_key_code(key))) {
        forget_last_typed_key();
        return {};
    }
    const int16_t since_delay = sampler.repeat_counter++ - samples_before_repeat;
    return since_delay > 0 && since_delay % samples_between_repeats == 0 ? sampler.last_typed : platform::typed_key{};
}

input_sample build_input_sample()
{
    input_sample sample{};
    poll_input_devices();
    get_mouse_location(sample.mouse_x, sample.mouse_y);
    for (const key_binding &binding : get_current_input_definition().bindings) {
        if (!binding_is_down(binding))
            continue;
        if (binding.options & binding_has_value)
            set_action_flag_field(sample, binding.action, binding.options & binding_value_mask);
        set_action_flag(sample, binding.action);
    }
    const platform::typed_key typed = get_typed_key();
    sample.typed_key = find_key_code(typed.key);
    sample.typed_character = get_typed_character(typed.character);
    return sample;
}

void release_keyboard()
{
    remove_timer_task(sampler.timer_task);
    sampler.timer_task = -1;
}

void initialize_keyboard()
{
    sampler.timer_task = install_timer_task(samples_per_second, sample_input_task);
    register_atexit_function(__FILE__, __LINE__, release_keyboard);
}

bool flag_is_valid(int16_t flag) { return flag >= 0 && flag < number_of_action_flags; }
uint32_t get_flag_bit(int16_t flag) { return 1u << (flag & 31); }

} // namespace

void set_action_flag(input_sample &sample, int16_t flag)
{
    if (flag_is_valid(flag))
        sample.flags[flag >> 5] |= get_flag_bit(flag);
}

void clear_action_flag(input_sample &sample, int16_t flag)
{
    if (flag_is_valid(flag))
        sample.flags[flag >> 5] &= ~get_flag_bit(flag);
}

bool test_action_flag(const input_sample &sample, int16_t flag)
{
    return flag_is_valid(flag) && sample.flags[flag >> 5] & get_flag_bit(flag);
}

void set_action_flag_field(input_sample &sample, int16_t flag, int32_t value)
{
    if (!flag_is_valid(flag) || test_action_flag(sample, flag))
        return;
    set_action_flag(sample, flag);
    sample.flags[flag >> 5] |= static_cast<uint32_t>(static_cast<uint64_t>(value) << ((flag & 31) + 1));
}

int32_t get_action_flag_field(const input_sample &sample, int16_t flag, int16_t width)
{
    if (!test_action_flag(sample, flag))
        return NONE;
    const uint64_t word = sample.flags[flag >> 5];
    return static_cast<int32_t>(word >> ((flag & 31) + 1) & ((1u << width) - 1));
}

void initialize_action_queue()
{
    flush_action_queue();
    initialize_keyboard();
}

bool initialize_action_queue_for_new_map() { return true; }

void set_input_sampling_enabled(bool is_enabled)
{
    sampler.is_enabled = is_enabled;
    forget_last_typed_key();
    platform::skip_input();
    forget_timer_task_calls();
}

bool sample_input_task()
{
    if (sampler.is_enabled)
        enqueue_input_sample(build_input_sample());
    return true;
}

void enqueue_input_sample(const input_sample &sample)
{
    if (count_pending_samples() < maximum_pending_samples) {
        queue.samples[queue.write_index] = sample;
        queue.samples[queue.write_index].time = game_data->real_time_ticks;
        queue.write_index = (queue.write_index + 1) % queue_size;
    }
    count_real_time_tick();
}

void apply_derived_action_flags(input_sample &sample)
{
    const input_sample pressed = sample;
    for (const auto &[kind, source, derived] : derived_flags) {
        const int16_t counter = queue.press_counters[source];
        if (!test_action_flag(pressed, source))
            continue;
        if (counter != held && (kind == new_press || counter >= latest_double_press))
            set_action_flag(sample, derived);
        else if (kind == new_press)
            clear_action_flag(sample, derived);
    }
    for (const player_action &action : get_player_actions())
        if (action.counts_once && queue.press_counters[action.binding.action] == held)
            clear_action_flag(sample, action.binding.action);
    for (int16_t flag = 0; flag < number_of_action_flags; ++flag) {
        int16_t &counter = queue.press_counters[flag];
        counter = test_action_flag(pressed, flag) ? held : std::max<int16_t>(static_cast<int16_t>(counter - 1), 0);
    }
    if (!test_action_flag(sample, action_camera_alternate))
        return;
    for (const auto &[key, meaning] : alternate_camera_keys)
        if (test_action_flag(sample, key)) {
            clear_action_flag(sample, key);
            set_action_flag(sample, meaning);
        }
}

int16_t process_action_queue(void (*handle)(const input_sample &sample))
{
    // Whoever handles a sample may come by here again or flush the queue.
    const int16_t pending = count_pending_samples();
    for (int16_t i = 0; i < pending && queue.read_index != queue.write_index; ++i) {
        input_sample sample = queue.samples[queue.read_index];
        queue.read_index = (queue.read_index + 1) % queue_size;
        apply_derived_action_flags(sample);
        if (i == 0)
            set_action_flag(sample, action_first_sample_of_pass);
        (handle ? handle : process_input_action)(sample);
    }
    return pending;
}

void flush_action_queue()
{
    queue.read_index = queue.write_index;
    queue.edges_scroll = false;
    platform::skip_input();
    forget_timer_task_calls();
}

void wait_for_input_sample()
{
    pump_window_messages();
    if (!player_is_playing() && platform::pointer_is_away())
        queue.edges_scroll = false; // or the view would run off when the battle takes the pointer back
    if (count_pending_samples() > 0 && !application_is_paused()) // else nobody takes them
        return;
    platform::sleep_milliseconds(get_time_until_timer_task());
    pump_window_messages();
    if (platform::clock_is_stepped() && count_pending_samples() == 0)
        enqueue_input_sample({.time = 0, .flags = {}, .mouse_x = 0, .mouse_y = 0, .typed_character = NONE, .typed_key = NONE});
}

bool key_is_down(int16_t key_code) { return binding_is_down({keyboard_device, static_cast<uint16_t>(key_code), 0, 0}); }

void get_mouse_location(int16_t &x, int16_t &y) { get_cursor_position(x, y); }

// The camera.

namespace {

constexpr int16_t edge_width = 5;
constexpr float strength_per_pixel = 0.2f;
constexpr float corner_speed = 0.75f;

// Each from -1 to 1.
struct camera_axes {
    float move = 0, slide = 0, turn = 0, orbit = 0, zoom = 0;
};

constexpr struct {
    float camera_axes::*axis;
    int16_t positive, negative;
} axis_keys[] = {
    {&camera_axes::move, action_move_forward, action_move_backward},
    {&camera_axes::slide, action_slide_right, action_slide_left},
    {&camera_axes::turn, action_turn_right, action_turn_left},
    {&camera_axes::orbit, action_orbit_right, action_orbit_left},
    {&camera_axes::zoom, action_zoom_in, action_zoom_out},
};

float get_strength(int32_t distance_to_edge)
{
    return std::max(0.0f, 1 - static_cast<float>(distance_to_edge) * strength_per_pixel);
}

float get_part(int32_t distance, int32_t band) { return static_cast<float>(distance) / static_cast<float>(band); }

// In a corner the pointer turns or orbits the camera, the more the nearer it is to the very corner,
// and slides and moves it the less.
void add_edge_motion(camera_axes &axes, const rectangle &area, int16_t x, int16_t y, uint32_t controls)
{
    const int32_t side_band = std::max((area.right - area.left) / 8, 1);
    const int32_t corner_height = std::max((area.bottom - area.top) / 8, 1);
    const int32_t top_band = controls & mouse_turns_in_top_corners ? corner_height : 0;
    const int32_t bottom_band = controls & mouse_orbits_in_bottom_corners ? corner_height : 0;
    const int32_t from_left = x - area.left, from_right = area.right - 1 - x;
    const int32_t from_top = y - area.top, from_bottom = area.bottom - 1 - y;

    const float vertical = from_top <= edge_width ? 1.0f : from_bottom <= edge_width ? -1.0f : 0.0f;
    const float horizontal = from_left <= edge_width ? -1.0f : from_right <= edge_width ? 1.0f : 0.0f;
    float strength = vertical > 0 ? get_strength(from_top) : vertical < 0 ? get_strength(from_bottom) : 0;
    if (horizontal != 0)
        strength = std::max(strength, get_strength(horizontal < 0 ? from_left : from_right));

    float slide = horizontal * strength;
    if (top_band && from_top <= top_band)
        slide *= get_part(from_top, top_band);
    else if (bottom_band && from_bottom <= bottom_band)
        slide *= get_part(from_bottom, bottom_band);

    float move = vertical * strength;
    const bool has_corners = vertical > 0 ? top_band : bottom_band;
    if (has_corners && from_left <= side_band)
        move *= get_part(from_left, side_band);
    else if (has_corners && from_right <= side_band)
        move *= get_part(from_right, side_band);

    const auto get_corner_motion = [&](int32_t band, int32_t from_edge) {
        if (!band || from_edge > band || (from_left > side_band && from_right > side_band))
            return 0.0f;
        const bool is_left = from_left <= side_band;
        const float nearness = 1 - std::max(get_part(from_edge, band), get_part(is_left ? from_left : from_right, side_band));
        return nearness * strength * (is_left ? -1.0f : 1.0f) * corner_speed;
    };
    const float turn = get_corner_motion(top_band, from_top);
    const float orbit = get_corner_motion(bottom_band, from_bottom);

    const float direction = controls & mouse_edges_are_inverted ? -1.0f : 1.0f;
    axes.move = std::clamp(axes.move + move, -1.0f, 1.0f);
    axes.slide = std::clamp(axes.slide + direction * slide, -1.0f, 1.0f);
    axes.turn = std::clamp(axes.turn + direction * turn, -1.0f, 1.0f);
    axes.orbit = std::clamp(axes.orbit + direction * orbit, -1.0f, 1.0f);
}

void keep_pointer_inside(input_sample &sample, const rectangle &area)
{
    const int16_t x = std::clamp<int16_t>(sample.mouse_x, area.left - 1, area.right - 1);
    const int16_t y = std::clamp<int16_t>(sample.mouse_y, area.top - 1, area.bottom - 1);
    if (x == sample.mouse_x && y == sample.mouse_y)
        return;
    sample.mouse_x = x;
    sample.mouse_y = y;
    set_cursor_position(x, y);
}

bool pointer_is_inside(const input_sample &sample, rectangle area)
{
    inset_rect(area, edge_width, edge_width);
    return point_in_rect(area, {sample.mouse_x, sample.mouse_y});
}

void move_camera(input_sample &sample, const rectangle &area)
{
    camera_axes axes;
    for (const auto &keys : axis_keys)
        axes.*keys.axis = static_cast<float>(test_action_flag(sample, keys.positive) - test_action_flag(sample, keys.negative));

    const uint32_t controls = get_current_mouse_controls().flags;
    if (controls & mouse_scrolls_at_edges && !application_is_inactive() && !platform::pointer_is_away() &&
        !test_action_flag(sample, action_left_button) && queue.edges_scroll && !pointer_is_inside(sample, area))
        add_edge_motion(axes, area, sample.mouse_x, sample.mouse_y, controls);

    for (const auto &keys : axis_keys) {
        if (axes.*keys.axis > 0)
            set_action_flag(sample, keys.positive);
        else if (axes.*keys.axis < 0)
            set_action_flag(sample, keys.negative);
    }
    set_observer_analog_controls(axes.turn, axes.move, axes.slide, axes.orbit, axes.zoom);
}

} // namespace

void update_camera_from_input(
    input_sample &sample, const point2d &view_origin, const rectangle &area, bool is_full_size, bool is_paused)
{
    keep_pointer_inside(sample, area);
    queue.edges_scroll |= pointer_is_inside(sample, area); // also during a flight
    if (is_paused) {
        for (int16_t flag = action_orbit_left; flag <= action_slide_right; ++flag)
            clear_action_flag(sample, flag);
    } else {
        move_camera(sample, area);
    }
    sample.mouse_x = static_cast<int16_t>(sample.mouse_x - view_origin.x);
    sample.mouse_y = static_cast<int16_t>(sample.mouse_y - view_origin.y);
    if (is_full_size)
        return;
    sample.mouse_x = static_cast<int16_t>(sample.mouse_x >> 1);
    if (sample.mouse_y >= 0)
        sample.mouse_y /= 2;
}

} // namespace vask
