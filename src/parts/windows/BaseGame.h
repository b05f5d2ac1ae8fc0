#pragma once
// The base of every screen and pop-up. A panel is built from a layout when it enters the scene, closes by removing
// itself, and all that it listens to and runs ends with it.
//
//     void ShopPanel::onEnter() {
//         load("shop/shop.csb");
//         onTap("bg/btn_close", [this] { close(); });
//         listen(TM::UPDATE_DIAMOND, [this] { showDiamonds(); });
//     }

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/input/TapWindow.h"
#include "engine/io/Json.h"
#include "engine/scene/Events.h"
#include "engine/scene/Node.h"
#include "src/base/hub/MainScene.h"
#include "src/parts/widgets/ByName.h"

class Text;
class Image;

class BaseGame : public Node, public TapWindow, public MainScene::Window, protected ByName {
public:
    // What the back key does. Most screens ignore it; some ask whether to leave the game.
    enum class BackKey : uint8_t { ignored, asksToExit };
    explicit BaseGame(BackKey backKey = BackKey::ignored);

    // By these two the server's pop-up queue finds the panel that it opened. -1: none.
    int moduleId() const { return moduleId_; }
    void setModuleId(int id) { moduleId_ = id; }
    const Json& popupUniqId() const { return popupUniqId_; }
    void setPopupUniqId(Json id) { popupUniqId_ = std::move(id); }

    using Node::setVisible;
    bool isCovered() const;  // something lies over its middle: a window, a guide, an overlay
    void close();
    void closeAfter(const std::function<void()>& fn);  // also when it fails: the player is not left with the panel
    // Closes a screen that was asked for a decision (Panels::ask). Absent: the player declined.
    void decide(const Json& decision = {});
    void closeUndecided() override { decide(); }
    void whenDecided(std::function<void(const Json& decision)> fn) { decided_ = std::move(fn); }
    virtual void keyPressed();
    virtual bool keyReleased(bool isSup = false);  // true for the first base release since the last press

    void onEnter() override {}
    bool isCostly(const Node& widget) const override;  // by the price on it

protected:
    // The panel's layout, fitted to the screen. Loading again replaces it.
    Node* load(const std::string& layout);
    Node* view() const { return view_; }
    // Most screens are counted: by their page number in GPD as shown, now, and as closed when this button closes them.
    void trackVisit(int page, const char* closeButton = "btn_close");

    using ByName::setVisible;
    void listen(const std::string& key, std::function<void()> fn);
    void listen(const std::string& key, std::function<void(const Event&)> fn);

    // The app went to the background, and came back after so many seconds (0 when no start is known).
    void onBackground(std::function<void()> fn);
    void onForeground(std::function<void(int64_t away)> fn);
    // What the screen shows no longer holds: the server has begun a new day, and with it perhaps a week, month, round or
    // season (clock/GameDay.h); or it has refused a claim or a purchase, or not answered. `fn` loads afresh; what is
    // typed, chosen or running stays: as long as `busy` says so, it waits.
    void onOutdated(std::function<void()> fn, std::function<bool()> busy = {});

private:
    Ref<Node> view_;
    std::function<void(const Json&)> decided_;
    BackKey backKey_;
    int moduleId_ = -1;
    Json popupUniqId_ = -1;
};
