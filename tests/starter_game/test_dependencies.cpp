#include "definitions/definition_groups.h"
#include "tag_files/tag_files.h"
#include "tests/starter_game/started_game.h"

#include <set>

namespace {

void check_dependency(tag group_tag, tag subgroup, const int16_t *index)
{
    const definition_group *group = find_definition_group(group_tag);
    ASSERT_NE(group, nullptr) << tag_to_string(group_tag);
    if (subgroup == no_tag)
        return;
    SCOPED_TRACE(std::string(group->name) + " " + tag_to_string(subgroup));
    EXPECT_NE(find_tag(group_tag, subgroup), no_tag_identifier);
    if (*index != NONE) { // some are loaded on first use
        EXPECT_EQ(get_definition_subgroup(*group, *index), subgroup);
    }
    add_dependency(group_tag, subgroup);
}

TEST_F(starter_game, its_definitions_list_the_tags_that_they_have_loaded)
{
    allocate_dependency_list();
    for (const tag map : {first_map, "l2"_tag, "l3"_tag}) {
        start_map(map);
        for (int16_t number = 0; get_definition_group(number); ++number) {
            definition_group &group = *get_definition_group(number);
            SCOPED_TRACE(group.name);
            for (int16_t index = 0; index < group.count; ++index)
                if (group.is_usable(index))
                    group.list_dependencies(index, check_dependency);
        }
    }
    std::set<tag> groups;
    for (int16_t index = 0; index < count_dependencies(); ++index)
        groups.insert(get_dependency(index).group_tag);
    dispose_dependency_list();
    for (const tag group : {".256"_tag, "core"_tag, "font"_tag, "medi"_tag, "mons"_tag, "obje"_tag, "prgr"_tag, "proj"_tag,
             "soun"_tag, "stli"_tag})
        EXPECT_TRUE(groups.contains(group)) << tag_to_string(group);
}

} // namespace
