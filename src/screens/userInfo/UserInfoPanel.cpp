// A player's profile: tabs at the left, and the chosen tab's page beside them. A page is created when its tab is first
// chosen.

#include <algorithm>
#include <array>

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/FamilyService.h"
#include "src/features/shop/Catalogues.h"
#include "src/features/start/Switches.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/ProfileWindow.h"
#include "src/screens/userInfo/Texts.h"
#include "src/screens/userInfo/Titles.h"

namespace {
constexpr int kExchangePage = 1616001, kRelationPage = 1601013;
constexpr int kDismissQuestion = 10035;  // text id in the table Language
struct Tab {
    const char *page, *scene;  // `scene` is the picture behind the page
};
constexpr std::array<Tab, 5> kPages{{{"HomePage", "profile/theatre"},
                                     {"PhotoPanel", "album/room"},
                                     {"HonorPage", "honours/hall"},
                                     {"SkinPanel", "honours/closet"},
                                     {"RelationPanel", "relationmap/scene"}}};
// Tabs count from 1, so tab 5 is kPages[4], the RelationPanel. These numbers must be adapted when
// kPages is reordered, and so must the nodes tab_1 to tab_5 in the layout.
constexpr int kHome = 1, kRelations = 5;
// SkinPanel looks in the cache under the same skin link. If the two strings differed, it would
// miss the reply fetched here.
constexpr const char *kRecordLinks[] = {"team_pattern", "devour_pattern", "endless_pattern", "survival_pattern"},
                     *kSkinLink = "userinfo_skin_list", *kFriendLink = "ucenter_friends";
constexpr int64_t kStarTitle = 42151;  // has its own sign above the page
constexpr const char* kStarSign = "spine/userinfo/chenghao/title_jiemianAll_999999";
constexpr double kSignFallDistance = 200, kSignSeconds = 0.15, kCurtainSeconds = 0.5;
// The width of the backdrop picture, and the distance from its middle to the curtain at the left.
constexpr double kBackdropWidth = 1634, kCurtainDistance = 579;

// Besides switching pages, the window is the store that its pages share. requestData puts
// successful replies into the cache, and a page either reads them with cachedReply or is called
// through whenLoaded, whichever side is ready first.
class UserInfoPanel : public ProfileWindow {
public:
    explicit UserInfoPanel(const Json& para)
        : accid_(para["accid"].text(PD::user.accid)), fromFamily_(para["showFamilyBtn"].flag()) {}

    void onEnter() override {
        load("userinfo/userinfo/UserInfo.csb");
        AM::setPos(node("btn_close"), {1, 1});
        AM::setPos(node("titleSign"), {1, 0});
        alignWithCurtain();
        for (int tab = kHome; tab <= int(kPages.size()); ++tab) onTap(nameOf(tab), [this, tab] { choose(tab); });
        // The home page is created before the requests below are sent, so it can't count on
        // finding their replies in the cache when it opens.
        choose(kHome);
        openCurtain();

        // The button for exchange codes needs both the player's own profile and the switch. Its
        // showing is tracked only if it is really visible.
        const bool exchange = accid_ == PD::user.accid && PD::showExchangeCodeBtn;
        setVisible("exchangeCode", exchange);
        if (exchange) Machine::trackPage(kExchangePage, GPD::TYPE_SHOW);
        onTap("exchangeCode", [this] {
            Machine::trackPage(kExchangePage, GPD::TYPE_CLICK);
            Panels::open("ExchangeCodeInput", {}, this);
        });
        setVisible("familyQuit", fromFamily_);
        onTap("familyQuit", [this] { askToDismiss(); });
        onTap("btn_close", [this] {
            if (chosen_ == kRelations) Machine::trackPage(kRelationPage, GPD::TYPE_CLOSE);
            if (Machine::IsAndroid())
                Machine::requestMsg("closeSelectPicture", Json::object(), {}, {.withAnimi = false});
            close();
        });
        listen(TM::UPDATE_REMOVE_USERINFO, [this] { remove(); });
        listenToTitles();
        auto onReply = [this](const Reply& reply) {
            if (reply.ok()) nickname_ = reply.data()["nickname"].text();
        };
        Machine::requestMsg("centIndex", {{"_accid", accid_}}, ifValid(this, onReply));
        requestRecords();
        requestData(kSkinLink, "oaccid");
        requestData(kFriendLink, "other_accid");
        if (accid_ == PD::user.accid) AM::getBagGiftList();
    }

    void requestRecords() override {
        // Links that already have a reply are skipped, so calling this again only asks for the
        // records that are still missing, for example after a failed request.
        for (const char* link : kRecordLinks)
            if (!cachedReply(link).exists()) requestData(link, "_accid");
    }

private:
    // Shows a curtain over the whole window, which opens at once. The window can be used meanwhile.
    void openCurtain() {
        // Each drape covers half of the screen. On a stage 1600 wide it is 800 wide, starts with
        // its middle 400 from the centre and ends 1200 from it, so that its inner edge has just
        // reached the edge of the screen.
        const Size half{Stage::size().width / 2, Stage::size().height};
        for (int side : {-1, 1}) {
            auto* drape = add<Image>("profile/drape");
            drape->setOrder(1);
            drape->setSize(half);
            // One picture serves both sides: the left drape (side -1) keeps its scale of 1, the
            // right one is mirrored by -1.
            drape->setScale(-side, 1);
            drape->setPosition(Stage::centre() + Vec2{side * half.width / 2, 0});
            drape->run(Act::sequence(
                {Act::ease(Ease::in2, Act::moveBy(kCurtainSeconds, {side * half.width, 0})), Act::removeSelf()}));
        }
    }

    // On very wide screens, the backdrop is stretched, and its curtain moves to the left. The buttons on it move, too.
    void alignWithCurtain() {
        // Up to a stage width of 1634 the distance is 0 and the buttons keep their places. At
        // 2451, which is 1.5 times as wide, they move 0.5 * 579 = 289.5 to the left.
        const double distance = std::max(0.0, Stage::size().width / kBackdropWidth - 1) * kCurtainDistance;
        for (const char* button : {"scrollLeft", "exchangeCode", "familyQuit"})
            AM::setPos(node(button), {}, {-distance, 0});
    }

    static std::string nameOf(int tab) { return "tab_" + std::to_string(tab); }

    void requestData(const std::string& link, const char* accidField) {
        // `link` is captured by value, since the reply comes after the caller's string may be
        // gone. Only a failure of the friends request is shown to the player; the others fail
        // silently, and their links stay out of the cache.
        auto onReply = [this, link](const Reply& reply) {
            if (reply.ok()) storeReply(link, reply.data());
            else if (link == kFriendLink) TipMg::showTip(reply.message());
        };
        Machine::requestMsg(link, {{accidField, accid_}}, ifValid(this, onReply), {.withAnimi = false});
    }

    void listenToTitles() {
        whenLoaded(this, "centIndex", [this](const Json& card) { showSign(card["showList"]); });
        // This event carries a list of titles but no player, and it concerns the user's own
        // titles. It must not change the sign on somebody else's profile.
        listen(TM::UPDATE_TITLE, [this](const Event& event) {
            if (accid_ == PD::user.accid) showSign(event.value);
        });
        listen(TM::UPDATE_TITLE_EFF, [this](const Event& event) {
            // Here the event names the player, so the scene can play on any profile that shows
            // this player.
            if (event.value["accid"].text() == accid_)
                playTitleScene(event.value["titleId"].integer(), node("titleSky"), node("titleSign"));
        });
    }
    void showSign(const Json& titles) {
        auto sign = node("titleChl");
        const bool hasStar =
            std::ranges::any_of(titles, [](const Json& title) { return title["id"].integer() == kStarTitle; });
        // The node's children serve as the state: a child means that the sign hangs. If that
        // already fits the titles, nothing is done, so a repeated update doesn't let the sign fall
        // again.
        if (hasStar == !sign->children().empty()) return;
        sign->removeChildren();
        // The sign starts 200 above its place, and the action below drops it by the same distance.
        // Both must use the same constant for it to land at 0.
        Skeleton* star = hasStar ? AM::addSpine(sign, kStarSign, {.pos = Vec2{0, kSignFallDistance}}) : nullptr;
        if (star) star->run(Act::moveBy(kSignSeconds, {0, -kSignFallDistance}));
    }

    void choose(int tab) {
        if (tab == chosen_) return;
        // A reference into pages_, so that the page opened on the next line is kept there and
        // found again at the next choice.
        BaseGame*& page = pages_[size_t(tab) - 1];
        if (!page) page = Panels::open(kPages[size_t(tab) - 1].page, {{"accid", accid_}}, this);
        // chosen_ is still unchanged here, so the former tab stays selected with its page, and
        // another tap on this tab tries to open it again.
        if (!page) return;  // a toast has said that the page isn't available yet
        chosen_ = tab;
        setPicture("theatre", kPages[size_t(tab) - 1].scene);
        setVisible("titleChl", tab == kHome);
        AM::addSpine(node(nameOf(tab)), "spine/rank/wjms_kuang", {.loop = false, .autoRemove = true});
        // Pages that were opened earlier are only hidden, so they keep their state until their tab
        // is chosen again.
        for (int i = kHome; i <= int(kPages.size()); ++i) {
            node(nameOf(i))->child("sel")->setVisible(i == tab);
            if (BaseGame* otherPage = pages_[size_t(i) - 1]) otherPage->setVisible(i == tab);
        }
    }

    void askToDismiss() {
        // The nickname is escaped because the dialog's text may contain markup, and signs in a
        // name must not be read as such. Until the profile's reply has come, the name is empty. A
        // text without %s is shown unchanged.
        std::string question = AM::setLanguage(kDismissQuestion);
        if (const size_t name = question.find("%s"); name != std::string::npos)
            question.replace(name, 2, RichText::escaped(nickname_));
        DialogMg::showDialog(question, {.showType = DialogMg::custom,
                                        .func = [accid = accid_] { FamilyService::c2sFamilyKickOut(accid); },
                                        .cancelText = LG::userinfoTip::thinkAgain,
                                        .showClose = true});
    }

    const std::string accid_;
    const bool fromFamily_;  // opened from the family by a player who may dismiss this one
    std::string nickname_;
    // 0 stands for no tab. It differs from kHome, so the first choose(kHome) isn't dismissed as a
    // repeated choice.
    int chosen_ = 0;
    std::array<BaseGame*, kPages.size()> pages_{};  // null: not chosen yet
};

Panels::Entry entry("UserInfoPanel", [](const Json& para) { return make<UserInfoPanel>(para); });
}  // namespace

// A link without a reply yields a shared empty value, so callers test the result with exists().
// Looking up doesn't add an entry to the cache.
const Json& ProfileWindow::cachedReply(const std::string& link) const {
    static const Json missing{};
    auto found = cachedReplies_.find(link);
    return found == cachedReplies_.end() ? missing : found->second;
}

void ProfileWindow::storeReply(const std::string& link, const Json& data) {
    // Stored before the listeners run, so that a listener that calls cachedReply already gets the
    // new data. A later reply for the same link replaces the earlier one and calls the listeners
    // again.
    cachedReplies_[link] = data;
    const auto [first, last] = listeners_.equal_range(link);
    for (auto listener = first; listener != last; ++listener) listener->second(data);
}

void ProfileWindow::whenLoaded(Node* page, const std::string& link, std::function<void(const Json& data)> fn) {
    // A reply that is already there is handed over at once, and `fn` is registered in any case for
    // later ones. It can therefore run several times and should replace what it showed, not add to
    // it. This call must stay before the next line, which moves `fn` away.
    if (const Json& data = cachedReply(link); data.exists()) fn(data);
    listeners_.emplace(link, ifValid(page, std::move(fn)));
}
