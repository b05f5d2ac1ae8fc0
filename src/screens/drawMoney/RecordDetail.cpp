// Lists how the player's tickets of a draw have changed, with the status of payments.

#include <algorithm>

#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/drawMoney/Texts.h"

namespace {
// Builds one row for each record in a scroll view whose inner height is fixed beforehand for all
// rows. onEnter() creates the first rows at once, and addLater() adds the others bit by bit, so
// that a long list doesn't delay the opening. addRow() works out a row's place from its index
// alone, so later rows don't move earlier ones. The records come with the para and are shown in
// the given order.
constexpr int kSpent = 2;        // a value of `opType`
constexpr int kInitialRows = 4;  // created when the window opens; the others follow, one in each tick
constexpr double kDiamondIconScale = 0.8, kIconScale = 0.52, kStatusSize = 22, kStatusWidth = 160, kNoteHeight = 40;
constexpr Color kRed{255, 0, 0}, kTextColor{71, 72, 127};

class RecordDetail : public BaseGame {
public:
    explicit RecordDetail(const Json& para) : ticketId_(para["lastMoneyItemId"]) {
        for (const Json& row : para["dataList"]) rows_.push_back(row);
    }

    void onEnter() override {
        load("drawMoney/RecordDetail.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        setVisible("empty", rows_.empty());
        auto view = node<ScrollView>("ScrollView_1");
        // The notice is about payments, so one record with money is enough to show it.
        const bool hasMoney = std::ranges::any_of(rows_, [](const Json& row) { return row["isMoney"].flag(); });
        if (hasMoney && !PD::serviceNotice.empty()) {
            AM::showServiceNotice(node<Text>("note"));
            // Frees 40 units for the note. The view moves by half of that, which keeps its top
            // edge in place if its anchor is in the middle. This has to come before the heights
            // are used below.
            view->setSize({view->width(), view->height() - kNoteHeight});
            view->setY(view->y() + kNoteHeight / 2);
        }
        const double rowsHeight = double(rows_.size()) * node("bg/row")->height();
        // An empty list passes the view's present height, since its rows would give a height of 0.
        AM::fitWindow(node("bg"), view, rows_.empty() ? view->height() : rowsHeight);
        // The inner area is at least as high as the view, because addRow() counts down from its
        // top. Three rows of 80 in a view of 400 thus start at the upper edge and not at 240.
        view->setInnerSize({view->width(), std::max(view->height(), rowsHeight)});
        view->setDraggable(int(rows_.size()) > kInitialRows);
        const int initialRows = std::min(kInitialRows, int(rows_.size()));
        for (int i = 0; i < initialRows; ++i) addRow(i);
        addLater(initialRows);
    }

private:
    void addLater(int index) {
        // Ends the chain after the last row. It also covers lists that onEnter() has already shown
        // completely, and empty ones.
        if (size_t(index) >= rows_.size()) return;
        after(0, [this, index] {
            addRow(index);
            addLater(index + 1);
        });
    }

    void addRow(int index) {
        const Json& record = rows_[size_t(index)];
        auto view = node<ScrollView>("ScrollView_1");
        Ref<Node> row = node("bg/row")->clone();
        row->setName("record_" + std::to_string(index + 1));
        row->setVisible(true);
        // The y axis points up, so the first record gets the highest position. With an inner
        // height of 800 and rows of 100, the centres are at 750, 650 and so on.
        row->setPosition({view->width() / 2, view->innerSize().height - (index + 0.5) * row->height()});
        view->addChild(row);

        const ByName parts(row);
        // The index counts from 0, so the first row has the look named odd.
        parts.setVisible("odd", index % 2 == 0);
        parts.setVisible("even", index % 2 == 1);
        parts.setText("source", record["ticketSource"].text());
        const bool isSpent = record["opType"].integer() == kSpent, isMoney = record["isMoney"].flag();
        parts.setText("num", (isSpent ? "-" : "") + record["opNum"].text("0") + (isMoney ? LG::drawMoney::yuan : ""));
        parts.node<Text>("num")->setColor(isSpent ? kRed : kTextColor);
        // A record of money passes an empty value in place of an item id, as its amount carries
        // the unit yuan instead.
        showIcon(parts.node<Image>("icon"), isMoney ? Json() : record["itemId"],
                 record["itemId"].integer() == TM::ID_DIAMOND ? kDiamondIconScale : kIconScale, false);
        parts.setText("after", record["afNum"].text("0"));
        showIcon(parts.node<Image>("after_icon"), ticketId_, 0.5, true);
        // opTime is in milliseconds. The line break in place of the space puts the text on two
        // lines.
        parts.setText("time", AM::replaceStr(AM::fmSystemTime(record["opTime"].integer() / 1000), " ", "\n"));
        AM::addRichTextWithXml(parts.node("status"), record["statusDesc"].text(),
                               {.size = kStatusSize, .color = kTextColor}, {},
                               {.width = kStatusWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    }

    // The scale is applied in one of two ways: handed to showItemIcon, or set on the image itself.
    // In the second case setScale must come last, to have the final say. An item without an icon
    // hides the image, and a missing image is skipped.
    static void showIcon(Image* image, const Json& item, double scale, bool keepsIconScale) {
        if (!image) return;
        const auto icon = AM::getItemIcon(item.integer());
        image->setVisible(icon.has_value());
        if (!icon) return;
        AM::showItemIcon(image, *icon, keepsIconScale ? scale : 1);
        if (!keepsIconScale) image->setScale(scale);
    }

    Json ticketId_;
    std::vector<Json> rows_;
};

Panels::Entry entry("RecordDetail", [](const Json& para) { return make<RecordDetail>(para); });
}  // namespace
