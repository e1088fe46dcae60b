// The names of a group's tags, sorted, for the combo boxes that choose one.
#pragma once

#include "cseries/codes.h"

#include <map>
#include <string>
#include <vector>

namespace vask::editor {

struct tag_name_entry {
    tag subgroup;
    std::string name; // in the game's characters
};
using tag_name_list = std::vector<tag_name_entry>; // "No Tag" first

inline const tag_name_entry no_tag_entry = {no_tag, "No Tag"};

// A list shows the store as it was at its last Rebuild.
class CTagNameCache {
public:
    void Initialize();
    const tag_name_list *Find(tag group) const; // null: none was built
    void Rebuild(tag group, bool force);        // unforced, only for the groups that keep a list

private:
    std::map<tag, tag_name_list> lists;
};

CTagNameCache &GetNameCache();

} // namespace vask::editor
