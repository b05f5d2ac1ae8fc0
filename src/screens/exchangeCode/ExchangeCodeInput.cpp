// Lets the player type a gift code, and then opens a window with its contents: NewLiveGiftPanel for a streamer's code,
// ExchangeCodePreview for others.

#include "engine/text/TextField.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/SilentVisit.h"
#include "src/screens/exchangeCode/GiftCode.h"

namespace {
// Reads a code from the text field, requests a preview of its contents and passes both on to the
// next window. An empty code is turned down without a request. If the request fails, the server's
// message appears and the window stays open for another try; on success it closes and the next one
// opens in its place.
constexpr int kPage = 1616002;
constexpr Color kHintColor{154, 167, 205};
constexpr double kHintSize = 26;
constexpr const char* kEmptyCodeText = "兑换码为空";

class ExchangeCodeInput : public BaseGame {
public:
    void onEnter() override {
        load("exchangeCode/exchangeCodeInput.csb");
        trackSilentVisit(this, node("Button_cancel"), kPage);
        AM::nodeAction(node("bg"));
        onTap("Button_confirm", [this] { confirm(); });
        auto field = node<TextField>("TextField_1");
        if (!field) return;
        // Keeps the hint's own text and only sets its colour and size.
        field->setPlaceholder(field->placeholder(), kHintColor, kHintSize);
        // Each edit starts with an empty field.
        field->onEvent([field = field.get(), hint = field->placeholder()](TextField::Event event) {
            // The hint is hidden too while the player types. The handler holds its own copy of the
            // text, because the field's placeholder is empty by the time it has to be restored.
            if (event == TextField::Event::began) {
                field->setText("");
                field->setPlaceholder("");
            } else if (event != TextField::Event::changed) {
                // Reached by events other than began and changed, so the hint doesn't return in
                // the middle of typing.
                field->setPlaceholder(hint);
            }
        });
    }

private:
    void confirm() {
        const std::string code = node<TextField>("TextField_1")->text();
        if (code.empty()) return TipMg::showTip(kEmptyCodeText);
        Machine::trackPage(kPage, GPD::TYPE_CLICK);
        // The code is captured as a copy, so the next window gets the one that was requested, even
        // if the field changes in the meantime.
        GiftCodes::requestPreview(code, ifValid(this, [this, code](const Reply& reply) {
                                      if (!reply.ok()) return TipMg::showTip(reply.message());
                                      // The parent must be read before close(), since the window
                                      // may be detached from it afterwards.
                                      Node* parentNode = parent();
                                      const bool isStreamerCode = reply.data()["type"].text() == "anchor";
                                      close();
                                      Panels::open(isStreamerCode ? "NewLiveGiftPanel" : "ExchangeCodePreview",
                                                   {{"exchangeCode", code}, {"data", reply.data()}}, parentNode);
                                  }));
    }
};

Panels::Entry entry("ExchangeCodeInput", [](const Json&) { return make<ExchangeCodeInput>(); });
}  // namespace
