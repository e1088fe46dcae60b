// Dialogs in a running game: layouts made on the spot, and input given sample by sample.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "cseries/byte_swapping.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/status_bar.h"
#include "tests/support/running_game.h"

struct test_item {
    vask::tag type;
    int16_t id;
    vask::rectangle bounds;
    const char *text = "";
    uint16_t control_flags = 0;
};

struct dialog_test : running_game {
    static constexpr vask::tag layout = vask::operator""_tag("test", 4);
    static inline std::vector<int16_t> hits;

    dialog_test()
    {
        hits.clear();
        vask::set_status_bar_visible(false); // the battle's own dialog
    }
    ~dialog_test() override { vask::clear_pending_error(); }

    static std::string encode_layout(const std::vector<test_item> &items, const vask::rectangle &bounds = {0, 0, 200, 200})
    {
        std::string data(12 + 24 * items.size(), 0);
        auto put = [&data](size_t offset, int32_t value) {
            vask::write_big_endian_16(&data[offset], static_cast<uint16_t>(value));
        };
        auto put_rect = [&](size_t offset, const vask::rectangle &r) {
            put(offset, r.top), put(offset + 2, r.left), put(offset + 4, r.bottom), put(offset + 6, r.right);
        };
        put(2, static_cast<int32_t>(items.size()));
        put_rect(4, bounds);
        size_t offset = 12;
        for (const test_item &item : items) {
            vask::write_big_endian_32(&data[offset], item.type);
            put(offset + 6, item.id);
            put(offset + 12, item.control_flags);
            put_rect(offset + 16, item.bounds);
            offset += 24;
            data += std::string(item.text) + '\0';
        }
        return data;
    }

    static void remember_hit(vask::dialog *, int16_t item) { hits.push_back(item); }

    static vask::dialog *open(const std::vector<test_item> &items, vask::item_hit_procedure item_hit = remember_hit,
        int16_t idle_period = vask::no_idle_period, uint16_t flags = 0)
    {
        return open_data(encode_layout(items), item_hit, idle_period, flags);
    }
    static vask::dialog *open_data(const std::string &data, vask::item_hit_procedure item_hit = remember_hit,
        int16_t idle_period = vask::no_idle_period, uint16_t flags = 0)
    {
        make_tag(vask::operator""_tag("bina", 4), layout, "test", data);
        return vask::new_dialog(layout, item_hit, nullptr, idle_period, flags);
    }

    static vask::input_sample no_input()
    {
        return {.time = 0, .flags = {}, .mouse_x = 0, .mouse_y = 0, .typed_character = vask::NONE, .typed_key = vask::NONE};
    }
    static vask::input_sample key(int16_t code, int16_t character = vask::NONE, std::initializer_list<int16_t> flags = {})
    {
        vask::input_sample sample = no_input();
        sample.typed_key = code;
        sample.typed_character = character;
        for (int16_t flag : flags)
            vask::set_action_flag(sample, flag);
        return sample;
    }
    enum button_state { released, held, pressed };
    static vask::input_sample mouse(int16_t x, int16_t y, button_state button, std::initializer_list<int16_t> flags = {})
    {
        vask::input_sample sample = key(vask::NONE, vask::NONE, flags);
        sample.mouse_x = x;
        sample.mouse_y = y;
        if (button != released)
            vask::set_action_flag(sample, vask::action_left_button);
        if (button == pressed)
            vask::set_action_flag(sample, vask::action_left_button_pressed);
        return sample;
    }
    static void click(int16_t x, int16_t y, std::initializer_list<int16_t> flags = {})
    {
        vask::dialogs_handle_action(mouse(x, y, pressed, flags));
        vask::dialogs_handle_action(mouse(x, y, released, flags));
    }
    static int32_t count_samples_until_hit()
    {
        for (int32_t count = 1; count <= 20; ++count) {
            vask::dialogs_handle_action(no_input());
            if (!hits.empty())
                return count;
        }
        return 0;
    }
};
