// The window in which players change their avatar, name, place, age and gender. Further windows confirm a change of
// gender and show another player's avatar.

#include <algorithm>

#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Profile.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr int kPage = 1600103;
constexpr int kNameWidth = 12, kCityWidth = 22;  // a Chinese character counts 2
constexpr int kMale = 1, kFemale = 2;
constexpr double kShopDelay = 0.5, kLargeAvatarSize = 480;

void trackChange(const char* what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, what); }
// Passes the cost on with its sign turned, so a costDiamonds of 50 goes in as -50. A reply without
// the field leaves the diamonds alone, so callers can hand over a reply whether or not the change
// was free.
void chargeDiamonds(const Json& data) {
    if (data.has("costDiamonds")) PD::setDiamond(-data["costDiamonds"].number(), true);
}

// The buttons open further windows or start a request and wait for no result. What those change is
// kept in PD::user, and show() draws it again when one of the TM::UPDATE events arrives.
class ModifyUserInfoPanel : public BaseGame {
public:
    void onEnter() override {
        load("userinfo/homePage/modifyUserInfo.csb");
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        onTap("btn_close", [this] { close(); });
        onTap("btn_head", [this] { Panels::open("ChangeHeadPanel", {}, this); });
        onTap("btn_nick", [this] { Panels::open("ModifyNickNamePanel", {}, this); });
        onTap("btn_city", [this] { chooseCity(); });
        // show() disables the button of the player's present gender, so a tap comes from the other
        // one and the window is opened with the gender to change to.
        for (int sex : {kMale, kFemale})
            onTap("sex_" + std::to_string(sex), [this, sex] {
                Panels::open("ModifyGenderPanel", {{"isBoy", sex == kMale}}, this);
            });
        // Typing only cleans the text. The age is saved when editing ends, so a half-typed number
        // is not sent.
        node<TextField>("age")->onEvent([this](TextField::Event event) {
            if (event == TextField::Event::changed) keepDigits();
            if (event == TextField::Event::ended) saveAge();
        });
        for (const char* change :
             {TM::UPDATE_HEAD, TM::UPDATE_HEAD_BOX, TM::UPDATE_NICKNAME, TM::UPDATE_PROVINCE_CITY, TM::UPDATE_SEX})
            listen(change, [this] { show(); });
        // Set once here and not in show(), because show() also runs on a new avatar or name and
        // would then overwrite an age that the player is typing.
        node<TextField>("age")->setText(std::to_string(PD::user.age));
        show();
    }

private:
    void show() {
        AM::addHead(node("head"), PD::user.headUrl, {.isClip = true, .clipSize = node("head")->width()});
        AM::addHeadBox(node("head"), PD::user.picFrameId, node("head")->width());
        // A width of 12 has room for six Chinese characters, and the 22 of the next line for
        // eleven, counting the space between province and city as well.
        setText("nick", AM::fmtStrByte(PD::user.nick, kNameWidth));
        setText("city", AM::fmtStrByte(PD::user.province + " " + PD::user.city, kCityWidth));
        for (int sex : {kMale, kFemale}) {
            auto button = node("sex_" + std::to_string(sex));
            button->child("sel")->setVisible(sex == PD::user.sex);
            button->setTouchEnabled(sex != PD::user.sex);
        }
    }

    // Two requests follow one another: the first lets the player choose a place, the second saves
    // it. PD::user gets the new place only after the second has succeeded, so a refused change
    // leaves the old one on display.
    void chooseCity() {
        auto onChosen = [](const Reply& reply) {
            const std::string province = reply["province"].text(), city = reply["city"].text();
            if (province.empty() || city.empty()) return;
            // Province and city are captured as copies because the first reply need not exist any
            // more when the second arrives. This callback does not touch the window, so it needs
            // no ifValid.
            AM::modifyUserInfo({.province = province, .city = city}, [province, city](const Reply& changeReply) {
                if (!changeReply.ok()) return TipMg::showTip(changeReply.message());
                trackChange("2");
                TipMg::showTip(LG::locationModifySuccess);
                PD::setProvinceAndCity(province, city);
            });
        };
        Machine::requestMsg("selectCity", {}, ifValid(this, onChosen));
    }

    // Removes everything but digits, then leading zeros: "0a07" becomes "007" and then "7". A text
    // without any digit is left as it is, and saveAge() rejects it later.
    void keepDigits() {
        auto field = node<TextField>("age");
        std::string digits = field->text();
        std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
        if (digits.empty()) return;
        // At least one digit stays. For "000" the search finds nothing and returns the largest
        // size_t, so the minimum is 2 and "0" remains.
        digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size() - 1));
        if (digits != field->text()) field->setText(digits);
    }
    void saveAge() {
        auto field = node<TextField>("age");
        const std::string text = field->text();
        // all_of is true for an empty text, so that case needs its own test. Together the two
        // tests make sure that std::stoi gets a number and does not throw.
        if (text.empty() || !std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; })) {
            TipMg::showTip(LG::ageCannotBeNil);
            return field->setText(std::to_string(PD::user.age));
        }
        const int age = std::stoi(text);  // the field takes three digits
        // Leaving the field without a new age sends no request, which matters because a change can
        // cost diamonds.
        if (age == PD::user.age) return;
        auto onSaved = [age](const Json& data) {
            trackChange("3");
            chargeDiamonds(data);
            PD::setAge(age);
            TipMg::showTip(LG::ageModifySuccess);
        };
        AM::modifyAgeSex({.age = age}, onSaved, field);
    }
};
Panels::Entry entry("ModifyUserInfoPanel", [](const Json&) { return make<ModifyUserInfoPanel>(); });

// Shows the price of a change of gender and carries it out. The gender to change to is fixed when
// the window is made; the terms and the diamonds come from PD::user.
class ModifyGenderPanel : public BaseGame {
public:
    explicit ModifyGenderPanel(bool isBoy) : sex_(isBoy ? kMale : kFemale) {}
    void onEnter() override {
        load("userinfo/homePage/modifyGender.csb");
        AM::nodeAction(node("bg"));
        setPicture("icon", "kit/sex-" + std::to_string(sex_));
        setText("gender", sex_ == kMale ? LG::male : LG::female);
        const auto& terms = PD::user.modifySexData;
        setVisible("free", terms.isFree);
        for (const char* row : {"price", "own"}) setVisible(row, !terms.isFree);
        setText("cost", Json(terms.costDiamond).text());
        auto showDiamonds = [this] { setText("diamonds", PD::user.diamond_str); };
        showDiamonds();
        // The diamonds can change while the window is open, for example through the shop that
        // confirm() opens on top of it.
        listen(TM::UPDATE_DIAMOND, showDiamonds);
        for (const char* button : {"btn_close", "btn_cancel"}) onTap(button, [this] { close(); });
        onTap("btn_ok", [this] { confirm(); });
    }

private:
    // Checks the price before asking the server. A player who is short of diamonds sees a tip and,
    // half a second later, the shop; no request is sent.
    void confirm() {
        const auto& terms = PD::user.modifySexData;
        if (!terms.isFree && AM::isTooExpensive(AM::Money::diamonds, terms.costDiamond)) {
            TipMg::showTip(LG::diamondbuzu);
            // The button stays off until the shop opens, so a second tap cannot start a second
            // timer and open the shop twice.
            node("btn_ok")->setTouchEnabled(false);
            after(kShopDelay, [this] {
                node("btn_ok")->setTouchEnabled(true);
                Panels::open("ShopPanel", {}, this);
            });
            return;
        }
        // Captures the gender and not the window, so the user data can be updated without relying
        // on the window. Everything that needs the window is in showResult().
        auto applyReply = [sex = sex_](const Reply& reply) {
            if (!reply.ok()) return;
            trackChange("4");
            chargeDiamonds(reply.data());
            // After a successful change the next one is no longer free, while its price stays the
            // same.
            PD::setModifySexData(false, PD::user.modifySexData.costDiamond);
            PD::setSex(sex);
        };
        Machine::claim(node("btn_ok"), "modifyAgeSex", {{"sex", sex_}},
                       {.apply = applyReply, .show = [this](const Reply& reply) { showResult(reply); }});
    }
    // An accepted change closes the window, a refused one shows the server's message and leaves it
    // open. Without an answer the outcome is unknown, so the profile is loaded again and its
    // gender decides.
    void showResult(const Reply& reply) {
        if (reply.unanswered()) {  // the gender may have been changed nevertheless
            // The message is copied, since the reply is only a reference and the reload ends
            // later. If the profile already has the wanted gender, the window closes without a
            // tip.
            auto onReloaded = [this, message = reply.message()] {
                if (PD::user.sex == sex_) close();
                else TipMg::showTip(message);
            };
            return AM::reloadProfile(ifValid(this, onReloaded));
        }
        TipMg::showTip(reply.ok() ? std::string(LG::genderModifySuccess) : reply.message());
        if (reply.ok()) close();
    }
    const int sex_;
};
// The key must match the one given to Panels::open above: isBoy is the gender to change to, not
// the present one.
Panels::Entry gender("ModifyGenderPanel",
                     [](const Json& para) { return make<ModifyGenderPanel>(para["isBoy"].flag()); });

// Shows another player's avatar in large.
class HeadDetailPanel : public BaseGame {
public:
    explicit HeadDetailPanel(std::string url) : url_(std::move(url)) {}
    void onEnter() override {
        load("userinfo/homePage/HeadDetail.csb");
        AM::addHead(node("head"), url_, {.clipSize = kLargeAvatarSize});
        onTap("btn_close", [this] { close(); });
    }

private:
    const std::string url_;
};
Panels::Entry detail("HeadDetailPanel", [](const Json& para) { return make<HeadDetailPanel>(para["url"].text()); });
}  // namespace
