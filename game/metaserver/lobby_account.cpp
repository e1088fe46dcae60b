#include "metaserver/lobby_account.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "images/fonts.h"
#include "metaserver/lobby_rooms.h"
#include "metaserver/lobby_texts.h"
#include "metaserver/metaserver_client.h"
#include "platform/passwords.h"
#include "platform/settings.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <charconv>

namespace vask {

namespace {

constexpr int16_t lobby_preferences_codes[] = {
    _begin_bs_array, 1, 320, _2byte, _2byte, _4byte, _begin_bs_array, 6, _2byte, _end_bs_array, 96, _end_bs_array};

constexpr uint16_t default_options = plays_through_lobby | lobby_forgets_player_id, every_option = 0xF;

void default_lobby_preferences(lobby_preferences &stored)
{
    stored = {.options = default_options,
        .player_id = no_lobby_id,
        .search_words = {any_game_type, search_either, search_either, search_either, search_either, search_either}};
    set_default_metaserver_host(stored.host);
    get_name_from_system(stored.user_name, sizeof(stored.user_name));
}

bool ends_within(const char *text, int32_t size) { return std::find(text, text + size, 0) != text + size; }

void validate_lobby_preferences(lobby_preferences &stored)
{
    if (!ends_within(stored.host, sizeof(stored.host)))
        set_default_metaserver_host(stored.host);
    if (!ends_within(stored.user_name, sizeof(stored.user_name)))
        get_name_from_system(stored.user_name, sizeof(stored.user_name));
    if (!ends_within(stored.scrambled_password, lobby_password_size))
        std::ranges::fill(stored.scrambled_password, 0);
    if (stored.options > every_option)
        stored.options = default_options;
    std::end(stored.search_game_name)[-1] = std::end(stored.search_map_name)[-1] = 0;
}

constexpr game_search_word stored_query_words[] = {
    game_type_word, unused_word, veterans_word, alliances_word, teams_word, enemies_on_map_word};

void save_and_dispose_preferences()
{
    save_preferences(lobby_preferences_record);
    dispose_preferences(lobby_preferences_record);
}

// As long as the longest password, and without a zero byte, which could end a scrambled one.
using password_key = std::array<uint8_t, lobby_password_size>;
constexpr const char *key_setting = "lobby_password_key";

std::optional<password_key> get_password_key()
{
    const std::string digits = platform::get_setting(key_setting);
    password_key key{};
    for (size_t i = 0; i < key.size() && digits.size() == 2 * key.size(); ++i)
        std::from_chars(digits.data() + 2 * i, digits.data() + 2 * i + 2, key[i], 16);
    return std::ranges::count(key, 0) ? std::nullopt : std::optional(key);
}

void make_password_key()
{
    password_key key;
    do
        if (!platform::get_random_bytes(key))
            return;
    while (std::ranges::count(key, 0));
    char digits[256] = "";
    for (const uint8_t byte : key)
        append_sprintf(digits, sizeof(digits), "%02x", byte);
    platform::set_setting(key_setting, digits);
}

// Counts round the values 1 to 255.
std::string apply_password_key(std::string text, int32_t direction)
{
    const std::optional<password_key> key = get_password_key();
    if (!key)
        return "";
    for (size_t i = 0; i < text.size(); ++i)
        text[i] = static_cast<char>((static_cast<uint8_t>(text[i]) + direction * (*key)[i % key->size()] + 254) % 255 + 1);
    return text;
}

} // namespace

preferences_of<lobby_preferences> lobby_preferences_record{
    {.name = "talseknet", .version = 1, .codes = lobby_preferences_codes, .set_defaults = default_lobby_preferences}};

lobby_preferences &load_lobby_preferences()
{
    lobby_preferences &stored = *load_preferences(lobby_preferences_record);
    validate_lobby_preferences(stored);
    return stored;
}

void set_default_metaserver_host(char (&host)[256])
{
    const bool has_texts = find_tag("stli"_tag, "inms"_tag) != no_tag_identifier;
    copy_text(host, has_texts ? get_lobby_text(lobby_text_default_host).c_str() : "");
}

void save_lobby_preferences(uint16_t room, const char *host, const game_search_query *query)
{
    lobby_preferences &stored = load_lobby_preferences();
    if (room != no_room)
        stored.room = room;
    if (host)
        copy_text(stored.host, host);
    if (!(stored.options & lobby_forgets_player_id))
        stored.player_id = get_metaserver_player_id();
    if (query) {
        std::ranges::transform(stored_query_words, stored.search_words, [=](size_t word) { return query->words[word]; });
        copy_text(stored.search_game_name, query->game_name);
        copy_text(stored.search_map_name, query->map_name);
    }
    save_and_dispose_preferences();
}

game_search_query load_stored_game_search()
{
    const lobby_preferences &stored = load_lobby_preferences();
    game_search_query query{};
    for (size_t i = 0; i < std::size(stored_query_words); ++i)
        query.words[stored_query_words[i]] = stored.search_words[i];
    copy_text(query.game_name, stored.search_game_name);
    copy_text(query.map_name, stored.search_map_name);
    dispose_preferences(lobby_preferences_record);
    return query;
}

login_record build_login_record(
    packet_bytes player_data, const char *user_name, const char *password, std::string &host, uint16_t &room)
{
    lobby_preferences &stored = load_lobby_preferences();
    const uint32_t remembered_id = stored.player_id == no_lobby_id ? 0 : stored.player_id;
    const login_record login = {"VASK", 1, user_name, password, "Feb 19 1999", "15:02:46",
        (stored.options & lobby_appearance_has_changed) != 0,
        stored.options & lobby_forgets_player_id ? no_lobby_id : remembered_id, player_data,
        static_cast<uint16_t>(get_language_code())};
    copy_text(stored.user_name, user_name);
    std::ranges::fill(stored.scrambled_password, 0);
    if (stored.options & lobby_remembers_password)
        copy_text(stored.scrambled_password, lobby_password_size, scramble_password(password).c_str());
    host = platform::get_setting("lobby_server");
    if (host.empty())
        host = stored.host;
    room = stored.room;
    save_and_dispose_preferences();
    return login;
}

login_challenge answer_login_challenge(const char *password, const login_challenge &challenge, uint16_t type)
{
    login_challenge answer{};
    if (type != plain_challenge && type != mixed_challenge) {
        log_once(nullptr, NONE, "the lobby's server asks for the password in the unknown way %d", type);
        return answer;
    }
    if (type == mixed_challenge)
        answer.fill(password_padding);
    *std::copy_n(password, bounded_strlen(password, lobby_password_size - 1), answer.begin()) = 0;
    if (type == plain_challenge)
        return answer;
    for (size_t i = 0; i < answer.size(); ++i)
        answer[i] ^= challenge[i] ^ (i ? answer[i - 1] : 0);
    for (size_t i = 1; i < answer.size(); ++i)
        answer[i] = static_cast<uint8_t>(~(answer[i - 1] * answer[i]));
    return answer;
}

std::string scramble_password(const char *password)
{
    if (!get_password_key())
        make_password_key();
    return apply_password_key(password, 1);
}

std::string unscramble_password(const char *scrambled) { return apply_password_key(scrambled, -1); }

} // namespace vask
