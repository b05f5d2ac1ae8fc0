// Shows other games in a row. A tap opens the download page of a game on the phone.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/start/Switches.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
constexpr int kPage = 1601201, kLandscape = 2;
constexpr double kGap = 38, kSnakeScale = 1.05;

class MoreGamePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("moreGame/moreGame.csb");
        AM::setPos(node("Node_leftTop"), {-1, 1});
        onTap("Button_back", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        showSnakeAt(node("snake"), PD::user.skinID, kSnakeScale);
        auto list = node<ListView>("ListView_1");
        // Plays on the list's full width, as setSize runs before the width is compared with the
        // cards below.
        AM::setSize(list, 3, {2, 2});
        list->setBounce(false);
        for (const Json& game : PD::moreGameData["games"]) games_.push_back(game);
        // Must be taken before any card is added, since from then on the name Image_item would
        // match the copies too.
        sample_ = node("Image_item").get();
        const double width = sample_->width();
        // Counts up until the cards and their gaps reach across the list. With cards 200 wide and
        // a list of 1000, four cards take 4 * 238 + 38 = 990, so a fifth is added; two games then
        // get three empty cards. More games than that keep their own count.
        size_t count = games_.size();
        while (double(count) * (width + kGap) + kGap < list->width()) ++count;
        cards_.show(list, int(count), [this](int index) { addCard(size_t(index)); });
    }

private:
    // Adds the card of a game, or an empty card, which fills the rest of the screen.
    void addCard(size_t index) {
        Ref<Node> card = sample_->clone();
        card->setVisible(true);
        // Indexes past the last game belong to filler cards. They ignore taps, show the "soon"
        // sign and are never passed to fill, which would read beyond games_.
        card->setTouchEnabled(index < games_.size());
        ByName(card).setVisible("soon", index >= games_.size());
        if (index < games_.size()) fill(card.get(), games_[index]);
        node<ListView>("ListView_1")->push(card);
    }

    static void fill(Node* card, const Json& game) {
        auto image = ByName(card).node<Image>("picture");
        Skeleton* spinner = AM::addSpine(card, "spine/loading/ggloading");
        // The picture may arrive after the card and its spinner are gone, so the callback holds
        // the spinner weakly and checks it first.
        auto onLoaded = [spinner = Weak<Node>(spinner)] {
            if (::isValid(spinner)) spinner->remove();
        };
        const bool isCached = AM::loadImage(image, game["icon"].text(), {}, onLoaded);
        // A cached picture needs no waiting sign. Otherwise the spinner turns until onLoaded
        // removes it.
        if (isCached && spinner) spinner->setVisible(false);
        // The game is captured by value, so the tap doesn't depend on the reference passed to
        // fill.
        card->onClick([game] {
            AM::playSound(TM::CLICK_BUT);
            Machine::trackPage(kPage, GPD::TYPE_CLICK, game["name"].text());
            AM::openDownloadPage(
                {.app_link = game["url"].text(), .landscape = game["show_type"].integer() == kLandscape});
        });
    }

    // Filled before the cards are built, because addCard finds a card's game by its index here.
    std::vector<Json> games_;
    Weak<Node> sample_;  // kept, because the cards are copies with the same name
    OneByOne cards_;
};

Panels::Entry entry("MoreGamePanel", [](const Json&) { return make<MoreGamePanel>(); });
}  // namespace
