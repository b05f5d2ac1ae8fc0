#pragma once
// The gifts on a profile's first page: the last ones that the player has received, and the button that sends another
// one. For three seconds after a gift, each tap on the button sends the same gift again (a combo).

#include <optional>

#include "src/screens/userInfo/GiftSender.h"
#include "src/screens/userInfo/ProfileStrip.h"

class ProfileGifts {
public:
    void build(BaseGame* page, const std::string& accid);
    // No gift can be sent before this call.
    void setPlayer(const ChatPlayer& player, int64_t skin) {
        player_ = player;
        skin_ = skin;
    }

private:
    ByName view() const { return ByName(static_cast<Node*>(page_)); }
    void openPicker();
    void onSent(const GiftChoice& gift, bool effectPlays);
    void showCombo();
    void endCombo();
    void showReceived();

    BaseGame* page_ = nullptr;
    std::string accid_;
    std::optional<ChatPlayer> player_;
    int64_t skin_ = 0;
    GiftSender sender_;
    Json received_ = Json::list(), given_ = Json::list();  // gifts of the profile's player, the latest first
    std::optional<GiftChoice> combo_;
    int comboCount_ = 0, playingEffects_ = 0;  // gifts in the combo; effects that are playing
    ProfileStrip places_;                      // of the received gifts
    bool reopensPicker_ = true;  // whether the picker opens after the combo; not if the player's money was short
};
