/*
 * Watches the first load of a place and puts up a card with a retry button if it fails.
 * `loadWithRetry` keeps a `LoadState` node below the screen for each place; `begin` tells whether
 * something is there already, and if not, the result of the requests decides between marking the
 * place as loaded and showing the card. The card's button calls `loadWithRetry` again, which takes
 * the card down first. Whatever the card has hidden is remembered and comes back with
 * `removeCard`.
 */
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
constexpr const char *kWindow = "kit/window", *kNothing = "kit/asleep";
constexpr Color kInk{42, 50, 87};
constexpr double kMargin = 24;
constexpr double kMaxHiddenSeconds = 0.5, kFadeSeconds = 0.15;

// "0", "今日0", "0/15", but not "10" or "0.5"
bool showsZero(const std::string& text) {
    // For the first character, `i - 1` wraps to the largest `size_t`, which fails the test against
    // the size, so nothing before the text is read. The cast is needed because bytes of Chinese
    // characters may be negative as `char`, which `isdigit` doesn't allow.
    auto numeric = [&](size_t i) {
        return i < text.size() && (std::isdigit((unsigned char)text[i]) || text[i] == '.');
    };
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] == '0' && !numeric(i - 1) && !numeric(i + 1)) return true;
    return false;
}

// Searches depth first and skips hidden branches, so a window that isn't on show can't become the
// card's host.
Node* windowIn(Node& node) {
    if (auto* image = dynamic_cast<Image*>(&node); image && image->picture().starts_with(kWindow)) return image;
    for (const Ref<Node>& child : node.children())
        if (Node* found = child->visible() ? windowIn(*child) : nullptr) return found;
    return nullptr;
}

// Two of them at one place are one too many: the upper one stays, since the other may be in a window beneath.
std::vector<Weak<Node>> cards;
bool isUnderOtherCard(const Node& card) {
    std::erase_if(cards, [](const Weak<Node>& one) { return !isValid(one); });
    const auto middle = [](const Node& node) { return node.worldPoint({node.width() / 2, node.height() / 2}); };
    return std::ranges::any_of(cards, [&](const Weak<Node>& one) {
        const Node& other = *one.get();
        // Only a card on show can hide another. They share a place if the middle of either lies
        // within the other, which also catches a small card beside the middle of a large one.
        return other.visibleInTree() && isDrawnAbove(other, card) &&
               (other.containsPoint(middle(card)) || card.containsPoint(middle(other)));
    });
}

// Below its screen as long as that stands: whether what it waits for has come, and the card until then.
class LoadState : public Node {
public:
    void showRetryCard(const std::function<void()>& again, const std::function<bool()>& known) {
        // In a panel, the layout must be the first child, so load it before asking for data. Any
        // other screen is its own layout.
        Node* layout = dynamic_cast<BaseGame*>(parent()) ? parent()->children().front().get() : parent();
        const CheckedPtr<Node> part = name().empty() ? nullptr : layout->find(name());
        Node* window = windowIn(*layout);
        Ref<Node> card = Layouts::load("kit/again.csb");
        if (!card) return;
        // Comes before the card is added, since the card may go into this very layout and the walk
        // would then reach its nodes, too.
        hideEmptyHints(part ? *part : *layout);
        card->setName("again");
        const ByName view(card.get());
        if (window) {  // on light ground it needs none of its own
            view.setVisible("plate", false);
            view.node<Text>("text")->setColor(kInk);
        }
        // Inside what may still be popping up.
        Node* host = part ? part->parent() : window ? window : layout;
        // The box of the part is in its parent's coordinates, which is why the card becomes its
        // sibling and not its child.
        const Rect room = part ? part->box() : Rect{0, 0, host->width(), host->height()};
        // Shrinks the card to fit but never enlarges it: a card of 400 x 150 in a room of 300 x
        // 200 gets min(1, 276 / 400, 176 / 150) = 0.69.
        card->setScale(
            std::min({1.0, (room.width - kMargin) / card->width(), (room.height - kMargin) / card->height()}));
        card->setPosition({room.x + room.width / 2, room.y + room.height / 2});
        view.onTap("btn_go", again);
        host->addChild(card);
        // For a list shared by tabs, the part itself is hidden, as it may hold another tab's rows.
        // The card then follows the visibility of the parent; following the hidden part would hide
        // the card as well.
        Node* shows = part && !about_.empty() ? part->parent() : part.get();
        if (shows != part) hide(*part);
        if (shows)
            card->every(0, [card = card.get(), shows](double) {
                card->setVisible(shows->visibleInTree() && !isUnderOtherCard(*card));
            });
        // Something other than this request may fill the place, so `known` is asked again and
        // again while the card stands.
        if (known)
            card->every(0, [this, known](double) {
                if (!known()) return;
                hasLoaded = true;
                removeCard();
            });
        cards.push_back(Weak<Node>(card.get()));
        card_ = Weak<Node>(card.get());
    }
    // Can be called without a card, and twice in a row: the list is emptied after its nodes are
    // shown again.
    void removeCard() {
        if (::isValid(card_)) card_->remove();
        for (const Weak<Node>& one : hidden_)
            if (::isValid(one)) one->setVisible(true);
        hidden_.clear();
    }
    // True: that is there already.
    bool begin(const std::string& about, bool known) {
        // After "#1", a call for "#2" counts as a first load again, though the place is the same.
        if (std::exchange(about_, about) != about) hasLoaded = false;
        hasLoaded |= known;
        removeCard();
        return hasLoaded;
    }
    bool isAbout(const std::string& about) const { return about == about_; }
    bool hasLoaded = false;

private:
    void hide(Node& node) {
        // What the screen itself had hidden isn't recorded, or `removeCard` would show it.
        if (!node.visible()) return;
        node.setVisible(false);
        hidden_.push_back(Weak<Node>(&node));
    }
    // A picture that says there is nothing takes its whole parent node with it, whereas a zero
    // takes only its own text. Buttons are left out with all that is in them.
    void hideEmptyHints(Node& node) {
        for (const Ref<Node>& child : node.children()) {
            if (!child->visible() || dynamic_cast<Button*>(child.get())) continue;
            const auto* image = dynamic_cast<Image*>(child.get());
            const auto* text = dynamic_cast<Text*>(child.get());
            if (image && image->picture().starts_with(kNothing)) return hide(node);
            if (text && showsZero(text->text())) hide(*child);
            else hideEmptyHints(*child);
        }
    }

    std::string about_;
    Weak<Node> card_;
    std::vector<Weak<Node>> hidden_;
};

// The name of the state is the name of the part, so repeated calls for one place share a state.
LoadState* loadStateOf(Node* screen, const std::string& part) {
    for (const Ref<Node>& child : screen->children())
        if (auto* waits = dynamic_cast<LoadState*>(child.get()); waits && waits->name() == part) return waits;
    LoadState* fresh = screen->add<LoadState>();
    fresh->setName(part);
    return fresh;
}
}  // namespace

void loadWithRetry(Node* screen, std::function<void()> ask, const std::string& place, std::function<bool()> known) {
    // "list#2" gives the name "list" and the rest "#2". Without a "#", `min` sets the mark to the
    // length, and the rest is empty.
    const size_t mark = std::min(place.find('#'), place.size());
    const std::string about = place.substr(mark);
    LoadState* waits = loadStateOf(screen, place.substr(0, mark));
    // Later loads go out unwatched, so their failure puts no card over what is known.
    if (waits->begin(about, known && known())) return ask();
    auto heard = [=](bool well, int left) {
        // Waits for the last request, and drops a result that comes after the place was filled or
        // switched to another tab.
        if (left > 0 || waits->hasLoaded || !waits->isAbout(about)) return;
        // An earlier load may have put up a card meanwhile; without this, a second one would join
        // it.
        waits->removeCard();
        waits->hasLoaded = well || (known && known());
        if (!waits->hasLoaded) waits->showRetryCard([=] { loadWithRetry(screen, ask, place, known); }, known);
    };
    // The screen may be gone when the result comes, and `waits` with it.
    RequestWatch::run(ask, ifValid(waits, heard));
}

// Without a call of `showFilled`, the view is fully there after 0.5 + 0.15 = 0.65 seconds.
void hideUntilFilled(Node* view) {
    view->setOpacity(0);
    view->run(Act::sequence({Act::wait(kMaxHiddenSeconds), Act::fadeIn(kFadeSeconds)}));
}

void showFilled(Node* view) { view->run(Act::fadeIn(kFadeSeconds)); }
