#include "src/features/storeRating/Rating.h"

#include "shell/PhoneShell.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using PD::evaluateData, PD::evaluateType;
constexpr int kAgreed = 1;  // the player agreed to rate

std::string urlDecoded(const std::string& text) {
    std::string decoded;
    for (size_t i = 0; i < text.size(); ++i) {
        auto isDigitAt = [&](size_t index) {
            return index < text.size() && std::isxdigit(static_cast<unsigned char>(text[index]));
        };
        if (text[i] != '%' || !isDigitAt(i + 1) || !isDigitAt(i + 2)) {
            decoded += text[i];
            continue;
        }
        decoded += char(std::stoi(text.substr(i + 1, 2), nullptr, 16));
        i += 2;
    }
    return decoded;
}

void showPrompt(const Json& propId = {}) {
    Machine::requestMsg("showEvaluate",
                        {{"praise_link", urlDecoded(evaluateData.praise_link)},
                         {"feedback_link", evaluateData.feedback_link},
                         {"praise_type", evaluateData.praise_type ? evaluateData.praise_type : 1}},
                        [propId](const Reply& reply) {
                            if (reply["status"].integer() != kAgreed) return;
                            evaluateData.show = 0;
                            AM::sendUntilAnswered("evaluate_save", {{"propId", propId}});
                        },
                        {.withAnimi = false});
}

void countPrompt() {
    --evaluateData.prop_num;
    AM::sendUntilAnswered("propSave", {});
}

void showPromptIf(bool wanted) {
    if (!wanted) return;
    countPrompt();
    showPrompt();
}

void requestOwnSkins(std::function<void(const Json& data)> callback) {
    Machine::requestMsg("userinfo_skin_list", {{"oaccid", PD::user.accid}}, [callback](const Reply& reply) {
        if (reply.ok()) callback(reply.data());
    });
}

void askAfterCode(const Json& item, Node* node) {
    countPrompt();
    Ref<BaseGame> gift;
    if (evaluateData.code_param == 1 && node) gift = Panels::create("EvaluateSaveSurprisesGift");
    if (!gift) return showPrompt(item);
    node->addChild(gift);
    gift->whenDecided([item](const Json& takesGift) {
        if (takesGift.isSet()) showPrompt(item);
    });
}
}  // namespace

namespace AM {
void checkEvaluateSave(int type, const Json& param, Node* node) {
    const EvaluateData& settings = evaluateData;
    if (shell().platform() != Platform::ios || settings.show == 0 || settings.prop_num < 1) return;
    switch (type) {
        case evaluateType::nichang:
            return showPromptIf(settings.ni_switch == 1);
        case evaluateType::skin:
            if (settings.skin_switch != 1) return;
            return requestOwnSkins(
                [](const Json& data) { showPromptIf(int(data["skins"].size()) >= evaluateData.skin_param); });
        case evaluateType::endless:
            return showPromptIf(settings.endless_switch == 1 && param.number() >= settings.endless_param);
        case evaluateType::code:
            if (settings.code_switch == 1) askAfterCode(param, node);
            return;
        default:
            showPromptIf(type <= evaluateType::recharge6 && settings.recharge_switch == 1 &&
                         settings.recharge_param.contains(type));
    }
}

void tryEvaluateSaveSurprisesGift(bool niSkin) {
    if (!PD::defaultSKinData.exists()) return reqSkinList();  // the next call can compare
    const char* list = niSkin ? "ni_skins" : "skins";
    reqSkinList([niSkin, list, oldCount = PD::defaultSKinData[list].size()] {
        if (PD::defaultSKinData[list].size() > oldCount)
            checkEvaluateSave(niSkin ? evaluateType::nichang : evaluateType::skin);
    });
}

void reqSkinList(std::function<void()> callback) {
    requestOwnSkins([callback = std::move(callback)](const Json& data) {
        PD::defaultSKinData = data;
        if (callback) callback();
    });
}
}  // namespace AM
