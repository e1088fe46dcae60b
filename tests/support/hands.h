// Somebody at mouse and keyboard: presses and moves as samples, aimed at places of the world through the
// last frame.
#pragma once

#include "hardware/screen_windows.h"
#include "input/action_queue.h"
#include "interface/game_view.h"
#include "render/renderer.h"
#include "shell/main_loop.h"
#include "simulation/match/game_data.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <gtest/gtest.h>

struct hands {
    vask::point2d mouse{320, 240}; // at the edges it would move the camera
    uint64_t held = 0;             // action flags

    void sample(uint64_t pressed = 0)
    {
        vask::input_sample sample{};
        sample.flags[0] = static_cast<uint32_t>(held | pressed);
        sample.flags[1] = static_cast<uint32_t>((held | pressed) >> 32);
        sample.mouse_x = mouse.x;
        sample.mouse_y = mouse.y;
        sample.typed_character = sample.typed_key = -1;
        sample.time = vask::game_data->real_time_ticks;
        vask::enqueue_input_sample(sample);
        vask::run_main_loop_pass();
    }
    void wait(int32_t samples)
    {
        for (int32_t i = 0; i < samples; ++i)
            sample();
    }

    static constexpr uint64_t bit(vask::action_flag flag) { return uint64_t{1} << flag; }
    void hold(vask::action_flag flag) { held |= bit(flag); }
    void release(vask::action_flag flag) { held &= ~bit(flag); }
    void press_key(vask::action_flag flag)
    {
        sample(bit(flag));
        sample();
    }
    void click() { press_key(vask::action_left_button); }
    void click_at(const vask::world_point3d &point, bool with_shift = false)
    {
        aim(point);
        held = with_shift ? bit(vask::action_shift_key) : 0;
        click();
        held = 0;
        wait(10); // or the next one might be a double click
    }

    void aim(const vask::world_point3d &point)
    {
        using namespace vask;
        const view_data &view = *get_current_view();
        view_vertex vertex{};
        vertex.position = transform_world_point_to_view(view, point);
        project_view_vertex(view, vertex);
        ASSERT_FALSE(vertex.flags & (vertex_cannot_be_projected | vertex_outside_mask)) << "out of sight";
        rectangle area;
        get_game_view_rectangle(area);
        mouse = {static_cast<int16_t>(vertex.screen_x + area.left), static_cast<int16_t>(vertex.screen_y + area.top)};
    }
    vask::point2d get_mouse_on_view() const
    {
        vask::rectangle area;
        vask::get_game_view_rectangle(area);
        return {static_cast<int16_t>(mouse.x - area.left), static_cast<int16_t>(mouse.y - area.top)};
    }
    static vask::world_point3d ground(int32_t cell_x, int32_t cell_y)
    {
        using namespace vask;
        return {cell_x * world_one, cell_y * world_one, get_mesh_height(cell_x * world_one, cell_y * world_one, surface_top)};
    }
    static vask::world_point3d body(int16_t unit)
    {
        const vask::object &it = vask::get_body(vask::monsters[unit]);
        return {it.location.x, it.location.y, it.location.z + it.highest / 2};
    }
};
