#include "networking/modules/config_strings.h"
#include "networking/modules/tcp_module.h"
#include "tests/support/transports.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

TEST(config_strings, values_are_found_by_their_whole_key_and_fit_or_fail)
{
    const char *const text = "xport=1\t\tport=12ab3\tport=9\tname=a=b c d\ton=true\thex=00FF\todd=ABC";
    uint32_t number = 0, size = 4;
    EXPECT_TRUE(get_config_value(text, "port", config_integer, &number, size));
    EXPECT_EQ(number, 123u);
    EXPECT_FALSE(get_config_value(text, "Port", config_integer, &number, size));
    EXPECT_FALSE(get_config_value(text, "name=a", config_integer, &number, size));

    char value[8];
    EXPECT_FALSE(get_config_value(text, "name", config_string, value, size = 6));
    EXPECT_TRUE(get_config_value(text, "name", config_string, value, size = 7));
    EXPECT_EQ(std::string(value, size), "a=b c d\0"s);
    EXPECT_TRUE(get_config_value(text, "on", config_boolean, value, size = 1) && value[0] == 1);
    EXPECT_TRUE(get_config_value(text, "hex", config_bytes, value, size = 8));
    EXPECT_EQ(std::string(value, size), "\0\xFF"s);
    EXPECT_FALSE(get_config_value(text, "odd", config_bytes, value, size = 8));
}

TEST(config_strings, values_are_replaced_or_appended_and_bring_no_pairs_of_their_own)
{
    char text[24] = "";
    const int32_t number = -3;
    EXPECT_TRUE(put_config_value(text, sizeof(text), "a", config_integer, &number));
    EXPECT_TRUE(put_config_value(text, sizeof(text), "b", config_bytes, "\x1F", 1));
    EXPECT_STREQ(text, "a=-3\tb=1F");
    EXPECT_TRUE(put_config_value(text, sizeof(text), "a", config_string, "x\tb=evil"));
    EXPECT_FALSE(put_config_value(text, sizeof(text), "c", config_string, "123456"));
    EXPECT_TRUE(put_config_value(text, sizeof(text), "c", config_string, "12345"));
    EXPECT_STREQ(text, "a=x b=evil\tb=1F\tc=12345");
}

TEST(tcp_configs, a_config_goes_to_text_and_back_and_a_wrong_text_is_refused)
{
    initialize_network_modules();
    const std::string expected =
        "type=1231971700\tversion=256\tgameID=1986098027\tgameName=Ford\tmode=3\tIPaddr=\tIPport=28435";
    protocol_config *config;
    for (const char *const text : {static_cast<const char *>(nullptr), expected.c_str()}) {
        ASSERT_EQ(ProtocolCreateConfig(tcp_module_type, network_game_id, text ? "" : "Ford", text, config), 0);
        char written[256];
        uint16_t length;
        EXPECT_EQ(ProtocolGetConfigStringLength(config, length), 0);
        EXPECT_EQ(ProtocolGetConfigString(config, written, int16_t(length)), protocol_text_too_long);
        EXPECT_EQ(ProtocolGetConfigString(config, written, int16_t(length + 1)), 0);
        EXPECT_EQ(written, expected);
        ProtocolDisposeConfig(config);
    }
    for (const auto &[from, to] :
        {std::pair("=256"s, "=255"s), {"type=1", "type=2"}, {"IPport", "port"}, {"Ford", std::string(32, 'x')}}) {
        const std::string text = std::string(expected).replace(expected.find(from), from.size(), to);
        EXPECT_EQ(ProtocolCreateConfig(tcp_module_type, network_game_id, "", text.c_str(), config), protocol_invalid_config)
            << to;
        EXPECT_EQ(config, nullptr);
    }
    EXPECT_EQ(ProtocolCreateConfig("Atlk"_tag, network_game_id, "", nullptr, config), protocol_no_such_module);
}

TEST(tcp_configs, addresses_as_players_type_them)
{
    using place = platform::socket_address;
    const std::pair<const char *, std::optional<place>> cases[] = {{"10.1.2.3", place{0x0A010203, 7}},
        {"10.1.2.3:2345", place{0x0A010203, 2345}}, {"10.1.2.259", {}}, {"localhost:", place{0x7F000001, 7}},
        {"localhost:80", place{0x7F000001, 80}}, {"1.2.3.4.5", {}}, {"1.2.x.4", {}}, {":80", {}}};
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(get_host_by_name(text, 7), expected) << text;
}

} // namespace
