// Sockets: IPv4, addresses and ports in host order. Nothing here waits, except a name's look-up.
//
// A socket that is watched has its procedure called from dispatch_socket_events for as long as there is
// something to do: what is reported is a state, not a change.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <utility>

namespace platform {

constexpr uint32_t any_address = 0;
constexpr uint32_t loopback_address = 0x7F000001;

struct socket_address {
    uint32_t address = any_address;
    uint16_t port = 0;

    bool operator==(const socket_address &) const = default;
};

// Owns one socket of the system, or none. Giving it up ends its watch and closes it.
class socket_handle {
public:
    socket_handle() = default;
    explicit socket_handle(int descriptor) : descriptor(descriptor) {}
    socket_handle(socket_handle &&other) noexcept : descriptor(std::exchange(other.descriptor, -1)) {}
    socket_handle &operator=(socket_handle other) noexcept
    {
        std::swap(descriptor, other.descriptor);
        return *this;
    }
    ~socket_handle();

    explicit operator bool() const { return descriptor >= 0; }
    int get_descriptor() const { return descriptor; }

private:
    int descriptor = -1;
};

// Each gives no socket when it fails. Port 0 is any free port.
socket_handle open_stream_socket(uint16_t preferred_port = 0); // on any port when that one is taken
socket_handle open_listening_socket(socket_address local);
socket_handle accept_connection(const socket_handle &listener);
socket_handle open_datagram_socket(socket_address local = {});

// For ICMP echoes. A raw one receives the IP header too; the other kind gets an identifier of the
// system's choice into all that it sends. An ordinary user may be denied both.
socket_handle open_echo_socket(bool &is_raw);

// A stream only begins to connect: watch for its being writable, then ask for the error.
bool connect_socket(const socket_handle &socket, socket_address peer);
int32_t take_socket_error(const socket_handle &socket); // the system's number; 0: none

// A peer whose line is cut says nothing, and is otherwise given up only after many minutes.
void limit_silence(const socket_handle &stream, uint32_t milliseconds);

// Orderly: what was sent still arrives. Otherwise the peer sees a reset.
void close_stream_socket(socket_handle &socket, bool orderly);

socket_address get_local_address(const socket_handle &socket);
socket_address get_peer_address(const socket_handle &socket);

enum class transfer_status {
    done,        // a stream may have taken only a part
    nothing_now, // nothing to receive, or no room to send
    ended,       // the peer has closed the stream, or no longer takes anything
    too_large,
    failed,
};

struct transfer {
    transfer_status status = transfer_status::failed;
    size_t size = 0;       // of a datagram received: its true size, which may exceed the buffer
    int32_t error = 0;     // the system's number
    socket_address sender; // of a datagram
    uint32_t age = 0;      // of an echo: milliseconds since it reached this machine
};

transfer send_bytes(const socket_handle &socket, const void *data, size_t size); // to the connected peer
transfer send_datagram(const socket_handle &socket, socket_address destination, const void *data, size_t size);

// On every network that this machine is in; on loopback when there is none.
bool broadcast_datagram(const socket_handle &socket, uint16_t port, const void *data, size_t size);

transfer receive_bytes(const socket_handle &stream, void *buffer, size_t size);
transfer count_waiting_bytes(const socket_handle &stream); // as a receive would answer, but takes nothing
transfer receive_datagram(const socket_handle &socket, void *buffer, size_t size);
transfer peek_datagram(const socket_handle &socket, void *buffer, size_t size);

// May take the system half a minute. The procedure is called again and again meanwhile; true: it is given up.
std::optional<uint32_t> look_up_host(const char *name, const std::function<bool()> &gives_up);
bool is_own_address(uint32_t address); // of one of this machine's interfaces

// An ended or failed socket counts as both.
enum class socket_state { readable, writable };

// Replaces the socket's earlier watch. False: too many are watched.
bool watch_socket(const socket_handle &socket, socket_state state, void (*procedure)(void *context), void *context);
void stop_watching_socket(const socket_handle &socket);

// Calls the procedure of each watched socket that is in its state, once; waits up to the time-out for the
// first. A procedure may open, watch and close any socket, and dispatch again. Without a watched socket
// the system is not called.
void dispatch_socket_events(uint32_t timeout_milliseconds = 0);

} // namespace platform
