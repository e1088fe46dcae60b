// All that broadcasts or pings, each in a network of its own.

#include "input/application.h"
#include "networking/modules/ping.h"
#include "tests/support/network_namespace.h"
#include "tests/support/transports.h"

#include <cstring>
#include <fcntl.h>
#include <linux/if_tun.h>
#include <linux/seccomp.h>
#include <netinet/in.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

using namespace vask;

namespace {

using lines = std::vector<std::string>;

struct search {
    owned_config config;
    lines news;

    explicit search(uint16_t port) : config(make_config(with_datagrams, port, "")) { EXPECT_EQ(start(), 0); }

    int32_t start()
    {
        const auto note = [](void *context, enumeration_event event, const enumeration_item *item) {
            static_cast<search *>(context)->news.push_back(!item ? "reset"
                                                                 : fill_text("%s %d %s",
                                                                       {event == enumeration_host_found         ? "found"
                                                                               : event == enumeration_host_lost ? "lost"
                                                                                                                : "renamed",
                                                                           item->host_id & 0xFF, item->name}));
        };
        return ProtocolStartEnumeration(config.get(), note, this);
    }

    lines run(uint32_t duration)
    {
        for (uint32_t time = 0; time < duration; time += 50, platform::step_clock(50)) {
            ProtocolIdleEnumeration(config.get());
            pump_window_messages();
        }
        return std::exchange(news, {});
    }
};

TEST(lan_discovery, a_game_is_found_once_joined_and_lost_when_it_closes)
{
    run_in_own_network([] {
        test_star star;
        test_machine &host = star.host(with_datagrams);
        const platform::socket_handle stray = platform::open_datagram_socket();
        for (const size_t size : {0, 1, 512, 600})
            platform::send_datagram(stray, {platform::loopback_address, star.port}, std::string(size, '\xFA').data(), size);
        search searcher(star.port);
        EXPECT_EQ(searcher.start(), protocol_already_enumerating);
        EXPECT_EQ(searcher.run(5000), (lines{"reset", "found 1 Ford"}));

        set_transport_game_name(*host.transport, "Mill");
        EXPECT_EQ(searcher.run(2000), lines{"renamed 1 Mill"});
        set_transport_game_name(*host.transport, "Ford");
        searcher.run(700);

        ProtocolStopAdvertising(tcp_module_type);
        EXPECT_EQ(searcher.run(1400), lines{});
        EXPECT_EQ(searcher.run(800), lines{"lost 1 Ford"});
        EXPECT_EQ(ProtocolBindEnumerationToConfig(searcher.config.get(), platform::loopback_address), protocol_invalid_config);
        ProtocolStartAdvertising(tcp_module_type);
        EXPECT_EQ(searcher.run(700), lines{"found 1 Ford"});

        test_machine &ann = star.machines.emplace_back();
        EXPECT_EQ(ProtocolBindEnumerationToConfig(searcher.config.get(), platform::loopback_address), 0);
        EXPECT_TRUE(start_joining_game(*ann.transport, searcher.config.get(), {"Ann", "", "data", 4}, ann.error_text));
        star.run();
        EXPECT_EQ(get_transport_player_count(*host.transport), 2);

        star.remove(host);
        EXPECT_EQ(searcher.run(2200), lines{"lost 1 Ford"});
        EXPECT_EQ(ProtocolEndEnumeration(searcher.config.get()), 0);
        EXPECT_EQ(ProtocolIdleEnumeration(searcher.config.get()), protocol_not_enumerating);
    });
}

// An interface that is up and can broadcast, in 10.0.N.0/24, for as long as the process lives.
bool add_network(int number)
{
    ifreq request = {};
    std::snprintf(request.ifr_name, sizeof(request.ifr_name), "net%d", number);
    request.ifr_flags = IFF_TAP;
    const int control = socket(AF_INET, SOCK_DGRAM, 0);
    if (ioctl(open("/dev/net/tun", O_RDWR), TUNSETIFF, &request) != 0)
        return false;
    for (const auto &[setting, value] : {std::pair(SIOCSIFADDR, 0x0A000002u | number << 8), {SIOCSIFNETMASK, 0xFFFFFF00}}) {
        const sockaddr_in address = {AF_INET, 0, {htonl(value)}};
        std::memcpy(&request.ifr_addr, &address, sizeof(address));
        ioctl(control, setting, &request);
    }
    request.ifr_flags = IFF_UP | IFF_RUNNING;
    return ioctl(control, SIOCSIFFLAGS, &request) == 0;
}

TEST(lan_discovery, probes_go_out_on_every_network_without_a_default_route)
{
    if (access("/dev/net/tun", R_OK | W_OK) != 0)
        GTEST_SKIP() << "this user may not make interfaces";
    run_in_own_network([] {
        ASSERT_TRUE(add_network(1) && add_network(2));
        test_star star;
        const platform::socket_handle listener = platform::open_datagram_socket({0, 3453});
        search(3453).run(50);
        for (const uint32_t address : {0x0A000102u, 0x0A000202u})
            EXPECT_EQ(platform::receive_datagram(listener, nullptr, 0).sender.address, address);

        star.host(with_datagrams);
        EXPECT_EQ(search(star.port).run(1000), (lines{"reset", "found 1 Ford"}));
    });
}

TEST(lan_discovery, probe_and_reply_are_these_bytes_and_damaged_replies_are_ignored)
{
    run_in_own_network([] {
        test_star star;
        star.host(with_datagrams);
        const platform::socket_handle other = platform::open_datagram_socket({0, 3453});
        search searcher(3453);
        searcher.run(50);
        std::string probe(512, 0), reply(56, 0);
        const platform::transfer arrival = platform::receive_datagram(other, probe.data(), probe.size());
        EXPECT_EQ(arrival.size, 512u);
        EXPECT_EQ(probe.substr(504), "\xFA\xFB\xFC\xFD\xFA\xFB\xFC\xFD");

        platform::send_datagram(other, {platform::loopback_address, star.port}, probe.data(), probe.size());
        pump_window_messages();
        EXPECT_EQ(platform::receive_datagram(other, reply.data(), reply.size()).size, 56u);
        EXPECT_EQ(reply, "\xAF\xBF\xCF\xDFvask\0\0\1\0\0\0\0\0"s + big_endian(star.port) + "\0\0Ford"s + std::string(32, 0));

        const auto answer = [&](const std::string &bytes) {
            platform::send_datagram(other, arrival.sender, bytes.data(), bytes.size());
        };
        answer(reply.substr(0, 55));
        answer("x" + reply.substr(1));
        answer(std::string(reply).replace(4, 4, "else"));
        EXPECT_EQ(searcher.run(50), lines{});
        const std::string endless = reply.substr(0, 20) + std::string(2000, 'n');
        answer(endless);
        answer(endless);
        EXPECT_EQ(searcher.run(50), lines{"found 1 " + std::string(31, 'n')});
    });
}

lines pings;

void note_ping(void *, uint32_t address, uint16_t sequence, uint32_t round_trip)
{
    pings.push_back(fill_text("%d #%d %s",
        {address & 0xFF, sequence,
            round_trip == 0        ? "zero"
                : round_trip < 200 ? "near"
                                   : "far"}));
}

TEST(ping, answers_are_timed_by_their_arrival_and_damaged_ones_are_ignored)
{
    run_in_own_network([] {
        platform::use_real_clock();
        bool is_raw;
        const platform::socket_handle forger = platform::open_echo_socket(is_raw);
        ASSERT_TRUE(start_ping_service(note_ping, nullptr));
        // The system begins to note arrival times a moment after it is asked to.
        const lines expected = {"1 #7 near", "2 #300 near"};
        for (int attempt = 0; attempt < 20 && pings != expected; ++attempt) {
            pings.clear();
            send_ping(0x7F000001, 7);
            send_ping(0x7F000002, 300);
            platform::sleep_milliseconds(300);
            pump_window_messages();
        }
        EXPECT_EQ(std::exchange(pings, {}), expected);

        // Words of an echo reply sent at time 0, whose checksum is right until they are changed.
        platform::use_stepped_clock(4000);
        const auto forge = [&](std::vector<uint16_t> words) {
            platform::send_datagram(forger, {platform::loopback_address}, words.data(), words.size() * 2);
            pump_window_messages();
            return std::exchange(pings, {});
        };
        const std::vector<uint16_t> sound = {0, 0x20D6, 0x7B, 1, 0xDEAD, 0, 0, 0};
        EXPECT_EQ(forge(sound), lines{"1 #1 far"});
        EXPECT_EQ(forge({0, 0x20D6, 0x7B, 2, 0xDEAD, 0, 0, 0}), lines{});
        EXPECT_EQ(forge({0, 0x20D5, 0x7C, 1, 0xDEAD, 0, 0, 0}), lines{});
        EXPECT_EQ(forge({0, 0x20D5, 0x7B, 1, 0xDEAE, 0, 0, 0}), lines{});
        EXPECT_EQ(forge({0, 0x20D6, 0x7B, 1, 0xDEAD, 0, 0}), lines{});
        platform::step_clock(60000);
        EXPECT_EQ(forge(sound), lines{});
        stop_ping_service();
    });
}

TEST(ping, a_user_without_raw_sockets_pings_if_the_system_lets_him)
{
    run_in_own_network([] {
        platform::use_stepped_clock(0);
        ASSERT_EQ(unshare(CLONE_NEWUSER), 0); // leaves the right to raw sockets behind
        EXPECT_FALSE(start_ping_service(note_ping, nullptr));
        send_ping(0x7F000001, 1);
    });
    run_in_own_network([] {
        platform::use_stepped_clock(0);
        if (!(std::ofstream("/proc/sys/net/ipv4/ping_group_range") << "0 0" << std::flush))
            return;
        ASSERT_EQ(unshare(CLONE_NEWUSER), 0);
        ASSERT_TRUE(start_ping_service(note_ping, nullptr));
        send_ping(0x7F000001, 7);
        pump_window_messages();
        EXPECT_EQ(pings, lines{"1 #7 near"});
    });
}

TEST(sockets, without_a_socket_the_pump_does_not_call_the_system)
{
    const auto dispatch_where_any_call_kills = [] {
        {
            test_star star;
            star.host(with_datagrams);
            star.join("Ann");
        }
        if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_STRICT) == 0)
            platform::dispatch_socket_events();
        syscall(SYS_exit, 0);
    };
    EXPECT_EXIT(dispatch_where_any_call_kills(), testing::ExitedWithCode(0), "");
}

} // namespace
