/*
 * Turns a happy occasion into a question to the player. checkEvaluateSave tests the platform, the
 * remaining number of questions and the occasion's own switch, in some cases after fetching the
 * player's skins. A question is counted before its window opens, whatever the answer. Agreeing
 * sets `show` to 0, which stops all later checks.
 */
#include "src/features/storeRating/Rating.h"

#include "shell/PhoneShell.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using PD::evaluateData, PD::evaluateType;
constexpr int kRates = 1;  // the player's answer

// Decodes %XX and copies everything else, including a broken sequence: "a%20b%2" becomes "a b%2",
// as the last % has only one digit after it.
std::string urlDecoded(const std::string& text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        // The cast is needed because isxdigit is undefined for negative chars.
        auto digit = [&](size_t at) { return at < text.size() && std::isxdigit(static_cast<unsigned char>(text[at])); };
        if (text[i] != '%' || !digit(i + 1) || !digit(i + 2)) {
            plain += text[i];
            continue;
        }
        plain += char(std::stoi(text.substr(i + 1, 2), nullptr, 16));
        // Together with the loop's own step, this skips all three characters.
        i += 2;
    }
    return plain;
}

void showPrompt(const Json& propId = {}) {
    Machine::requestMsg("showEvaluate",
                        {{"praise_link", urlDecoded(evaluateData.praise_link)},
                         {"feedback_link", evaluateData.feedback_link},
                         {"praise_type", evaluateData.praise_type ? evaluateData.praise_type : 1}},
                        [propId](const Reply& reply) {
                            if (reply["status"].integer() != kRates) return;
                            // Takes effect at once, without waiting for the server's next
                            // settings.
                            evaluateData.show = 0;
                            AM::sendUntilAnswered("evaluate_save", {{"propId", propId}});
                        },
                        {.withAnimi = false});
}

// Lowers the local number too, because checkEvaluateSave reads that one.
void countPrompt() {
    --evaluateData.prop_num;
    AM::sendUntilAnswered("propSave", {});
}

void showPromptIf(bool wanted) {
    if (!wanted) return;
    countPrompt();
    showPrompt();
}

void requestOwnSkins(std::function<void(const Json& data)> take) {
    Machine::requestMsg("userinfo_skin_list", {{"oaccid", PD::user.accid}}, [take](const Reply& reply) {
        // After a failed reply, `take` is never called, so no question follows.
        if (reply.ok()) take(reply.data());
    });
}

void askForCode(const Json& item, Node* node) {
    countPrompt();
    Ref<BaseGame> gift;
    if (evaluateData.code_param == 1 && node) gift = Panels::create("EvaluateSaveSurprisesGift");
    // Without a gift, the question comes directly. Below this line `node` can't be null, because a
    // gift is only created if there is one.
    if (!gift) return showPrompt(item);
    node->addChild(gift);
    gift->whenDecided([item](const Json& takesGift) {
        if (takesGift.isSet()) showPrompt(item);
    });
}
}  // namespace

namespace AM {
void checkEvaluateSave(int type, const Json& param, Node* node) {
    const EvaluateData& now = evaluateData;
    if (shell().platform() != Platform::ios || now.show == 0 || now.prop_num < 1) return;
    switch (type) {
        case evaluateType::nichang:
            return showPromptIf(now.ni_switch == 1);
        case evaluateType::skin:
            if (now.skin_switch != 1) return;
            return requestOwnSkins(
                [](const Json& data) { showPromptIf(int(data["skins"].size()) >= evaluateData.skin_param); });
        case evaluateType::endless:
            return showPromptIf(now.endless_switch == 1 && param.number() >= now.endless_param);
        case evaluateType::code:
            if (now.code_switch == 1) askForCode(param, node);
            return;
        default:
            // Purchases have the types 1 to 6. A 7 in the server's list has no effect, since the
            // first condition already fails.
            showPromptIf(type <= evaluateType::recharge6 && now.recharge_switch == 1 &&
                         now.recharge_param.contains(type));
    }
}

void tryEvaluateSaveSurprisesGift(bool niSkin) {
    if (!PD::defaultSKinData.exists()) return reqSkinList();  // the next one can compare
    const char* list = niSkin ? "ni_skins" : "skins";
    // The old number is copied now, because reqSkinList replaces the list before it calls back.
    // Going from 5 skins to 6 asks, staying at 5 doesn't.
    reqSkinList([niSkin, list, before = PD::defaultSKinData[list].size()] {
        if (PD::defaultSKinData[list].size() > before)
            checkEvaluateSave(niSkin ? evaluateType::nichang : evaluateType::skin);
    });
}

void reqSkinList(std::function<void()> cb) {
    requestOwnSkins([cb = std::move(cb)](const Json& data) {
        // Must come before the callback, which reads the new list.
        PD::defaultSKinData = data;
        if (cb) cb();
    });
}
}  // namespace AM
