#pragma once
// The gifts on a profile's first page: what the player got last, and the button that gives another one. For three seconds
// after a gift, each tap on it gives the same again.

#include <optional>

#include "src/screens/userInfo/GiftSender.h"
#include "src/screens/userInfo/ProfileStrip.h"

class ProfileGifts {
public:
    void build(BaseGame* page, const std::string& accid);
    void setPlayer(const ChatPlayer& player, int64_t skin) {
        player_ = player, skin_ = skin;
    }  // nothing can be given before

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void choose();
    void onSent(const GiftChoice& gift, bool plays);
    void showCombo();
    void endCombo();
    void showReceived();

    BaseGame* page_ = nullptr;
    std::string accid_;
    std::optional<ChatPlayer> player_;
    int64_t skin_ = 0;
    GiftSender sender_;
    Json received_ = Json::list(), given_ = Json::list();  // by the player, the latest first
    std::optional<GiftChoice> combo_;
    int count_ = 0, playingEffects_ = 0;  // gifts of the combo; effects
    ProfileStrip places_;                 // for what was received
    bool reopensPicker_ = true;           // the picker comes back by itself, unless money was short
};
