#pragma once
// The gold draw: what the page under the apple tree and the basket with the results share.

#include "src/screens/activityCenter/ActPage.h"

namespace EdenPark {
enum Kind { freeDraw, once, tenTimes, forAd };

struct Prize {
    explicit Prize(const Json& from) : gold(from["gold"].integer()), doubled(from["is_double"].integer() == 1) {}
    int64_t gold;
    bool doubled;
};
struct Result {
    explicit Result(const Json& from);
    std::vector<Prize> list;
    int64_t total, drawOne, drawTen;
};

// The button of an advert: a breath, a glint, and the mark of those who needn't see any.
void decorateAdButton(const ByName& in, const std::string& button);

class AwardPanel : public BaseGame {
public:
    // `draws` hears which button was tapped; the panel has gone then.
    AwardPanel(Result result, Kind kind, bool moreAdverts, std::function<void(Kind)> draws)
        : result_(std::move(result)), kind_(kind), moreAds_(moreAdverts), onDraw_(std::move(draws)) {}
    void onEnter() override;

private:
    void showApple(size_t index);
    Result result_;
    Kind kind_;
    bool moreAds_;
    std::function<void(Kind)> onDraw_;
    Ref<Node> apple_;
};
}  // namespace EdenPark
