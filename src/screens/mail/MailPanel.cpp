// The mail window. The list is on the left, the chosen mail with its attachments on the right. Choosing a mail marks it
// as read. Requests remember their mail by its key (friends/Mail.h), because the list may have been loaded again when
// the reply comes.

#include <algorithm>
#include <memory>

#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/settings/Version.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Mail.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/mail/Texts.h"

namespace {
constexpr int kPage = 1201401;
// before this server version, the player chooses the items of a chest when claiming its mail
constexpr int kMinVersionWithoutChoice = 193;
constexpr int kMaxRowTitle = 20, kCutRowTitle = 18, kMaxTitle = 40;  // lengths in characters; a Chinese one counts 2
constexpr double kBodySize = 26, kBodyWidth = 712, kBodyMargin = 2, kLineSpacing = 4.3;  // of the mail's text
constexpr double kBodyHeight = 266, kBodyY = 332, kEnvelopeHeight = 297;
constexpr double kAttachmentsHeight = 130;  // room for the attachments in the envelope; without any, the text gets it
constexpr double kFlySeconds = 0.35, kNextMailSeconds = 0.25;  // of the letter from the post box
constexpr double kPostmarkSeconds = 0.12, kPostmarkInterval = 0.12,
                 kPostmarkStartScale = 2.2;  // scale at which the postmark appears
constexpr Vec2 kFlyDistance{560, -150};
constexpr double kDeleteBesideX = 476, kDeleteAloneX = 670;  // x of the delete button, beside the claim button or alone
constexpr Color kTextColor{106, 108, 165}, kChosenTextColor{158, 73, 4}, kClaimedTint{160, 160, 160};

class MailPanel : public BaseGame {
public:
    void onEnter() override {
        load("mail/mailPanel.csb");
        AM::fitBg(node("morning"));
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        native().call(NativeCommand::richtextClickHref, "1");
        onTap("btn_close", [this] { leave(); });
        node("btn_del")->onClick([this] { reqDelMail(); });
        node("btn_get")->onClick([this] { claim(); });
        sample_ = node("item")->detach();
        rows_.build({.host = node("table"), .muted = true},
                    [this](ListCell& cell, const PD::Mail& mail) { updateCellShow(cell, mail); });
        rows_.list()->table().setBounce(false);
        rows_.onClick([this](const PD::Mail&, int index) {
            if (index != shown_) choose(index);
        });
        onOutdated([this] { reload(); });
        choose(0);
        reload(false);
    }
    void onExit() override { native().call(NativeCommand::richtextClickHref, "0"); }

private:
    // --- The list

    // Loads the list. With `keepsMail`, the shown mail stays open, even if new mails now come before it.
    void reload(bool keepsMail = true) {
        auto onLoaded = [this, keepsMail] {
            // Also stays with a mail that the player has chosen since the request.
            const Json openKey = keepsMail || chosen_ > 0 ? mail_.key : Json();
            const auto same = std::ranges::find(PD::mailList, openKey, &PD::Mail::key);
            choose(same == PD::mailList.end() ? chosen_ : int(same - PD::mailList.begin()));
        };
        auto request = [this, onLoaded] { AM::reqMailList(ifValid(this, onLoaded)); };
        loadWithRetry(this, request, {}, [] { return PD::mailsLoaded; });
    }

    // Chooses a mail. An unread one is marked as read first. It is shown when the reply comes, even if that is an
    // error.
    void choose(int index) {
        chosen_ = index;
        shown_ = -1;
        rows_.show(PD::mailList);
        if (size_t(index) >= PD::mailList.size()) return showEmpty(true);
        const PD::Mail& mail = PD::mailList[size_t(index)];
        // a quick second tap would be meant for the previous mail
        node("btn_del")->setFinal(mail.state == PD::Mail::unread);
        if (mail.state != PD::Mail::unread) return showChosen();
        auto onReply = [this, key = mail.key](const Reply& reply) {
            if (!reply.ok()) TipMg::showTip(reply.message());
            PD::setMailState(key, PD::Mail::read);
            if (size_t(chosen_) < PD::mailList.size() && PD::mailList[size_t(chosen_)].key == key) showChosen();
        };
        Machine::requestMsg("mail_read", {{"mail_Key", mail.key}}, ifValid(this, onReply));
    }

    void showChosen() {
        shown_ = chosen_;
        if (mail_.key != PD::mailList[size_t(shown_)].key) playMailFlight();
        mail_ = PD::mailList[size_t(shown_)];
        rows_.show(PD::mailList);
        updateMailDetailShow();
        AM::checkMailReadState();
    }

    // The letter flies out of the post box, and the next one appears in its slot.
    void playMailFlight() {
        auto letter = node("spat");
        letter->stopActions();
        const Vec2 start = flightStart_.value_or(letter->position());
        flightStart_ = start;
        letter->setPosition(start);
        letter->setScale(1);
        letter->setOpacity(255);
        letter->run(Act::sequence({Act::together({Act::ease(Ease::out2, Act::moveBy(kFlySeconds, kFlyDistance)),
                                                  Act::scaleTo(kFlySeconds, 5), Act::fadeOut(kFlySeconds)}),
                                   Act::call([letter = letter.get(), start] {
                                       letter->setPosition(start);
                                       letter->setScale(0.2);
                                   }),
                                   Act::together({Act::fadeIn(kNextMailSeconds),
                                                  Act::ease(Ease::backOut, Act::scaleTo(kNextMailSeconds, 1))})}));
    }

    void updateCellShow(ListCell& cell, const PD::Mail& mail) {
        const bool chosen = cell.idx == shown_, done = mail.isDone();
        const char* background = done ? "mail_listItemBg2.png" : "mail_listItemBg1.png";
        cell.setPicture("bg", chosen ? "mail_listItemBg.png" : background);
        const char* closed = chosen ? "mail_icon_unread1.png" : "mail_icon_unread.png";
        const char* opened = chosen ? "mail_icon_read1.png" : "mail_icon_read.png";
        cell.setPicture("icon", done ? opened : closed);
        cell.setVisible("read", done && !chosen);
        cell.setVisible("gift", mail.hasGoods);
        const bool fits = AM::utf8len(mail.title, true) <= kMaxRowTitle;
        cell.setText("title", AM::fmtStrByte(mail.title, fits ? kMaxRowTitle : kCutRowTitle));
        cell.setText("date", AM::fmSystemTime2(mail.start));
        for (const char* text : {"title", "date"}) cell.node<Text>(text)->setColor(chosen ? kChosenTextColor : Color{});
    }

    // --- The shown mail. The buttons act on it

    void showEmpty(bool empty) {
        setVisible("empty", empty);
        setVisible("detail", !empty);
    }

    void updateMailDetailShow() {
        showEmpty(false);
        setText("bg/detail/title", AM::fmtStrByte(mail_.title, kMaxTitle));
        setText("bg/detail/date", AM::fmSystemTime2(mail_.start) + " - " + AM::fmSystemTime2(mail_.end));
        showBody();
        showItems();
        setVisible("btn_get", mail_.isClaimable());
        node("btn_del")->setX(mail_.isClaimable() ? kDeleteBesideX : kDeleteAloneX);
    }

    void showBody() {
        auto body = node<ScrollView>("body");
        const double extraHeight = mail_.goods.empty() ? kAttachmentsHeight : 0;
        body->removeChildren();
        body->setSize({body->width(), kBodyHeight + extraHeight});
        body->setY(kBodyY - extraHeight);
        auto envelope = node("envelope");
        envelope->setSize({envelope->width(), kEnvelopeHeight - extraHeight});
        RichText* text = AM::addRichTextWithXml(
            body, mail_.content, {.size = kBodySize, .color = kTextColor},
            [](const std::string& url) { shell().openURL(url); },
            {.width = kBodyWidth, .wripMode = RichText::Wrap::letter, .lineSpace = kLineSpacing});
        if (!text) return;
        const double innerHeight = std::max(text->height() + 2 * kBodyMargin, body->height());
        body->setInnerSize({body->width(), innerHeight});
        text->setPosition({0, innerHeight - kBodyMargin});
        body->setPercent({0, 0});
    }

    void showItems() {
        auto list = node<ListView>("goods");
        setVisible("goods", mail_.hasGoods);
        list->clear();
        for (const PD::Mail::Goods& goods : mail_.goods) {
            Ref<Node> slot = sample_->clone();
            slot->setName("goods_" + std::to_string(list->count()));
            list->push(slot);
            const ByName view(slot);
            const bool claimed = mail_.state == PD::Mail::claimed;
            auto icon = view.node<Image>("icon");
            if (const Item* item = GD::items[goods.id])
                view.setPicture("tile", "mail/tile-" + std::to_string(item->quality));
            AM::setItemIcon({.imageView = icon, .itemId = goods.id, .count = goods.num, .ownSkin = true});
            icon->setTint(claimed ? kClaimedTint : Color{});
            view.setVisible("claimed", claimed);
            if (justClaimed_) playPostmark(view.node("claimed"), int(list->count()) - 1);
            view.onTap("touch", [this, id = goods.id] { AM::awardDetails(this, id); });
        }
    }

    // Stamps the claimed items one after another.
    static void playPostmark(CheckedPtr<Node> postmark, int index) {
        postmark->setScale(kPostmarkStartScale);
        postmark->setOpacity(0);
        postmark->run(Act::sequence({Act::wait(index * kPostmarkInterval), Act::fadeIn(0.01),
                                     Act::ease(Ease::in2, Act::scaleTo(kPostmarkSeconds, 1))}));
    }

    void reqDelMail() {
        if (mail_.isClaimable()) return TipMg::showTip(LG::mail::cannotDelMail);
        Machine::claim(node("btn_del"), "mail_delete", {{"mail_Key", mail_.key}},
                       {.apply =
                            [key = mail_.key](const Reply& reply) {
                                if (reply.ok()) PD::removeMail(key);
                            },
                        .show =
                            [this](const Reply& reply) {
                                if (!reply.ok()) {  // the server may have deleted the mail all the same
                                    TipMg::showTip(reply.message());
                                    return reload();
                                }
                                choose(0);
                                rows_.list()->jumpTo(0);
                            }});
    }

    // --- Claiming

    // Collects what the player chooses from the chests of a mail, one chest after another.
    struct ChestClaim {
        Json mailKey;
        std::vector<PD::Mail::Goods> chests;  // those that the player hasn't chosen from yet
        std::string parm;                     // "601,0;601,2": the chest and the index of the choice, for each pick
        bool isComplete = true;               // whether the player has used all chests
    };

    void claim() {
        ChestClaim claim{.mailKey = mail_.key};
        if (MainConfig::gameVersionServer < kMinVersionWithoutChoice) {
            for (const PD::Mail::Goods& goods : mail_.goods) {
                const Item* item = GD::items[goods.id];
                if (item && item->itemTpye == BD::SELF_SELECTED_BOX) claim.chests.push_back(goods);
            }
        }
        if (claim.chests.empty()) receive("mail_receive_rewards", {{"mail_Key", mail_.key}}, true, true);
        else chooseFromChests(std::move(claim));
    }

    void chooseFromChests(ChestClaim claim) {
        if (claim.chests.empty())
            return receive("receive_box_rewards", {{"mail_Key", claim.mailKey}, {"parm", claim.parm}}, claim.isComplete,
                           false);
        const PD::Mail::Goods chest = claim.chests.front();
        claim.chests.erase(claim.chests.begin());
        auto onDecided = [this, claim](const Json& decision) {
            if (!decision.exists()) return;  // the player has closed the window, so nothing is claimed
            ChestClaim nextClaim = claim;
            nextClaim.isComplete &= decision["all"].flag();
            for (const Json& pick : decision["picks"])
                nextClaim.parm += (nextClaim.parm.empty() ? "" : ";") + pick["id"].text() + "," + pick["idx"].text();
            chooseFromChests(std::move(nextClaim));
        };
        const Json para{{"id", chest.id}, {"num", chest.num}, {"parm", chest.parm}};
        if (BaseGame* chooser = Panels::open("SelectedChestPanel", para, this)) chooser->whenDecided(onDecided);
    }

    // Claims a mail. If the claim isn't complete, some chests stay in the mail for a later claim, and only the server
    // knows how many.
    void receive(const std::string& link, Json params, bool isComplete, bool withAnimi) {
        auto onGranted = [key = params["mail_Key"], isComplete, window = Weak<Node>(this)](const Json&) {
            if (isComplete) PD::setMailState(key, PD::Mail::claimed);
            if (::isValid(window)) return;
            AM::checkMailReadState();
            AM::getBagGiftList();
        };
        auto onSuccess = [this, isComplete] {
            willRefreshBag_ = true;
            justClaimed_ = isComplete;
            if (isComplete) choose(chosen_);
            else reload();
            justClaimed_ = false;
        };
        AM::claimAward(
            node("btn_get"), link, std::move(params),
            {.onGranted = onGranted, .onSuccess = onSuccess, .reload = [this] { reload(); }, .withAnimi = withAnimi});
    }

    void leave() {
        if (willRefreshBag_) AM::getBagGiftList();
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
    }

    ListOf<PD::Mail> rows_;
    int chosen_ = 0, shown_ = -1;  // indexes in the list; `shown_` is -1 while the chosen mail is being marked as read
    PD::Mail mail_;                // the shown mail
    Ref<Node> sample_;             // the cell for an attached item
    bool willRefreshBag_ = false, justClaimed_ = false;
    std::optional<Vec2> flightStart_;
};

Panels::Entry entry("MailPanel", [](const Json&) { return make<MailPanel>(); });
}  // namespace
