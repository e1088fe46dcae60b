// The editor's few pictures, drawn for screens of any density.
#pragma once

#include <QIcon>
#include <QPixmap>

namespace vask::editor {

enum tree_image {
    local_tag_image,
    installed_tag_image,
    closed_group_image,
    open_group_image,
    closed_group_without_editor_image,
    open_group_without_editor_image,
    number_of_tree_images,
};

QIcon draw_tree_icon(tree_image image);
QIcon get_program_icon();
QPixmap draw_splash(double pixel_ratio);

} // namespace vask::editor
