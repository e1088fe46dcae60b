#include "cseries/codes.h"

#include "cseries/text.h"

#include <algorithm>
#include <cstring>

namespace vask {

tag string_to_tag(const char *text)
{
    constexpr char separators[] = " \t\n()[]{}?!:;-";
    char words[33];
    copy_text(words, text);
    lowercase_string(words, sizeof(words));

    uint8_t code[4] = {0xFF, 0xFF, 0xFF, 0xFF};
    size_t position = 0;
    const char *word = words + std::strspn(words, separators);
    while (*word && position < 4) {
        const size_t length = std::strcspn(word, separators);
        std::memcpy(code + position, word, std::min(length, 4 - position));
        position = std::max<size_t>(position + 1, 2);
        word += length;
        word += std::strspn(word, separators);
    }
    return static_cast<tag>(code[0]) << 24 | static_cast<tag>(code[1]) << 16 | static_cast<tag>(code[2]) << 8 | code[3];
}

const char *tag_to_string(tag code)
{
    static char buffers[6][5];
    static int last_used = 0;
    last_used = (last_used + 1) % 6;
    char *text = buffers[last_used];
    text[0] = 0;
    if (code == no_tag)
        return text;

    char characters[4];
    for (int i = 0; i < 4; ++i)
        characters[i] = static_cast<char>(code >> (24 - 8 * i));
    const int length = bounded_strlen(characters, 4);
    std::memset(text, ' ', 4);
    std::memcpy(text + 4 - length, characters, static_cast<size_t>(length));
    text[4] = 0;
    return text;
}

} // namespace vask
