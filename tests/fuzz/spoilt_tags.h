// Tags that each of a fuzzer's inputs spoils anew.
#pragma once

#include "tests/support/tag_store.h"

struct spoilt_tags {
    std::vector<vask::tag_identifier> identifiers;

    void add(vask::tag_identifier identifier)
    {
        identifiers.push_back(identifier);
        sound_data.push_back(read_tag(identifier));
    }

    // Each four bytes of the input do one harm: the first chooses the tag, and harm(its data, the four) changes it.
    template <class procedure> void spoil(const uint8_t *input, size_t size, procedure harm)
    {
        std::vector<std::string> data = sound_data;
        for (; size >= 4; input += 4, size -= 4)
            harm(data[input[0] % data.size()], input);
        for (size_t i = 0; i < data.size(); ++i)
            vask::tag_file_write(identifiers[i], 0, static_cast<uint32_t>(data[i].size()), data[i].data());
    }

private:
    std::vector<std::string> sound_data;
};

// Most faults lie in the headers, at the start.
inline void replace_byte(std::string &data, const uint8_t *choice)
{
    const size_t place = vask::read_big_endian_16(choice + 1);
    data[(choice[0] & 0x80 ? place : place % 1024) % data.size()] = static_cast<char>(choice[3]);
}
