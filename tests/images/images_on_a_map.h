// A map's tag store with texts, fonts and collections ready to load.
#pragma once

#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "tests/support/tag_store.h"

#include <string>
#include <vector>

using vask::operator""_tag;

struct images_on_a_map : tag_store_test {
    images_on_a_map()
    {
        vask::initialize_definitions();
        vask::initialize_string_definitions();
        vask::initialize_bitmap_text();
        vask::initialize_shapes();
    }
    ~images_on_a_map() override
    {
        vask::dispose_fonts();
        vask::dispose_shapes();
        vask::dispose_string_definitions();
        vask::set_character_layout(0);
    }

    void start_map(const char *layout = "0")
    {
        // The layout, the ellipsis, what goes before it, where lines break and where not, the language.
        make_tag("stli"_tag, "in#1"_tag, "language", std::string(layout) + "\r...\r ,\r -\r\x82\xA0\r!\r1\r");
        vask::initialize_string_definitions_for_new_map();
        vask::initialize_bitmap_text_for_new_map();
        vask::initialize_shapes_for_new_map();
    }

    void add_font(vask::tag code, const vask::font_source &font)
    {
        std::vector<uint8_t> data = vask::encode_font(font);
        make_tag("font"_tag, code, vask::tag_to_string(code), std::string(data.begin(), data.end()));
    }
    void add_collection(vask::tag code, const vask::collection_contents &contents)
    {
        std::vector<uint8_t> data = vask::encode_collection(contents);
        vask::tag_identifier identifier =
            make_tag(".256"_tag, code, vask::tag_to_string(code), std::string(data.begin(), data.end()));
        vask::set_tag_version(identifier, vask::collection_version);
    }
};
