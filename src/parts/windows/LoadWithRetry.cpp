#include "src/parts/windows/LoadWithRetry.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/RequestWatch.h"
#include "src/parts/widgets/ByName.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr const char *kWindowPicture = "kit/window", *kEmptyPicture = "kit/asleep";
constexpr Color kDarkTextColor{42, 50, 87};
constexpr double kMargin = 24;
constexpr double kMaxHiddenSeconds = 0.5, kFadeSeconds = 0.15;

// True for "0", "今日0" and "0/15", but not for "10" or "0.5".
bool showsZero(const std::string& text) {
    auto isNumeric = [&](size_t i) {
        return i < text.size() && (std::isdigit((unsigned char)text[i]) || text[i] == '.');
    };
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '0' && !isNumeric(i - 1) && !isNumeric(i + 1)) return true;
    return false;
}

Node* windowIn(Node& node) {
    if (auto* image = dynamic_cast<Image*>(&node); image && image->picture().starts_with(kWindowPicture)) return image;
    for (const Ref<Node>& child : node.children())
        if (Node* found = child->visible() ? windowIn(*child) : nullptr) return found;
    return nullptr;
}

// Of two cards at the same place, only the upper one is shown. The other may be in a window below.
std::vector<Weak<Node>> cards;
bool isUnderOtherCard(const Node& card) {
    std::erase_if(cards, [](const Weak<Node>& entry) { return !isValid(entry); });
    const auto middle = [](const Node& node) { return node.worldPoint({node.width() / 2, node.height() / 2}); };
    return std::ranges::any_of(cards, [&](const Weak<Node>& entry) {
        const Node& other = *entry.get();
        return other.visibleInTree() && isDrawnAbove(other, card) &&
               (other.containsPoint(middle(card)) || card.containsPoint(middle(other)));
    });
}

// A child of the screen, named like the place. Remembers whether the data have been loaded, and shows the card until
// then.
class LoadState : public Node {
public:
    void showRetryCard(const std::function<void()>& retry, const std::function<bool()>& hasData) {
        Node* layout = dynamic_cast<BaseGame*>(parent()) ? parent()->children().front().get() : parent();
        const CheckedPtr<Node> place = name().empty() ? nullptr : layout->find(name());
        Node* window = windowIn(*layout);
        Ref<Node> card = Layouts::load("kit/again.csb");
        if (!card) return;
        hideEmptyHints(place ? *place : *layout);
        card->setName("again");
        const ByName view(card.get());
        if (window) {  // on a window, the card needs no background
            view.setVisible("plate", false);
            view.node<Text>("text")->setColor(kDarkTextColor);
        }
        // The card must move with a window that is still sliding in.
        Node* host = window ? window : layout;
        if (place) host = place->parent();
        const Rect box = place ? place->box() : Rect{0, 0, host->width(), host->height()};
        card->setScale(std::min({1.0, (box.width - kMargin) / card->width(), (box.height - kMargin) / card->height()}));
        card->setPosition({box.x + box.width / 2, box.y + box.height / 2});
        view.onTap("btn_go", retry);
        host->addChild(card);
        Node* visibilityNode = place && !contentId_.empty() ? place->parent() : place.get();
        if (visibilityNode != place) hide(*place);
        if (visibilityNode)
            card->every(0, [card = card.get(), visibilityNode](double) {
                card->setVisible(visibilityNode->visibleInTree() && !isUnderOtherCard(*card));
            });
        if (hasData)
            card->every(0, [this, hasData](double) {
                if (!hasData()) return;
                hasLoaded = true;
                removeCard();
            });
        cards.push_back(Weak<Node>(card.get()));
        card_ = Weak<Node>(card.get());
    }
    void removeCard() {
        if (::isValid(card_)) card_->remove();
        for (const Weak<Node>& node : hidden_)
            if (::isValid(node)) node->setVisible(true);
        hidden_.clear();
    }
    // Returns whether the data have been loaded already.
    bool begin(const std::string& contentId, bool hasData) {
        if (contentId_ != contentId) hasLoaded = false;
        contentId_ = contentId;
        hasLoaded |= hasData;
        removeCard();
        return hasLoaded;
    }
    bool isContent(const std::string& contentId) const { return contentId == contentId_; }
    bool hasLoaded = false;

private:
    void hide(Node& node) {
        if (!node.visible()) return;
        node.setVisible(false);
        hidden_.push_back(Weak<Node>(&node));
    }
    void hideEmptyHints(Node& node) {
        for (const Ref<Node>& child : node.children()) {
            if (!child->visible() || dynamic_cast<Button*>(child.get())) continue;
            const auto* image = dynamic_cast<Image*>(child.get());
            const auto* text = dynamic_cast<Text*>(child.get());
            if (image && image->picture().starts_with(kEmptyPicture)) return hide(node);
            if (text && showsZero(text->text())) hide(*child);
            else hideEmptyHints(*child);
        }
    }

    std::string contentId_;  // "#2", for example, if several tabs share the place
    Weak<Node> card_;
    std::vector<Weak<Node>> hidden_;
};

LoadState* loadStateOf(Node* screen, const std::string& place) {
    for (const Ref<Node>& child : screen->children())
        if (auto* state = dynamic_cast<LoadState*>(child.get()); state && state->name() == place) return state;
    LoadState* newState = screen->add<LoadState>();
    newState->setName(place);
    return newState;
}
}  // namespace

void loadWithRetry(Node* screen, std::function<void()> request, const std::string& place,
                   std::function<bool()> hasData) {
    const size_t hashAt = std::min(place.find('#'), place.size());
    const std::string contentId = place.substr(hashAt);
    LoadState* state = loadStateOf(screen, place.substr(0, hashAt));
    if (state->begin(contentId, hasData && hasData())) return request();
    auto retry = [=] { loadWithRetry(screen, request, place, hasData); };
    auto onProgress = [=](bool succeeded, int pending) {
        if (pending > 0 || state->hasLoaded || !state->isContent(contentId)) return;
        state->removeCard();
        state->hasLoaded = succeeded || (hasData && hasData());
        if (!state->hasLoaded) state->showRetryCard(retry, hasData);
    };
    RequestWatch::run(request, ifValid(state, onProgress));
}

void hideUntilFilled(Node* view) {
    view->setOpacity(0);
    view->run(Act::sequence({Act::wait(kMaxHiddenSeconds), Act::fadeIn(kFadeSeconds)}));
}

void showFilled(Node* view) { view->run(Act::fadeIn(kFadeSeconds)); }
