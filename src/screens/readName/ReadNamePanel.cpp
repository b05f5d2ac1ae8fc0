// Asks for the player's real name and identity number, as the law requires. The player can leave the form only by
// passing the check or by logging out. The phone reports the result some time after the data have been sent.

#include <algorithm>

#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/RichText.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/RealName.h"
#include "src/player/User.h"

namespace LG::readNameTip {
inline constexpr Words qingSRXM = "请输入姓名", qingSRSFZH = "随便填几位数字吧", errorSFZH = "填几位数字就行";
}

namespace {
constexpr int kPage = 1201201, kRewardPage = 1201202, kGlobalOrder = 90;
constexpr double kTapGapSeconds = 0.5, kNextFieldDelay = 0.1, kTextWidth = 525, kFontSize = 24;
constexpr Color kTextColor{106, 108, 165}, kHighlightColor{255, 141, 16};
enum CheckResult { minor = 3, adult = 4 };

bool isIdentityNumber(const std::string& text) {
    return std::ranges::all_of(text, [](char c) { return (c >= '0' && c <= '9') || c == 'X' || c == 'x'; });
}

class ReadNamePanel : public BaseGame {
public:
    void onEnter() override {
        load("readName/readName.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        auto text = AM::addRichText(node("explanation"), {.width = kTextWidth});
        text->push({.color = kTextColor, .text = LG::readNameTip1, .size = kFontSize});
        text->push({.color = kHighlightColor, .text = LG::readNameTip2, .size = kFontSize});
        text->setPosition({0, node("explanation")->height()});
        listen(TM::UPDATE_READNAMEVIEW, [this] {
            showPrizes();
            const int status = PD::readNameInfo.status_push;
            if (status == minor || status == adult) claim();
        });
        onTap(
            "sureBtn", [this] { submit(); }, kTapGapSeconds);
        onTap(
            "changeBtn",
            [] {
                Machine::trackPage(kPage, GPD::TYPE_CLICK, "999");
                SocketClient::disConnect();
                SocketChatClient::disConnect();
                Machine::requestMsg("logout", {}, {}, {.withAnimi = false});
            },
            kTapGapSeconds);
        if (!Machine::IsAndroid()) node<TextField>("idCard_TextField")->setKeyboard(TextField::KeyboardKind::web);
        linkFields("name_TextField", "idCard_TextField");
        linkFields("idCard_TextField", "name_TextField");
        showPrizes();
        AM::setGlobalOrder(view(), kGlobalOrder);
    }

private:
    // On Android, the keyboard of the next field opens when a field has been filled in and the next one is empty.
    void linkFields(const char* from, const char* to) {
        if (!Machine::IsAndroid()) return;
        auto field = node<TextField>(from);
        auto next = node<TextField>(to);
        field->onEvent([field = field.get(), next = next.get()](TextField::Event event) {
            if (event == TextField::Event::ended && !field->text().empty() && next->text().empty())
                next->after(kNextFieldDelay, [next] { next->startEditing(); });
        });
    }

    void showPrizes() {
        const auto& info = PD::readNameInfo;
        for (auto [slot, amount] : {std::pair{"prize1", info.gold}, {"prize2", info.diamonds}}) {
            setVisible(slot, amount > 0);
            ByName(node(slot)).setText("num", "x" + Json(amount).text());
        }
    }

    void submit() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "1");
        const std::string name = node<TextField>("name_TextField")->text(),
                          number = node<TextField>("idCard_TextField")->text();
        if (name.empty()) return TipMg::showTip(LG::readNameTip::qingSRXM);
        if (number.empty()) return TipMg::showTip(LG::readNameTip::qingSRSFZH);
        if (!isIdentityNumber(number)) return TipMg::showTip(LG::readNameTip::errorSFZH);
        Machine::requestMsg("toIdentification", {{"name", name}, {"IdCard", number}}, {}, {.withAnimi = false});
    }

    // The phone may report the result more than once.
    void claim() {
        if (claiming_) return;
        claiming_ = true;
        auto onReply = [form = Weak<Node>(this)](const Reply& reply) {
            std::vector<RewardRow> rows;
            if (reply.ok()) {
                Machine::trackPage(kPage, GPD::TYPE_CLICK, "2");
                Machine::trackPage(kRewardPage, GPD::TYPE_SHOW);
                rows =
                    AM::setAwardData({{"gold", PD::readNameInfo.gold}, {"diamonds", PD::readNameInfo.diamonds}}, true);
            }
            if (!::isValid(form)) return;
            form->remove();  // first, because the hall opens no other window while the form is there
            auto showNextWindow = [] {
                AM::realNameCallBack();
                AM::showNextPop();
            };
            // Without a reward, this calls back at once.
            RewardMg::showReward(std::move(rows), {.callback = showNextWindow});
        };
        AM::sendUntilAnswered("readNameReward", Json::object(), onReply);  // the reward can't be claimed anywhere else
    }

    bool claiming_ = false;
};

Panels::Entry entry("ReadNamePanel", [](const Json&) { return make<ReadNamePanel>(); });
}  // namespace
