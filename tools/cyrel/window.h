// Cyrel's window: a page for each kind of collection.
#pragma once

#include <QWidget>

class QLineEdit;

namespace cyrel {

struct page_description;

class TForm1 : public QWidget {
public:
    TForm1();

private:
    QWidget *make_page(const page_description &page);
    void browse(QLineEdit *path);
    void create_collection(const page_description &page, const std::vector<QLineEdit *> &paths, const QLineEdit *code);

    QString last_created;
};

} // namespace cyrel
