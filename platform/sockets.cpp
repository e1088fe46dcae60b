#include "platform/sockets.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <future>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <span>
#include <string>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

constexpr int listen_backlog = 4;
constexpr size_t maximum_watches = 256;
constexpr int socket_options = SOCK_NONBLOCK | SOCK_CLOEXEC;
constexpr uint32_t loopback_broadcast_address = 0x7FFFFFFF;
constexpr int tcp_rto_max_ms = 44;    // TCP_RTO_MAX_MS, for headers that lack it
constexpr int largest_segment = 1200; // fits every line, also a tunnel whose routers don't tell what they drop

struct watch {
    int descriptor;
    short events;
    void (*procedure)(void *context);
    void *context;
    uint64_t serial; // descriptors are used again at once
};

// Needs no destructor: sockets of other files' static objects may be closed at any time.
struct {
    watch watches[maximum_watches];
    size_t watch_count;
    uint64_t last_serial;
    uint64_t dispatch_count;
} sockets;

void forget_watch(int descriptor)
{
    const auto is_this = [&](const watch &entry) { return entry.descriptor == descriptor; };
    sockets.watch_count =
        size_t(std::remove_if(sockets.watches, sockets.watches + sockets.watch_count, is_this) - sockets.watches);
}

sockaddr_in to_system(socket_address from)
{
    sockaddr_in to = {};
    to.sin_family = AF_INET;
    to.sin_port = htons(from.port);
    to.sin_addr.s_addr = htonl(from.address);
    return to;
}

socket_address from_system(const void *address)
{
    sockaddr_in from;
    std::memcpy(&from, address, sizeof(from));
    return {ntohl(from.sin_addr.s_addr), ntohs(from.sin_port)};
}

socket_handle make_socket(int type, int protocol = 0)
{
    return socket_handle(socket(AF_INET, type | socket_options, protocol));
}

void set_option(const socket_handle &socket, int level, int option, int value = 1)
{
    setsockopt(socket.get_descriptor(), level, option, &value, sizeof(value));
}

bool bind_socket(const socket_handle &socket, socket_address local)
{
    const sockaddr_in name = to_system(local);
    return bind(socket.get_descriptor(), reinterpret_cast<const sockaddr *>(&name), sizeof(name)) == 0;
}

// Commands are small, and each is late if it waits for the acknowledgement of the last.
socket_handle prepare_stream(socket_handle stream)
{
    set_option(stream, IPPROTO_TCP, TCP_NODELAY);
    set_option(stream, IPPROTO_TCP, TCP_MAXSEG, largest_segment);
    return stream;
}

std::optional<uint32_t> ask_for_host(const char *name)
{
    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo *found;
    if (getaddrinfo(name, nullptr, &wanted, &found) != 0)
        return std::nullopt;
    const uint32_t address = from_system(found->ai_addr).address;
    freeaddrinfo(found);
    return address;
}

socket_address ask_for_address(const socket_handle &socket, int (*ask)(int, sockaddr *, socklen_t *))
{
    sockaddr_in name = {};
    socklen_t size = sizeof(name);
    ask(socket.get_descriptor(), reinterpret_cast<sockaddr *>(&name), &size);
    return from_system(&name);
}

transfer describe_result(ssize_t result)
{
    if (result >= 0)
        return {transfer_status::done, size_t(result)};
    switch (errno) {
    case EAGAIN:
    case EINTR: return {transfer_status::nothing_now};
    case EPIPE: return {transfer_status::ended, 0, errno};
    case EMSGSIZE:
    case ENOBUFS: return {transfer_status::too_large, 0, errno};
    default: return {transfer_status::failed, 0, errno};
    }
}

// A datagram socket reports to its next call that an earlier datagram found nobody. That says nothing about this call.
transfer transfer_past_refusal(const auto &call)
{
    const transfer first = describe_result(call());
    return first.error == ECONNREFUSED ? describe_result(call()) : first;
}

transfer receive_from_stream(const socket_handle &stream, void *buffer, size_t size, int flags)
{
    const ssize_t result = recv(stream.get_descriptor(), buffer, size, flags);
    return result == 0 && size > 0 ? transfer{transfer_status::ended} : describe_result(result);
}

uint32_t get_age(msghdr &message)
{
    const cmsghdr *const note = CMSG_FIRSTHDR(&message);
    if (!note || note->cmsg_level != SOL_SOCKET || note->cmsg_type != SCM_TIMESTAMP)
        return 0;
    timeval arrival, now;
    std::memcpy(&arrival, CMSG_DATA(note), sizeof(arrival));
    gettimeofday(&now, nullptr);
    const int64_t microseconds = (now.tv_sec - arrival.tv_sec) * 1000000 + (now.tv_usec - arrival.tv_usec);
    return uint32_t(std::max<int64_t>(microseconds / 1000, 0));
}

transfer receive_message(const socket_handle &socket, void *buffer, size_t size, int flags)
{
    sockaddr_in sender = {};
    iovec piece = {buffer, size};
    alignas(cmsghdr) char notes[CMSG_SPACE(sizeof(timeval))];
    msghdr message = {&sender, sizeof(sender), &piece, 1, notes, sizeof(notes)};
    transfer result = transfer_past_refusal([&] { return recvmsg(socket.get_descriptor(), &message, flags | MSG_TRUNC); });
    if (result.status == transfer_status::done) {
        result.sender = from_system(&sender);
        result.age = get_age(message);
    }
    return result;
}

struct network_interface {
    int index;
    uint32_t address;
    bool can_broadcast;
};

// One entry for each address of each interface that is up.
std::vector<network_interface> list_interfaces()
{
    std::vector<network_interface> interfaces;
    ifaddrs *first;
    if (getifaddrs(&first) != 0)
        return interfaces;
    for (const ifaddrs *entry = first; entry; entry = entry->ifa_next)
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_INET && entry->ifa_flags & IFF_UP)
            interfaces.push_back({int(if_nametoindex(entry->ifa_name)), from_system(entry->ifa_addr).address,
                entry->ifa_flags & IFF_BROADCAST && entry->ifa_flags & IFF_RUNNING});
    freeifaddrs(first);
    return interfaces;
}

// Without the interface named, a broadcast takes only the default route, and fails when there is none.
bool broadcast_on(const network_interface &interface, const socket_handle &socket, uint16_t port, const void *data, size_t size)
{
    sockaddr_in everyone = to_system({INADDR_BROADCAST, port});
    iovec piece = {const_cast<void *>(data), size};
    alignas(cmsghdr) char notes[CMSG_SPACE(sizeof(in_pktinfo))] = {};
    msghdr message = {&everyone, sizeof(everyone), &piece, 1, notes, sizeof(notes)};
    cmsghdr *const note = CMSG_FIRSTHDR(&message);
    note->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
    note->cmsg_level = IPPROTO_IP;
    note->cmsg_type = IP_PKTINFO;
    const in_pktinfo way = {interface.index, {htonl(interface.address)}};
    std::memcpy(CMSG_DATA(note), &way, sizeof(way));
    return sendmsg(socket.get_descriptor(), &message, 0) >= 0;
}

// Closing with bytes unread sends a reset, which would overtake what is still on its way out.
void discard_waiting_bytes(const socket_handle &stream)
{
    recv(stream.get_descriptor(), nullptr, count_waiting_bytes(stream).size, MSG_TRUNC);
}

} // namespace

socket_handle::~socket_handle()
{
    if (descriptor < 0)
        return;
    forget_watch(descriptor);
    close(descriptor);
}

socket_handle open_stream_socket(uint16_t preferred_port)
{
    socket_handle stream = prepare_stream(make_socket(SOCK_STREAM));
    if (stream && preferred_port != 0)
        bind_socket(stream, {any_address, preferred_port});
    return stream;
}

socket_handle open_listening_socket(socket_address local)
{
    socket_handle listener = prepare_stream(make_socket(SOCK_STREAM));
    set_option(listener, SOL_SOCKET, SO_REUSEADDR); // the last game's connections may still linger on the port
    if (!bind_socket(listener, local) || listen(listener.get_descriptor(), listen_backlog) != 0)
        return {};
    return listener;
}

socket_handle accept_connection(const socket_handle &listener)
{
    return prepare_stream(socket_handle(accept4(listener.get_descriptor(), nullptr, nullptr, socket_options)));
}

socket_handle open_datagram_socket(socket_address local)
{
    socket_handle socket = make_socket(SOCK_DGRAM);
    if (!bind_socket(socket, local))
        return {};
    return socket;
}

socket_handle open_echo_socket(bool &is_raw)
{
    socket_handle socket = make_socket(SOCK_RAW, IPPROTO_ICMP);
    is_raw = bool(socket);
    if (!socket)
        socket = make_socket(SOCK_DGRAM, IPPROTO_ICMP);
    if (socket)
        set_option(socket, SOL_SOCKET, SO_TIMESTAMP);
    return socket;
}

bool connect_socket(const socket_handle &socket, socket_address peer)
{
    const sockaddr_in name = to_system(peer);
    return connect(socket.get_descriptor(), reinterpret_cast<const sockaddr *>(&name), sizeof(name)) == 0 ||
        errno == EINPROGRESS;
}

int32_t take_socket_error(const socket_handle &socket)
{
    int error = 0;
    socklen_t size = sizeof(error);
    return getsockopt(socket.get_descriptor(), SOL_SOCKET, SO_ERROR, &error, &size) == 0 ? error : errno;
}

void limit_silence(const socket_handle &stream, uint32_t milliseconds)
{
    // The system counts its tries, too: it gives up after 15 of them that can't even leave the machine.
    const int time = int(milliseconds), seconds_between_probes = time / 5000, longest_pause_between_tries = time / 10;
    set_option(stream, SOL_SOCKET, SO_KEEPALIVE);
    set_option(stream, IPPROTO_TCP, TCP_KEEPIDLE, seconds_between_probes);
    set_option(stream, IPPROTO_TCP, TCP_KEEPINTVL, seconds_between_probes);
    set_option(stream, IPPROTO_TCP, TCP_USER_TIMEOUT, time);
    // Else the pauses double, and a line that is back is not tried before the time is up. Older systems don't know this.
    set_option(stream, IPPROTO_TCP, tcp_rto_max_ms, longest_pause_between_tries);
}

void close_stream_socket(socket_handle &socket, bool orderly)
{
    if (!socket)
        return;
    if (orderly) {
        discard_waiting_bytes(socket);
        shutdown(socket.get_descriptor(), SHUT_WR);
    } else {
        const linger at_once = {1, 0};
        setsockopt(socket.get_descriptor(), SOL_SOCKET, SO_LINGER, &at_once, sizeof(at_once));
    }
    socket = {};
}

socket_address get_local_address(const socket_handle &socket) { return ask_for_address(socket, getsockname); }
socket_address get_peer_address(const socket_handle &socket) { return ask_for_address(socket, getpeername); }

transfer send_bytes(const socket_handle &socket, const void *data, size_t size)
{
    return transfer_past_refusal([&] { return send(socket.get_descriptor(), data, size, MSG_NOSIGNAL); });
}

transfer send_datagram(const socket_handle &socket, socket_address destination, const void *data, size_t size)
{
    const sockaddr_in name = to_system(destination);
    return transfer_past_refusal([&] {
        return sendto(socket.get_descriptor(), data, size, 0, reinterpret_cast<const sockaddr *>(&name), sizeof(name));
    });
}

bool broadcast_datagram(const socket_handle &socket, uint16_t port, const void *data, size_t size)
{
    set_option(socket, SOL_SOCKET, SO_BROADCAST);
    bool was_sent = false;
    for (const network_interface &interface : list_interfaces())
        if (interface.can_broadcast && broadcast_on(interface, socket, port, data, size))
            was_sent = true;
    return was_sent || send_datagram(socket, {loopback_broadcast_address, port}, data, size).status == transfer_status::done;
}

transfer receive_bytes(const socket_handle &stream, void *buffer, size_t size)
{
    return receive_from_stream(stream, buffer, size, 0);
}

transfer count_waiting_bytes(const socket_handle &stream)
{
    int count = 0;
    if (ioctl(stream.get_descriptor(), FIONREAD, &count) == 0 && count > 0)
        return {transfer_status::done, size_t(count)};
    char byte;
    return receive_from_stream(stream, &byte, 1, MSG_PEEK);
}

transfer receive_datagram(const socket_handle &socket, void *buffer, size_t size)
{
    return receive_message(socket, buffer, size, 0);
}

transfer peek_datagram(const socket_handle &socket, void *buffer, size_t size)
{
    return receive_message(socket, buffer, size, MSG_PEEK);
}

std::optional<uint32_t> look_up_host(const char *name, const std::function<bool()> &gives_up)
{
    std::promise<std::optional<uint32_t>> promise;
    std::future<std::optional<uint32_t>> answer = promise.get_future();
    std::thread([promise = std::move(promise), name = std::string(name)]() mutable {
        promise.set_value(ask_for_host(name.c_str()));
    }).detach(); // nothing stops the system's search
    while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        if (gives_up())
            return std::nullopt;
    return answer.get();
}

bool is_own_address(uint32_t address)
{
    return std::ranges::count(list_interfaces(), address, &network_interface::address) > 0;
}

bool watch_socket(const socket_handle &socket, socket_state state, void (*procedure)(void *context), void *context)
{
    stop_watching_socket(socket);
    if (!socket || sockets.watch_count == maximum_watches)
        return false;
    const short events = state == socket_state::readable ? POLLIN : POLLOUT;
    sockets.watches[sockets.watch_count++] = {socket.get_descriptor(), events, procedure, context, ++sockets.last_serial};
    return true;
}

void stop_watching_socket(const socket_handle &socket) { forget_watch(socket.get_descriptor()); }

void dispatch_socket_events(uint32_t timeout_milliseconds)
{
    const size_t count = sockets.watch_count;
    if (count == 0)
        return;
    pollfd states[maximum_watches];
    uint64_t serials[maximum_watches];
    for (size_t i = 0; i < count; ++i) {
        states[i] = {sockets.watches[i].descriptor, sockets.watches[i].events, 0};
        serials[i] = sockets.watches[i].serial;
    }
    const uint64_t this_dispatch = ++sockets.dispatch_count;
    if (poll(states, count, int(timeout_milliseconds)) <= 0)
        return;

    // A procedure that dispatches in its turn has dealt with the rest, and our states are stale.
    for (size_t i = 0; i < count && sockets.dispatch_count == this_dispatch; ++i) {
        if (states[i].revents == 0)
            continue;
        const std::span<watch> watches(sockets.watches, sockets.watch_count);
        if (const auto found = std::ranges::find(watches, serials[i], &watch::serial); found != watches.end())
            found->procedure(found->context);
    }
}

} // namespace platform
