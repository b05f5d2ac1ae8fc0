// Changes the player's nickname, for diamonds or for free. The server knows the price.

#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Profile.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace LG {
inline constexpr Words pleaseInputAnotherNick = "换一个新昵称吧", nickModifySuccess = "昵称修改成功",
                       nickUnchanged = "昵称还没有改成，再试一次吧";
}

namespace {
constexpr int kPage = 1201301, kChangedPage = 1600103, kMaxNickWidth = 12;
constexpr double kShopDelay = 0.5;

// confirm() turns away names that need no request, then sends the change. Its reply is handled in
// two parts: `apply` updates the player's data, and `show` deals with the window. If it is unknown
// whether an earlier change went through, verifyNick() settles it from a reloaded profile instead
// of sending another.
class ModifyNickNamePanel : public BaseGame {
public:
    void onEnter() override {
        load("modifyNick/modifyNickName.csb");
        AM::nodeAction(node("Image_1"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // Reads the price afresh at each call, because a change of name can alter whether the next
        // one is free.
        auto showPrice = [this] {
            const bool free = PD::user.modifyNickData.isFree;
            setVisible("Text_tipFree", free);
            for (const char* line : {"Node_tipCharge", "Node_haveMoney"}) setVisible(line, !free);
            setText("Text_money", Json(PD::user.modifyNickData.costDiamond).text());
        };
        showPrice();
        listen(TM::UPDATE_NICKNAME, showPrice);
        listen(TM::UPDATE_DIAMOND, [this] { setText("Text_selfOwn", PD::user.diamond_str); });
        setText("Text_selfOwn", PD::user.diamond_str);
        auto field = node<TextField>("TextField_1");
        field->setText(PD::user.nick);
        // While the player types, the text is cut to kMaxNickWidth and written back only if the
        // cut changed something. A field left empty gets the current name again.
        field->onEvent([field = field.get()](TextField::Event event) {
            if (event == TextField::Event::changed)
                if (std::string name = AM::fmtStrByte(field->text(), kMaxNickWidth, true); name != field->text())
                    field->setText(name);
            if (event == TextField::Event::ended && field->text().empty()) field->setText(PD::user.nick);
        });
        for (const char* button : {"Button_close", "Button_cancel"})
            onTap(button, [this] {
                Machine::trackPage(kPage, GPD::TYPE_CLOSE);
                close();
            });
        onTap("Button_confirm", [this] { confirm(); });
    }

private:
    void confirm() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK);
        auto field = node<TextField>("TextField_1");
        const std::string name = field->text();
        // Comes before the other checks, because they compare with PD::user.nick and the price,
        // which may be out of date while the profile is in doubt.
        if (AM::isProfileInDoubt()) return verifyNick(name);
        if (name.empty()) field->setText(PD::user.nick);
        if (name.empty() || name == PD::user.nick) return TipMg::showTip(LG::pleaseInputAnotherNick);
        if (!PD::user.modifyNickData.isFree &&
            AM::isTooExpensive(AM::Money::diamonds, PD::user.modifyNickData.costDiamond)) {
            TipMg::showTip(LG::diamondbuzu);
            // Another tap during the wait repeats the toast but does not open a second shop.
            if (openingShop_) return;
            openingShop_ = true;
            after(kShopDelay, [this] {
                openingShop_ = false;
                Panels::open("ShopPanel", {}, this);
            });
            return;
        }
        // Holds just the name and not the panel, so it does not depend on the window being open.
        auto apply = [name](const Reply& reply) {
            if (!reply.ok()) return;
            Machine::trackPage(kChangedPage, GPD::TYPE_CLICK, "1");
            TipMg::showTip(LG::nickModifySuccess);
            // Takes the amount from the reply rather than from the price shown. A free change,
            // with nothing paid, leaves the diamonds alone.
            if (const double paid = reply.data()["costDiamonds"].number(); paid > 0) PD::setDiamond(-paid, true);
            AM::applyNick(reply.data()["nickname"].text(name));  // the server may have changed the name
        };
        auto show = [this, name](const Reply& reply) {
            // No answer does not mean failure: the server may have changed the name and taken the
            // diamonds. So the profile is asked before the player is told anything.
            if (reply.unanswered()) return verifyNick(name);
            if (reply.ok()) close();
            else TipMg::showTip(reply.message());
        };
        Machine::claim(node("Button_confirm"), "modifyUserInfo", {{"nickname", name}}, {.apply = apply, .show = show});
    }

    // Called when a change got no reply. Loads the profile, and tells the player whether it has the new name.
    void verifyNick(const std::string& wanted) {
        // The comparison has to wait for the reloaded profile, as PD::user.nick may hold the old
        // name until then. If the name is not there, the window stays open for another try.
        AM::reloadProfile(ifValid(this, [this, wanted] {
            const bool done = PD::user.nick == wanted;
            TipMg::showTip(done ? LG::nickModifySuccess : LG::nickUnchanged);
            if (done) close();
        }));
    }

    bool openingShop_ = false;  // while the player reads the toast, before the shop opens
};

Panels::Entry entry("ModifyNickNamePanel", [](const Json&) { return make<ModifyNickNamePanel>(); });
}  // namespace
