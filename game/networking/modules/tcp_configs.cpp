#include "networking/modules/tcp_configs.h"

#include "cseries/text.h"
#include "networking/modules/config_strings.h"

#include <string>

namespace vask {

namespace {

constexpr uint32_t text_capacity = 1024;

// Each game has a port of its own, above those of the system's services.
constexpr uint16_t get_default_port(tag game_id) { return uint16_t(game_id % 31736 + 1024); }

bool parse_config(const char *text, tcp_config &config)
{
    const auto get_number = [&](const char *key, uint32_t &number) {
        uint32_t room = sizeof(number);
        return get_config_value(text, key, config_integer, &number, room);
    };
    const auto get_text = [&](const char *key, auto &buffer) {
        uint32_t room = sizeof(buffer) - 1;
        return get_config_value(text, key, config_string, buffer, room);
    };
    uint32_t type, version, port;
    if (!get_number("type", type) || !get_number("version", version) || !get_number("gameID", config.game_id) ||
        !get_text("gameName", config.game_name) || !get_number("mode", config.mode) ||
        !get_text("IPaddr", config.address_text) || !get_number("IPport", port))
        return false;
    config.place.port = uint16_t(port);
    return type == tcp_module_type && version == tcp_module_version;
}

std::string make_config_text(const module_config &any_config)
{
    const auto &config = static_cast<const tcp_config &>(any_config);
    char text[text_capacity] = "";
    const auto put_number = [&](const char *key, uint32_t number) {
        put_config_value(text, text_capacity, key, config_integer, &number);
    };
    put_number("type", tcp_module_type);
    put_number("version", tcp_module_version);
    put_number("gameID", config.game_id);
    put_config_value(text, text_capacity, "gameName", config_string, config.game_name);
    put_number("mode", config.mode);
    put_config_value(text, text_capacity, "IPaddr", config_string, config.address_text);
    put_number("IPport", config.place.port);
    return text;
}

} // namespace

int32_t tcp_create_config(const char *text, tag game_id, const char *game_name, module_config *&config)
{
    config = nullptr;
    auto made = std::make_unique<tcp_config>();
    made->game_id = game_id;
    made->place.port = get_default_port(game_id);
    if (game_name)
        copy_text(made->game_name, game_name);
    if (text && !parse_config(text, *made))
        return protocol_invalid_config;
    config = made.release();
    return protocol_no_error;
}

uint16_t tcp_get_config_string_length(module_config &config) { return uint16_t(make_config_text(config).size()); }

int32_t tcp_get_config_string(module_config &config, char *buffer, int16_t size)
{
    const std::string text = make_config_text(config);
    if (size > 0)
        copy_text(buffer, size, text.c_str());
    return std::ssize(text) < size ? protocol_no_error : protocol_text_too_long;
}

int32_t tcp_dispose_config(module_config &config)
{
    delete &static_cast<tcp_config &>(config);
    return protocol_no_error;
}

} // namespace vask
