#pragma once
// The base class of every screen and pop-up. A panel loads its layout when it enters the scene, and closes by removing
// itself. Its listeners, timers and actions end with it.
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
    // Whether the back key asks the player to leave the game.
    enum class BackKey : uint8_t { ignored, asksToExit };
    explicit BaseGame(BackKey backKey = BackKey::ignored);

    // The server's pop-up queue recognises the panels that it has opened by these two ids. -1: not opened by the queue.
    int moduleId() const { return moduleId_; }
    void setModuleId(int id) { moduleId_ = id; }
    const Json& popupUniqId() const { return popupUniqId_; }
    void setPopupUniqId(Json id) { popupUniqId_ = std::move(id); }

    using Node::setVisible;
    bool isCovered() const;  // whether a window, a guide or an overlay covers the middle of the screen
    void close();
    void closeAfter(const std::function<void()>& fn);  // also closes if `fn` throws
    // Closes a screen that was opened with `Panels::openForDecision`. An absent decision means that the player
    // declined.
    void decide(const Json& decision = {});
    void closeUndecided() override { decide(); }
    void whenDecided(std::function<void(const Json& decision)> fn) { onDecided_ = std::move(fn); }
    virtual void keyPressed();
    // With `isSup`, asks whether to leave the game, if this panel does so. Returns true for the first release since the
    // last press.
    virtual bool keyReleased(bool isSup = false);

    void onEnter() override {}
    bool isCostly(const Node& widget) const override;  // true if it shows a price or is final

protected:
    // Loads the panel's layout and fits it to the screen. Replaces the layout that was loaded before.
    Node* load(const std::string& layout);
    Node* view() const { return view_; }
    // Reports to the analytics that the screen `page` (a number in GPD) was opened. The button closes the screen, and
    // reports that, too.
    void trackVisit(int page, const char* closeButton = "btn_close");

    using ByName::setVisible;
    void listen(const std::string& key, std::function<void()> fn);
    void listen(const std::string& key, std::function<void(const Event&)> fn);

    // `onForeground` gets the number of seconds that the game was in the background, or 0 if that is unknown.
    void onBackground(std::function<void()> fn);
    void onForeground(std::function<void(int64_t secondsAway)> fn);
    // Calls `fn` to load the screen's data again when they are outdated: a new day has begun on the server (and perhaps
    // a new week, month, round or season, see clock/GameDay.h), or a claim or a purchase has failed or got no answer.
    // While `busy` returns true, the call waits. `fn` must keep what the player has typed or chosen.
    void onOutdated(std::function<void()> fn, std::function<bool()> busy = {});

private:
    Ref<Node> view_;
    std::function<void(const Json&)> onDecided_;
    BackKey backKey_;
    int moduleId_ = -1;
    Json popupUniqId_ = -1;
};
