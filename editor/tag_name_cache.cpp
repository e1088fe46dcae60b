#include "editor/tag_name_cache.h"

#include "editor/tag_data.h"
#include "editor/tag_group_editors.h"

#include <algorithm>

namespace vask::editor {

void CTagNameCache::Initialize()
{
    lists.clear();
    Rebuild("moov"_tag, true); // movies have a list, but no entry among the groups
}

const tag_name_list *CTagNameCache::Find(tag group) const
{
    const auto found = lists.find(group);
    return found == lists.end() ? nullptr : &found->second;
}

void CTagNameCache::Rebuild(tag group, bool force)
{
    const tag_group_editor *entry = find_tag_group_editor(group);
    if (!force && !(entry && entry->flags & group_has_name_list))
        return;
    tag_name_list &list = lists[group] = {no_tag_entry};
    for (const tag_identifier identifier : list_all_tags_of_group(group))
        list.push_back({get_tag_subgroup(identifier), get_tag_name(identifier)});
    std::ranges::sort(list.begin() + 1, list.end(), {}, &tag_name_entry::name);
}

CTagNameCache &GetNameCache()
{
    static CTagNameCache cache;
    return cache;
}

} // namespace vask::editor
