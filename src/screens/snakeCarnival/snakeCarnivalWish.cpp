// The wishing pool. Each day, the player has a few free wishes for goods that he would like to see in the carnival.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// Changing kColumns changes the number of rows and the positions in loadData, which are both
// derived from it.
constexpr int kColumns = 4, kStillRows = 2;  // kStillRows: rows that fit without scrolling
// kGap widens each column only, while kMargin is kept free above the first row and below the last.
constexpr double kGap = 20, kMargin = 10;
constexpr double kDipSeconds = 0.12, kRiseSeconds = 0.35, kDipScale = 0.8;
constexpr Color kWishedName{138, 74, 10};

// Shows the goods as a grid of cells cloned from Image_base. loadData keeps the goods and the
// day's numbers in members. After a successful wish, these and the tapped cell are updated on the
// spot, without loading the page again.
class Wishes : public CarnivalPage {
public:
    Wishes() { setName("snakeCarnivalWish"); }

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalWish.csb");
        const Size gap = AM::getGapSize();
        node("edge")->setPosition({gap.width, gap.height});
        // Gives the list the additional height of the screen. If the node is anchored at its
        // centre, moving it down by half of that height keeps the upper edge in place and lowers
        // only the bottom.
        auto list = node("ScrollView_1");
        list->setSize({list->width(), list->height() + gap.height});
        list->setY(list->y() - gap.height / 2);
        // Stands until loadData brings the real number.
        setText("Text_todayTimes", AM::formatText(LG::carnival::wishNumberTip, {0}));
    }

    void loadData(const Json& data) override {
        // Data without goods leave the page as it is.
        if (!data["wishGoods"].isSet()) return;
        goods_ = data["wishGoods"];
        maxWishes_ = data["totalWish"].integer();
        madeWishes_ = data["dailyWish"].integer();
        setText("Text_times",
                AM::getDate(data["beginTime"].integer()) + "-" + AM::getDate(data["exchangeTime"].integer()));
        setText("Text_qiTime", data["cycle"].text() + "期");
        showLeft();

        auto view = node<ScrollView>("ScrollView_1");
        const Size cell{node("Image_base")->width() + kGap, node("Image_base")->height()};
        // Rounds up: 8 goods give 11 / 4 = 2 rows, 9 give 12 / 4 = 3, and none give 0.
        const int rows = (int(goods_.size()) + kColumns - 1) / kColumns;
        // The inner height is at least that of the view, so a few goods still start at the upper
        // edge.
        view->setInnerSize({view->width(), std::max(view->height(), rows * cell.height + 2 * kMargin)});
        view->setDraggable(rows > kStillRows);
        view->setScrollBarVisible(rows > kStillRows);
        // The callback holds `view` and `cell` by value and reads the goods from the member, so it
        // needs none of the local variables here once loadData has returned.
        cells_.show(view, int(goods_.size()), [this, view, cell](int i) {
            Ref<Node> copy = node("Image_base")->clone();
            copy->setName("item_" + std::to_string(i + 1));
            copy->setVisible(true);
            // The 0.5 leads to the middle of the cell, and y counts from the bottom. Good 5 is in
            // column 1 and row 1, so it goes to 1.5 cell widths from the left and 1.5 cell heights
            // below the upper margin. The integer division i / kColumns is intended.
            copy->setPosition({cell.width * (i % kColumns + 0.5),
                               view->innerSize().height - kMargin - cell.height * (i / kColumns + 0.5)});
            view->addChild(copy);
            showProduct(copy, i);
        });
    }

private:
    // Zero or less means that no wish is left; the callers test for both.
    int64_t left() const { return maxWishes_ - madeWishes_; }

    // Outside the running state the line tells why no wish can be made, and no count is sent to
    // the listeners.
    void showLeft() {
        const int state = PD::carnival.state;
        if (state != Carnival::running)
            return setText("Text_todayTimes",
                           state == Carnival::closed ? LG::carnival::activeClosed : LG::carnival::activeOver);
        setText("Text_todayTimes",
                left() > 0 ? AM::formatText(LG::carnival::wishNumberTip, {left()}) : LG::carnival::haveNoWishTimes);
        Events::dispatch(TM::UPDATE_WISH_COUNT, left());
    }

    // `index` counts from 0 in goods_. Without a picture address, the image of the template stays.
    void showProduct(Node* cell, int index) {
        const Json& product = goods_[index];
        const ByName view(cell);
        view.setText("Text_name", product["name"].text());
        view.setText("Text_count", product["totalWish"].text("0"));
        if (const std::string picture = product["picUrl"].text(); !picture.empty())
            AM::loadImage(view.node<Image>("Image_icon"), picture);
        if (product["isWish"].integer() == 1) showWished(view);
        cell->onClick([this, cell, index] { wish(cell, index); });
    }

    // Serves goods wished for earlier as well as one just wished for. The animation is added only
    // to an empty bottle, so a second call does not stack another one on it.
    static void showWished(const ByName& view) {
        view.setVisible("bubble", false);
        view.setVisible("wished", true);
        view.node<Text>("Text_name")->setOutline(kWishedName, 3.5);
        view.node<CheckBox>("CheckBox_1")->setTicked(true);
        if (auto bottle = view.node("bottle"); bottle->children().empty())
            AM::addSpine(bottle, "spine/snakeCarnival/tx_ssxy_pingzi");
    }

    void wish(Node* cell, int index) {
        const int state = PD::carnival.state;
        if (state != Carnival::running)
            return TipMg::showTip(state == Carnival::closed ? LG::carnival::activeClosed
                                                            : LG::carnival::activeOverAndExchange);
        // No tip is needed here, as showLeft has already put the message into Text_todayTimes.
        if (left() <= 0) return;
        auto show = [this, cell, index](const Reply& reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                if (reply.unanswered())  // the wish may have been made nevertheless
                    SnakeCarnival::of(this)->loadPage(SnakeCarnival::wish);
                return;
            }
            TipMg::showTip(LG::carnival::thankForWish);
            // The stored good and the day's count are raised together with the texts. With 3
            // wishes a day and 1 made, left() falls from 2 to 1, and showLeft below must come
            // after that to show it.
            Json& product = goods_.item(index);
            product.addTo("totalWish", 1);
            ++madeWishes_;
            const ByName view(cell);
            view.setText("Text_count", product["totalWish"].text());
            showWished(view);
            cell->run(Act::sequence(
                {Act::scaleTo(kDipSeconds, kDipScale), Act::ease(Ease::backOut, Act::scaleTo(kRiseSeconds, 1))}));
            showLeft();
        };
        // The whole list is named for disabling, not just the tapped cell, because left() does not
        // count a wish until its reply has come.
        Machine::claim(cell, "carnival_makeWish", {{"propId", goods_[index]["propId"]}},
                       {.show = show, .alsoDisabled = node("ScrollView_1")});
    }

    // The goods as received, except that wish() raises totalWish in them.
    Json goods_;
    int64_t maxWishes_ = 0, madeWishes_ = 0;  // numbers for today
    OneByOne cells_;
};
}  // namespace

Ref<CarnivalPage> makeCarnivalWishes() { return make<Wishes>(); }
