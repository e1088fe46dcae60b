#include "tests/support/transports.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

using namespace vask;

namespace {

// A listener that accepts everybody. Events are noted as 'L', 'S' (the accepted side) or 'C' and their number.
struct endpoints : testing::Test, test_star {
    protocol_endpoint listener, accepted, client;
    std::string events, received;
    std::function<void(protocol_endpoint, protocol_event)> react = [](protocol_endpoint, protocol_event) {};

    ~endpoints() override { close_all_network_modules(); }

    static void note_event(protocol_endpoint endpoint, void *context, protocol_event event, int32_t, protocol_endpoint other)
    {
        endpoints &test = *static_cast<endpoints *>(context);
        test.events += (endpoint == test.listener ? "L" : endpoint == test.client ? "C" : "S") + std::to_string(event) + " ";
        if (event == event_accepted_connection)
            test.accepted = other;
        test.react(endpoint, event);
        if (event == event_connection_waiting)
            ProtocolAcceptConnection(endpoint, note_event, context);
        char buffer[4];
        if (uint32_t length = sizeof(buffer); event == event_stream_data || event == event_datagram_data)
            if ((event == event_stream_data ? ProtocolReceive : ProtocolReceiveDatagram)(endpoint, buffer, length) == 0)
                test.received.append(buffer, length);
    }

    void listen(test_mode listening_mode)
    {
        mode = listening_mode;
        ASSERT_EQ(ProtocolOpenEndpoint(make_config(mode, 0).get(), note_event, this, listener, false), 0);
        port = get_endpoint_addresses(listener).local.port;
    }

    int32_t connect(const std::string &address = "127.0.0.1")
    {
        return ProtocolOpenEndpoint(make_config(mode, port, address).get(), note_event, this, client, true);
    }

    static void pump()
    {
        for (int i = 0; i < 8; ++i)
            platform::dispatch_socket_events();
    }
};

TEST_F(endpoints, all_bytes_come_before_the_end_which_comes_once)
{
    listen(with_datagrams);
    ASSERT_EQ(connect(), 0);
    EXPECT_EQ(ProtocolSend(client, "abcdef", 6), 6);
    EXPECT_EQ(ProtocolCloseEndpoint(client, true), 0);
    EXPECT_EQ(ProtocolCloseEndpoint(client, true), protocol_invalid_argument);
    EXPECT_EQ(ProtocolSend(client, "x", 1), protocol_invalid_argument);
    pump();
    EXPECT_EQ(events, "L1 L6 S5 C8 S3 S3 S7 ");
    EXPECT_EQ(received, "abcdef");
    uint32_t length = 1;
    EXPECT_EQ(ProtocolReceive(accepted, received.data(), length), protocol_no_data);
}

TEST_F(endpoints, datagrams_go_both_ways_and_an_empty_one_blocks_nothing)
{
    listen(with_datagrams);
    ASSERT_EQ(connect(), 0);
    pump();
    ProtocolSendDatagram(client, "", 0);
    ProtocolSendDatagram(client, "ping", 4);
    pump();
    ProtocolSendDatagram(accepted, "pong", 4);
    pump();
    EXPECT_EQ(events, "L1 L6 S5 S2 C2 ");
    EXPECT_EQ(received, "pingpong");

    EXPECT_EQ(get_endpoint_addresses(accepted).peer, get_endpoint_addresses(client).local);
}

TEST_F(endpoints, a_procedure_may_close_any_endpoint_at_any_event)
{
    for (const protocol_event when : {event_connection_waiting, event_accepted_connection, event_was_accepted,
             event_stream_data, event_datagram_data, event_connection_lost, event_closed})
        for (const protocol_endpoint *const victim : {&listener, &accepted, &client}) {
            events.clear();
            accepted = {};
            react = [&](protocol_endpoint, protocol_event event) {
                if (event == when) {
                    ProtocolCloseEndpoint(*victim, false);
                    pump(); // as a dialog would
                }
            };
            listen(with_datagrams);
            connect();
            for (const protocol_endpoint endpoint : {client, accepted}) {
                ProtocolSend(endpoint, "x", 1);
                ProtocolSendDatagram(endpoint, "y", 1);
            }
            pump();
            for (const protocol_endpoint endpoint : {client, accepted, listener}) {
                ProtocolCloseEndpoint(endpoint, true);
                pump();
            }
            // Each that existed has heard of its closing, and nothing after that.
            for (const auto &[side, existed] : {std::pair("L"s, true), {"S", bool(accepted)}, {"C", bool(client)}})
                EXPECT_EQ(existed ? events.find(side + "8") : events.npos, events.rfind(side)) << events;
        }
}

TEST_F(endpoints, an_open_that_fails_gives_no_event_and_waits_only_for_silence)
{
    listen(with_datagrams);
    react = [](protocol_endpoint endpoint, protocol_event) { ProtocolRejectConnection(endpoint); };
    const uint32_t start = platform::milliseconds();
    EXPECT_EQ(connect(), protocol_not_connected);
    EXPECT_EQ(connect(""), protocol_address_not_found);
    EXPECT_EQ(connect("0.0.0.0"), protocol_address_not_found);
    ProtocolCloseEndpoint(listener, true);
    EXPECT_EQ(connect(), protocol_not_connected);
    EXPECT_EQ(events, "L1 L8 "); // nor does the accept that found nobody
    EXPECT_LT(platform::milliseconds() - start, 100u);

    const platform::socket_handle silent = platform::open_listening_socket({platform::loopback_address});
    port = platform::get_local_address(silent).port;
    EXPECT_EQ(connect(), protocol_not_connected);
    EXPECT_NEAR(platform::milliseconds() - start, 30000, 100);
    EXPECT_FALSE(client);
}

TEST_F(endpoints, a_send_that_waits_for_room_gives_up_at_the_endpoints_time_out)
{
    listen(stream_only);
    ASSERT_EQ(connect(), 0);
    EXPECT_EQ(ProtocolSetEndpointTimeout(client, 70), 0);
    const std::string flood(64 << 20, 'x');
    const uint32_t start = platform::milliseconds();
    EXPECT_LT(ProtocolSend(client, flood.data(), uint32_t(flood.size()), send_everything), std::ssize(flood));
    EXPECT_EQ(platform::milliseconds() - start, 70u);
}

TEST_F(endpoints, questions_reach_the_module_only_through_what_is_open)
{
    listen(stream_only);
    const owned_config config = make_config(mode, port);
    module_description whole, small = {.size = 80};
    EXPECT_EQ(ProtocolGetEndpointModuleInfo(listener, &whole), 0);
    EXPECT_EQ(whole.module_type, tcp_module_type);
    EXPECT_EQ(ProtocolGetEndpointModuleInfo(listener, &small), protocol_record_too_small);
    EXPECT_EQ(ProtocolEndpointPassThrough(listener, debug_level_selector, 1), 0);
    EXPECT_EQ(ProtocolConfigPassThrough(config.get(), debug_level_selector, 1), protocol_unknown_selector);
    ProtocolConfigDialogSetup(nullptr, config.get());
    EXPECT_EQ(ProtocolConfigDialogItem(nullptr, 1, 0, config.get()) |
            ProtocolConfigDialogEvent(nullptr, nullptr, config.get()) | ProtocolConfigDialogSave(nullptr, 0, config.get()),
        0);
    EXPECT_TRUE(ProtocolConfigDialogTeardown(nullptr, 0, config.get()));
    EXPECT_TRUE(ProtocolGetEndpointOpen(listener));

    ProtocolCloseEndpoint(listener, true);
    EXPECT_FALSE(ProtocolGetEndpointOpen(listener));
    EXPECT_EQ(ProtocolGetEndpointModuleInfo(listener, &whole), protocol_invalid_argument);
    EXPECT_EQ(ProtocolEndpointPassThrough(listener, debug_level_selector, 1), protocol_invalid_argument);
}

TEST(sockets, both_ends_of_a_stream_send_without_delay_and_bear_any_silence_unless_told)
{
    const platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address});
    const raw_peer client(platform::get_local_address(listener).port), server(platform::accept_connection(listener));
    for (const raw_peer *const end : {&client, &server}) {
        const auto get_option = [&](int option) {
            int value = 0;
            socklen_t size = sizeof(value);
            getsockopt(end->socket.get_descriptor(), IPPROTO_TCP, option, &value, &size);
            return value;
        };
        EXPECT_TRUE(get_option(TCP_NODELAY));
        EXPECT_LE(get_option(TCP_MAXSEG), 1240) << "what a tunnel carries";
        EXPECT_EQ(get_option(TCP_USER_TIMEOUT), 0);
        platform::limit_silence(end->socket, 20000);
        EXPECT_EQ(get_option(TCP_USER_TIMEOUT), 20000);
    }
}

} // namespace
