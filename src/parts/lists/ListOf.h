#pragma once
// The usual list: shows a vector of records, each in a copy of the same layout.
//
//     ListOf<Mail> mails;  // a member of the screen
//
//     mails.build({.host = node("list"), .layout = "mail/row.csb"}, [this](ListCell& cell, const Mail& mail) {
//         cell.setText("title", mail.title);
//         cell.onTap("btn_claim", [this, id = mail.id] { claim(id); });
//     });
//     mails.onClick([this](const Mail& mail, int index) { read(mail); });
//     mails.show(std::move(found));  // again after each change; what the player is looking at stays in place
//
// Only the cells in view exist, and they are filled again with other records when the list moves. So set everything
// that differs between records. Play scripts find the third cell as "cell_2", unless its layout has a name of its own.

#include "src/parts/lists/TableViewEx.h"

using ListCell = TableViewCellBase;

struct ListPara {
    Node* host = nullptr;    // the list fills this node and replaces its children
    std::string layout;      // of one cell
    Node* sample = nullptr;  // cells without a layout are copies of this node; by default, of the host's first child
    int columns = 1;
    bool isVertical = true;
    // On a wide screen, the list grows to the right and gets more columns. Only for vertical lists.
    bool fillsWideScreen = false;
    Vec2 gap;                                 // between cells
    double startPadding = 0, endPadding = 0;  // space before the first and after the last cell
    bool selectable = false;                  // a tap selects the cell, which then shows its node "chosen"
    bool muted = false;                       // taps make no sound
    Node* emptyHint = nullptr;                // shown while the list is empty
    Node* window = nullptr;           // the window around the list, which shrinks if there are few rows (AM::fitWindow)
    Node* filler = nullptr;           // a picture beside the host, shown below the rows if they leave enough room
    std::function<void()> onPastEnd;  // called when the player pulls the list past its last row: load the next page
};

// The part of ListOf that doesn't depend on the type of the records. Copies refer to the same list, which lives as long
// as its host.
class RecordList {
public:
    RecordList();
    CheckedPtr<TableViewEx> list() const;  // null before `build` and after the host has gone
    void refresh();                        // fills the cells in view again
    void choose(int index);  // selects a cell and scrolls to it, without calling `onClick`; -1 selects none
    // If the cells don't fill a horizontal list: moves them to its right end, or back to the left. Returns how far they
    // are from the left end.
    double alignRight(bool on);

protected:
    using Fill = std::function<void(ListCell& cell, int index)>;
    void build(ListPara para, Fill fill);
    void setClickHandler(std::function<void(int index)> fn);
    void show(int count, UpdatePara para);

private:
    void fitWindow(int count) const;
    void showRest(int count) const;
    struct Impl;
    std::shared_ptr<Impl> impl_;
};

template <class T>
class ListOf : public RecordList {
public:
    void build(ListPara para, std::function<void(ListCell& cell, const T& record)> fill) {
        RecordList::build(std::move(para), [rows = rows_, fill = std::move(fill)](ListCell& cell, int index) {
            if (size_t(index) >= rows->size()) return;
            T record = (*rows)[size_t(index)];  // a copy, because `fill` may call `show`
            fill(cell, record);
        });
    }
    void onClick(std::function<void(const T& record, int index)> fn) {
        setClickHandler([rows = rows_, fn = std::move(fn)](int index) {
            if (size_t(index) >= rows->size()) return;
            T record = (*rows)[size_t(index)];
            fn(record, index);
        });
    }
    // `para.jumpTo` is the index of a record, also if there are several columns.
    void show(std::vector<T> records, UpdatePara para = {}) {
        *rows_ = std::move(records);
        RecordList::show(int(rows_->size()), std::move(para));
    }
    // After a change, call `refresh`, or `show` if the number of records has changed.
    std::vector<T>& records() { return *rows_; }

private:
    std::shared_ptr<std::vector<T>> rows_ = std::make_shared<std::vector<T>>();
};
