#pragma once
// The usual list: these records, each in such a layout, filled so.
//
//     ListOf<Mail> mails;  // a member of the screen
//
//     mails.build({.host = node("list"), .layout = "mail/row.csb"}, [this](ListCell& cell, const Mail& mail) {
//         cell.setText("title", mail.title);
//         cell.onTap("btn_claim", [this, id = mail.id] { claim(id); });
//     });
//     mails.onClick([this](const Mail& mail, int index) { read(mail); });
//     mails.show(std::move(found));  // again at each change: what is in view stays there
//
// Only the cells in view exist, so a list may be long, and a cell is filled again and again: a fill sets all that
// differs. In play scripts the third cell is "cell_2", unless its layout has a name of its own.

#include "src/parts/lists/TableViewEx.h"

using ListCell = TableViewCellBase;

struct ListPara {
    Node* host = nullptr;    // the list fills it and replaces what stands in it
    std::string layout;      // of one cell, or
    Node* sample = nullptr;  // a node that they are copies of; without one it is the first thing in the host
    int columns = 1;
    bool isVertical = true;
    bool fillsWideScreen = false;  // on a wide screen it goes on to the right, with more columns or more room between
    Vec2 gap;                      // between cells
    double first = 0, last = 0;    // space before the first and after the last one
    bool selectable = false;       // a tap chooses the cell, which shows its node "chosen"
    bool muted = false;            // a tap makes no sound
    Node* empty = nullptr;         // shown while there is nothing to list
    Node* window = nullptr;        // around it: as low as the rows allow
    Node* rest = nullptr;          // beside the host: shown where few rows leave room for it below them
    std::function<void()> onPastEnd;  // the player has pulled it past its last row: time for the next page
};

// What ListOf does whatever it lists. A handle: copies stand for the same list, which lives as long as its host.
class RecordList {
public:
    RecordList();
    CheckedPtr<TableViewEx> list() const;  // nothing before `build`, or without a host
    void refresh();                        // fills the cells in view again
    void choose(int index);                // and brings it into view. -1: none. Calls nobody
    // Cells that don't fill a horizontal list stand at its right end, or as usual at the left one. So far they moved.
    double alignRight(bool on);

protected:
    using Fill = std::function<void(ListCell& cell, int index)>;
    void build(ListPara para, Fill fill);
    void whenClicked(std::function<void(int index)> fn);
    void show(int count, UpdatePara para);

private:
    void fitWindow(int count) const;
    void showRest(int count) const;
    struct Body;
    std::shared_ptr<Body> body_;
};

template <class T>
class ListOf : public RecordList {
public:
    void build(ListPara para, std::function<void(ListCell& cell, const T& record)> fill) {
        RecordList::build(std::move(para), [rows = rows_, fill = std::move(fill)](ListCell& cell, int index) {
            if (size_t(index) >= rows->size()) return;
            T record = (*rows)[size_t(index)];  // its own: the fill may show other records
            fill(cell, record);
        });
    }
    void onClick(std::function<void(const T& record, int index)> fn) {
        whenClicked([rows = rows_, fn = std::move(fn)](int index) {
            if (size_t(index) >= rows->size()) return;
            T record = (*rows)[size_t(index)];
            fn(record, index);
        });
    }
    // `jumpTo` is the index of a record.
    void show(std::vector<T> records, UpdatePara para = {}) {
        *rows_ = std::move(records);
        RecordList::show(int(rows_->size()), std::move(para));
    }
    std::vector<T>& records() { return *rows_; }  // after a change: `refresh`, or `show` when their number has changed

private:
    std::shared_ptr<std::vector<T>> rows_ = std::make_shared<std::vector<T>>();
};
