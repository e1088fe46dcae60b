// The tree of a data file's groups and their tags.
#pragma once

#include "tools/zirnel/catalogue.h"

#include <QTreeWidget>

namespace zirnel {

class CZirnelView : public QTreeWidget {
public:
    explicit CZirnelView(const CZirnelDoc &document);

    void fill_tag_tree();                             // after every change of the document
    const vask::tag_header *get_selected_tag() const; // null for a group
    void OnExtract();

private:
    const CZirnelDoc &document;
};

} // namespace zirnel
