// The tickets of one activity: each movement, what was left after it, and how far a payment has come.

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
constexpr int kOut = 2, kAtOnce = 4;
constexpr double kDiamondIconScale = 0.8, kIconScale = 0.52, kStatusSize = 22, kStatusWidth = 160, kNote = 40;
constexpr Color kRed{255, 0, 0}, kTextColor{71, 72, 127};

class RecordDetail : public BaseGame {
public:
    explicit RecordDetail(const Json& para) : left_(para["lastMoneyItemId"]) {
        for (const Json& row : para["dataList"]) rows_.push_back(row);
    }

    void onEnter() override {
        load("drawMoney/RecordDetail.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        setVisible("empty", rows_.empty());
        auto view = node<ScrollView>("ScrollView_1");
        const bool money = std::ranges::any_of(rows_, [](const Json& row) { return row["isMoney"].flag(); });
        if (money && !PD::serviceNotice.empty()) {
            AM::showServiceNotice(node<Text>("note"));
            view->setSize({view->width(), view->height() - kNote});
            view->setY(view->y() + kNote / 2);
        }
        const double filled = double(rows_.size()) * node("bg/row")->height();
        AM::fitWindow(node("bg"), view, rows_.empty() ? view->height() : filled);
        view->setInnerSize({view->width(), std::max(view->height(), filled)});
        view->setDraggable(int(rows_.size()) > kAtOnce);
        const int first = std::min(kAtOnce, int(rows_.size()));
        for (int i = 0; i < first; ++i) addRow(i);
        addLater(first);
    }

private:
    void addLater(int index) {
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
        row->setPosition({view->width() / 2, view->innerSize().height - (index + 0.5) * row->height()});
        view->addChild(row);

        const ByName in(row);
        in.setVisible("odd", index % 2 == 0);
        in.setVisible("even", index % 2 == 1);
        in.setText("source", record["ticketSource"].text());
        const bool out = record["opType"].integer() == kOut, money = record["isMoney"].flag();
        in.setText("num", (out ? "-" : "") + record["opNum"].text("0") + (money ? LG::drawMoney::yuan : ""));
        in.node<Text>("num")->setColor(out ? kRed : kTextColor);
        showIcon(in.node<Image>("icon"), money ? Json() : record["itemId"],
                 record["itemId"].integer() == TM::ID_DIAMOND ? kDiamondIconScale : kIconScale, false);
        in.setText("after", record["afNum"].text("0"));
        showIcon(in.node<Image>("after_icon"), left_, 0.5, true);
        in.setText("time", AM::replaceStr(AM::fmSystemTime(record["opTime"].integer() / 1000), " ", "\n"));
        AM::addRichTextWithXml(in.node("status"), record["statusDesc"].text(),
                               {.size = kStatusSize, .color = kTextColor}, {},
                               {.width = kStatusWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    }

    static void showIcon(Image* image, const Json& item, double scale, bool ownScale) {
        if (!image) return;
        const auto icon = AM::getItemIcon(item.integer());
        image->setVisible(icon.has_value());
        if (!icon) return;
        AM::showItemIcon(image, *icon, ownScale ? scale : 1);
        if (!ownScale) image->setScale(scale);
    }

    Json left_;
    std::vector<Json> rows_;
};

Panels::Entry entry("RecordDetail", [](const Json& para) { return make<RecordDetail>(para); });
}  // namespace
