// A map's tag store with texts, fonts and collections ready to load.
#pragma once

#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "images/fonts.h"
#include "tests/support/tag_store.h"

#include <string>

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
        dispose_map();
        vask::set_character_layout(0);
    }

    static void start_map(const char *layout = "0")
    {
        // The layout, the ellipsis, what goes before it, where lines break and where not, the language.
        make_tag("stli"_tag, "in#1"_tag, "language", std::string(layout) + "\r...\r ,\r -\r\x82\xA0\r!\r1\r");
        prepare_for_map();
    }

    static void prepare_for_map()
    {
        vask::initialize_string_definitions_for_new_map();
        vask::initialize_bitmap_text_for_new_map();
        vask::initialize_shapes_for_new_map();
    }

    static void dispose_map()
    {
        vask::dispose_fonts();
        vask::dispose_shapes();
        vask::dispose_string_definitions();
    }
};
