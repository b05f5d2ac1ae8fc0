/*
 * Shows dialogs of several types in one panel class. showDialog makes the panel and adds it to a
 * node; on entering, the panel loads the layout for its type, and build() fills in the texts and
 * ties the buttons to the caller's functions. Every button ends in closeWith, which closes the
 * dialog and runs its function, if it has one. Dialogs that cover a feed advert send one event
 * when they open and the opposite one when they are answered.
 */
#include "src/parts/popups/DialogPanel.h"

#include "engine/base/Guard.h"
#include "engine/text/RichText.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/KeyNavigation.h"

namespace {
constexpr Color kInk{42, 50, 87};
using namespace DialogMg;

class DialogPanel : public BaseGame {
public:
    DialogPanel(std::string content, DialogPara para) : content_(std::move(content)), para_(std::move(para)) {
        setName("DialogPanel");
        // The type is used as an index into `layouts`, so one outside the range would read past
        // the array.
        if (para_.showType < okAndClose || para_.showType > longText) para_.showType = okAndClose;
    }

    void onEnter() override {
        // Must stay in the order of the types, since the type is the index. The two plain types
        // share a layout, and buildPlain tells them apart.
        static constexpr const char* layouts[] = {"",
                                                  "common/dialog.csb",
                                                  "common/dialog.csb",
                                                  "common/dialogNet.csb",
                                                  "common/dialogCustom.csb",
                                                  "common/dialogPhoto.csb",
                                                  "common/dialogSmall.csb",
                                                  "common/dialog_1.csb"};
        load(layouts[para_.showType]);
        if (auto dim = node<Panel>("touch"); dim && para_.alpha) {
            Color colour = dim->fill();
            // Clamped before the cast, which would otherwise wrap: 300 becomes 255, not 44.
            colour.a = uint8_t(std::clamp(*para_.alpha, 0, 255));
            dim->setFill(colour);
        }
        build();
        AM::nodeAction(maybe("bg"));
        AM::setGlobalOrder(this, para_.order.value_or(TM::tier::popup));
        // The event reaches every open dialog of this class, but only one about the network
        // closes.
        listen(TM::UPDATE_REMOVE_DIALOGWIFI, [this] {
            if (para_.showType == network) close();
        });
    }

    // A network dialog stays through a change of state even if the caller did not set `anyState`.
    bool survivesStateChange() const override { return para_.anyState || para_.showType == network; }

private:
    void build() {
        switch (para_.showType) {
            case okAndClose:
            case okOnly:
                buildPlain();
                break;
            case network:
                buildNetwork();
                break;
            case custom:
                buildCustom();
                break;
            case photo:
                answer("btn_delsure", para_.func);
                answer("btn_delcancel", para_.func2);
                break;
            case notice:
                showPlainText(20);
                setText("txt_title", para_.title);
                answer("btn_close", {}, true);
                coverAdvert();
                break;
            case longText:
                buildLongText();
                break;
        }
        // These three types stay where their layout puts them, and `position` has no effect on
        // them.
        bool placed = para_.showType != network && para_.showType != custom && para_.showType != photo;
        if (para_.position && placed) node("bg")->setPosition(*para_.position);
    }

    void buildPlain() {
        showPlainText(36);
        // The answer counts only where the question was asked.
        answer(
            "btn_qd",
            [func = para_.func, state = MainScene::status, any = para_.anyState] {
                // `state` was copied when the dialog was built. If the game has since moved to
                // another state, the button still closes the dialog, but `func` does not run
                // unless `anyState` is set.
                if (func && (any || MainScene::status == state)) func();
            },
            true);
        answer("btn_close", {}, true);
        if (para_.showType == okOnly) {
            setVisible("btn_close", false);
            // With the close button hidden, the OK button takes over the tag of the button that
            // dismisses.
            if (Node* seen = node("btn_qd")) seen->setTag(KeyNavigation::dismissButton);
            setPicture("bg/peek",
                       para_.isFailure ? "kit/face-dizzy" : "kit/face-pleased");  // it tells, it does not ask
        }
        if (!para_.cofirmText.empty()) renameOk();
        coverAdvert();
    }

    // The layout's own label gives way to a title of its looks.
    void renameOk() {
        auto button = node<Button>("btn_qd");
        auto own = node<Text>("bg/btn_qd/msg");
        if (!button || !own) return;
        own->setVisible(false);
        button->setTitle(para_.cofirmText);
        button->title()->setStyle(own->style());
    }

    void buildNetwork() {
        answer("btn_login", para_.func);
        answer("btn_connect", para_.func2);
        // With `basePackage`, both buttons stay as in the layout. Otherwise only the one to
        // connect remains, moved to the middle of its parent.
        if (PM.basePackage) return;
        setVisible("btn_login", false);
        if (Node* connect = node("btn_connect")) connect->setX(connect->parent()->width() / 2);
    }

    void buildCustom() {
        if (Node* place = node("Node_1")) {
            auto* text = place->add<RichText>();
            // The width is fixed at 542, and the height of 0 leaves it to the text.
            text->setBox({542, 0});
            text->setAlign(Align::centre);
            text->setAnchor({0.5, 0.5});
            text->setDefaults(36, kInk);
            text->setMarkup(content_);
            constexpr double kRoom = 180;
            // The height is read only now, after the width, font size and markup are set, because
            // the card is sized by it.
            AM::growCard(node("bg"), text->height(), kRoom);
        }
        answerSilently("Button_confirm", para_.func);
        answerSilently("Button_cancel", para_.func2);
        answerSilently("Button_close", para_.func3);
        setVisible("Button_close", para_.showClose);
        // Without `func2` the cancel button does nothing but close, so it can count as the one
        // that dismisses.
        if (Node* cancel = node("Button_cancel"); cancel && !para_.func2) cancel->setTag(KeyNavigation::dismissButton);
        if (!para_.cofirmText.empty()) setText("Button_confirm", para_.cofirmText);
        if (!para_.cancelText.empty()) setText("Button_cancel", para_.cancelText);
    }

    void buildLongText() {
        setText("title", para_.title);
        if (auto scroll = node<ScrollView>("ScrollView_1")) {
            auto* text = scroll->content()->add<Text>(content_, 36, kInk);
            text->setBox(para_.size);
            text->setAnchor({0, 1});
            // The caller's `size` decides how far the text scrolls, as its real height is not
            // measured here. It must be high enough for the whole text.
            scroll->setInnerSize({scroll->width(), para_.size.height});
            // The anchor is the top left corner, so the text hangs from the top of the inner area.
            // The height is read back from the view, so that the text follows the size it really
            // has.
            text->setPosition({0, scroll->innerSize().height});
        }
        answerSilently("Button_confirm", para_.func);
        answerSilently("Button_cancel", para_.func2);
        if (!para_.cofirmText.empty()) setText("Button_confirm", para_.cofirmText);
    }

    // In the middle of its area; a long text scrolls.
    void showPlainText(double size) {
        auto scroll = node<ScrollView>("ScrollView_1");
        if (!scroll) return;
        auto* text = scroll->content()->add<Text>(content_, size, kInk);
        text->setBox({scroll->width(), 0});
        text->setAlign(Align::centre);
        // The text's height is known only once its width is set. The position below again uses the
        // inner size as the view reports it.
        scroll->setInnerSize({scroll->width(), text->height()});
        text->setPosition({scroll->width() / 2, scroll->innerSize().height / 2});
    }

    // Results screens hide their feed advert while a dialog covers them.
    void coverAdvert() { Events::dispatch(TM::UPDATE_HIDEFEEDAD, "true"); }

    void answer(const char* button, std::function<void()> func, bool uncoversAdvert = false) {
        onTap(button, [this, func = std::move(func), uncoversAdvert] { closeWith(func, uncoversAdvert); });
    }
    // For layouts that do not cover an advert: closing sends no event. A button that the layout
    // lacks is skipped.
    void answerSilently(const char* button, std::function<void()> func) {
        if (Node* found = node(button)) found->onClick([this, func = std::move(func)] { closeWith(func, false); });
    }
    void closeWith(const std::function<void()>& func, bool uncoversAdvert) {
        // Captures by reference, so the function must run before this call returns.
        closeAfter([&] {
            if (func) guarded("dialog", func);  // the advert comes back whatever that meets
            if (uncoversAdvert) Events::dispatch(TM::UPDATE_HIDEFEEDAD, "false");
        });
    }

    std::string content_;
    DialogPara para_;
};
}  // namespace

BaseGame* DialogMg::showDialog(const std::string& content, DialogPara para) {
    Node* parent = para.node ? para.node : MainScene::root();
    if (!parent) return nullptr;
    // Read before `para` is moved into the panel on the next line. onEnter uses the same default,
    // and the two must agree.
    int order = para.order.value_or(TM::tier::popup);
    auto dialog = make<DialogPanel>(content, std::move(para));
    parent->addChild(dialog, order);
    // The local reference ends here and the parent keeps the panel alive, so callers may use the
    // pointer only while the dialog is open. It is null if there was nowhere to show it.
    return dialog;
}
