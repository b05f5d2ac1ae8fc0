#pragma once
// Shared by the page of the gold draw and its results popup.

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
    int64_t total, singlePrice, tenPrice;
};

// Decorates the button that plays an ad. Players who needn't watch ads see another icon.
void decorateAdButton(const ByName& screen, const std::string& button);

class AwardPanel : public BaseGame {
public:
    // `onDraw` is called after the panel has closed, with the draw whose button was tapped.
    AwardPanel(Result result, Kind kind, bool moreAds, std::function<void(Kind)> onDraw)
        : result_(std::move(result)), kind_(kind), moreAds_(moreAds), onDraw_(std::move(onDraw)) {}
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
