#pragma once
// Before a match played alone, the player may take a skin on trial, and more, for an advert. This is what the offers of
// all modes have in common: a window with three places, a button that takes what stands there, and one that leaves it.

#include <string>

#include "src/parts/windows/BaseGame.h"

class TrialOffer : public BaseGame {
public:
    void onEnter() override;

protected:
    enum Place { left = 1, middle, right };
    TrialOffer(const Json& offer, std::string ad, int page);

    virtual void onUseTapped() = 0;
    virtual void onCloseTapped() = 0;

    // What stands in a place.
    struct Content {
        std::string name, text, icon = {};
        int64_t skinID = 0;  // in place of an icon
        Json count = {};     // absent: none is shown
    };
    static Content skin(int64_t id);
    static Ref<Node> cell(const Content& content);
    CheckedPtr<Node> nodeAt(Place which) const;
    void showBody(int64_t skinID);  // of who looks out of the middle: it lies behind the gate and over a roof

    void showClose();
    void track(const std::string& ptype, const std::string& material = {}) const;
    const std::string& ad() const { return ad_; }

    Json offer_;

private:
    std::string ad_;
    int page_;
};
