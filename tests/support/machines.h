// Several machines that run the whole game on the starter game's data: a process and a game folder each, and
// one clock for all.
//
// A machine runs until it sleeps, and is woken when that time has passed for all; so time-outs and delays
// mean the same on a busy computer. While it sleeps it carries out what it is asked:
//
//     const int32_t time = host.ask([] { return game_data->game_time; });
//
// The question runs in the machine's process: it captures plain values only, and gives one or a string.
#pragma once

#include "input/action_queue.h"
#include "platform/clock.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
#include "simulation/match/game_data.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <csignal>
#include <cstring>
#include <deque>
#include <functional>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

class game_machine {
public:
    // In the machine's process. An errand is run once, outside all dialogs; the routine after each pass there.
    static inline std::function<void()> errand, routine;
    static inline std::function<void()> on_waking; // once, wherever it slept. Unlike a question, it may sleep itself

    temporary_folder folder;
    uint32_t stalls_until = 0; // it is not woken before

    explicit game_machine(uint32_t now)
    {
        link_starter_game(folder.path);
        int ends[2];
        std::fflush(nullptr);
        if (socketpair(AF_UNIX, SOCK_SEQPACKET, 0, ends) != 0 || (process = fork()) < 0)
            throw std::runtime_error("no machine could be made");
        if (process == 0)
            live(ends[1], now);
        close(ends[1]);
        line = ends[0];
        wake_time = receive(line).time;
    }
    ~game_machine()
    {
        switch_off();
        close(line);
    }

    void switch_off() // without a word to anybody
    {
        if (process > 0 && kill(process, SIGKILL) == 0)
            waitpid(process, nullptr, 0);
        process = 0;
    }

    void wake_if_due(uint32_t now)
    {
        if (process == 0 || now < wake_time || now < stalls_until)
            return;
        send_message(line, {nullptr, now});
        wake_time = receive(line).time;
    }

    template <class question> auto ask(const question &asked)
    {
        using answer = decltype(asked());
        static_assert(std::is_trivially_copyable_v<question>);
        message call = {[](message &it) {
            const question copy = it.get<question>();
            if constexpr (std::is_void_v<answer>)
                copy();
            else
                it.put(copy());
        }};
        call.put(asked);
        send_message(line, call);
        const message reply = receive(line);
        if constexpr (!std::is_void_v<answer>)
            return reply.get<answer>();
    }

private:
    struct message {
        void (*call)(message &it); // null: the machine sleeps until that time, or is woken at it
        uint32_t time;
        uint32_t size;
        alignas(16) char data[8192];

        template <class value> void put(const value &it)
        {
            static_assert(std::is_trivially_copyable_v<value> && sizeof(value) <= sizeof(data));
            std::memcpy(data, static_cast<const void *>(&it), size = sizeof(value));
        }
        void put(const std::string &text) { size = static_cast<uint32_t>(text.copy(data, sizeof(data))); }
        template <class value> value get() const
        {
            if constexpr (std::is_same_v<value, std::string>)
                return {data, size};
            else
                return *reinterpret_cast<const value *>(data);
        }
    };

    static constexpr int own_line = 3;
    static inline bool is_machine = false;
    pid_t process = 0;
    int line = -1;
    uint32_t wake_time = 0;

    static void send_message(int to, const message &it) { send(to, &it, offsetof(message, data) + it.size, MSG_NOSIGNAL); }
    static message receive(int from)
    {
        message it;
        if (recv(from, &it, sizeof(it), 0) > 0)
            return it;
        if (is_machine)
            _exit(0);
        throw std::runtime_error("a machine has died");
    }

    static void sleep(uint32_t duration)
    {
        send_message(own_line, {nullptr, platform::milliseconds() + duration});
        message it;
        while ((it = receive(own_line)).call) {
            it.call(it);
            send_message(own_line, it);
        }
        platform::step_clock(it.time - platform::milliseconds());
        if (on_waking)
            std::exchange(on_waking, nullptr)();
    }

    [[noreturn]] void live(int end, uint32_t now)
    {
        is_machine = true;
        dup2(end, own_line);
        close_range(own_line + 1, ~0u, 0); // or the others' connections would never end
        platform::use_run_options(platform::make_unattended({.game_folder = folder.path}));
        platform::use_stepped_clock(now);
        platform::leave_steps_to(sleep);
        vask::start_program("");
        vask::set_next_game_state(vask::game_state_main_menu);
        vask::set_drawing_enabled(false);
        vask::set_input_sampling_enabled(true);
        for (;;) {
            vask::run_main_loop_pass();
            if (errand)
                std::exchange(errand, nullptr)();
            if (routine)
                routine();
        }
    }
};

struct machine_room {
    uint32_t now = 1000; // milliseconds
    std::deque<game_machine> machines;
    std::function<void()> each_millisecond;

    game_machine &add_machine()
    {
        run_for(7); // their ticks don't fall together
        return machines.emplace_back(now);
    }

    void run_for(uint32_t duration)
    {
        for (; duration > 0; --duration) {
            ++now;
            if (each_millisecond)
                each_millisecond();
            for (game_machine &machine : machines)
                machine.wake_if_due(now);
        }
    }

    template <class condition> bool run_until(condition is_met, uint32_t limit = 10000)
    {
        for (const uint32_t end = now + limit; !is_met(); run_for(30))
            if (now >= end)
                return false;
        return true;
    }
};
