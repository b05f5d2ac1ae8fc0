#pragma once
// Base class of the windows that offer a skin on trial and bonuses before a solo match, for watching an ad. They have
// three places for what is offered, a button that accepts it, and one that declines.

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

    // The content of one place.
    struct Content {
        std::string name, text, icon = {};
        int64_t skinID = 0;  // if set, shown instead of the icon
        Json count = {};     // hidden if absent
    };
    static Content skin(int64_t id);
    static Ref<Node> cell(const Content& content);
    CheckedPtr<Node> nodeAt(Place place) const;
    void showBody(int64_t skinID);  // of the snake whose head is in the middle place

    void showClose();
    void track(const std::string& ptype, const std::string& material = {}) const;
    const std::string& ad() const { return ad_; }

    Json offer_;

private:
    std::string ad_;
    int page_;
};
