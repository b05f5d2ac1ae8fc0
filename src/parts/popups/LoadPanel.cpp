#include "src/parts/popups/LoadPanel.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"

namespace {
// When the overlay's box with the spinner appears. A `delayed` overlay only blocks touches at first, so that quick
// requests show nothing.
enum Kind { delayed, dimmed, login, toHall };
constexpr double kBoxDelay = 2, kLoginBoxDelay = 0.5;
constexpr int kDim = 155, kDimToHall = 100;

// A loading overlay that several requests share. It counts them, and hides when the last one has ended.
class Overlay {
public:
    Overlay(const char* name, const char* layout, const char* spinner, Kind defaultKind)
        : name_(name), layout_(layout), spinner_(spinner), defaultKind_(defaultKind) {}

    bool show(const LoadPara& para) {
        Node* root = MainScene::root();
        Node* parent = para.node ? para.node : root;
        if (!parent) return false;
        if (root_.get() != root) {  // after a restart, the old overlay is gone
            root_ = root;
            open_ = 0;
        }
        if (!isValid(panel_)) build(parent, para);  // the first time, or after its old parent has gone
        if (!isValid(panel_)) return false;
        setMessage(para.content);
        panel_->setVisible(true);
        apply(para.type.value_or(defaultKind_));
        AM::setGlobalOrder(panel_.get(), para.order.value_or(TM::tier::loadjz));
        ++open_;
        return true;
    }

    void remove(bool all) {
        open_ = all ? 0 : std::max(0, open_ - 1);
        if (open_ == 0 && isValid(panel_)) panel_->setVisible(false);
    }

    Node* panel() const { return panel_.get(); }

private:
    void build(Node* parent, const LoadPara& para) {
        Node* panel = AM::addAction(parent, {}, layout_, {.loop = true});
        if (!panel) return;
        panel->setName(name_);
        panel->setOrder(para.order.value_or(TM::tier::loadjz));
        AM::setScreen(panel);
        Node* bg = AM::getNode(panel, "bg");
        Node* touch = AM::getNode(panel, "touch");
        Text* tip = AM::getNode<Text>(bg, "tip");
        if (!bg || !touch || !tip) return panel->remove();
        if (para.posy) bg->setY(*para.posy);
        if (Skeleton* spinner = AM::addSpine(bg, spinner_)) spinner->setOrder(-1);
        panel_ = panel;
        touch_ = touch;
        bg_ = bg;
        tip_ = tip;
        defaultText_ = tip->text();
    }

    // A text stays until another replaces it, or until the overlay hides.
    void setMessage(const std::string& content) {
        if (!content.empty()) tip_->setText(content);
        else if (open_ == 0) tip_->setText(defaultText_);
    }

    void apply(int kind) {
        touch_->setTouchEnabled(true);  // blocks touches on what is below
        switch (kind) {
            case delayed:
                touch_->setOpacity(0);
                showBox(kBoxDelay);
                break;
            case dimmed:
                touch_->setOpacity(kDim);
                break;
            case login:
                showBox(kLoginBoxDelay, kDim);
                break;
            case toHall:
                if (defaultKind_ != delayed) break;  // ads have no such kind
                touch_->setOpacity(kDimToHall);
                bg_->stopActions();
                bg_->setVisible(true);
                break;
            default:
                break;
        }
    }

    void showBox(double seconds, std::optional<int> dim = {}) {
        bg_->stopActions();  // cancels the delay of an earlier request
        bg_->setVisible(false);
        bg_->run(Act::sequence({Act::wait(seconds), Act::show(), Act::call([this, dim] {
                                    if (dim) touch_->setOpacity(*dim);
                                })}));
    }

    const char* name_;
    const char* layout_;
    const char* spinner_;
    Kind defaultKind_;
    int open_ = 0;
    std::string defaultText_;
    Weak<Node> root_, panel_, touch_, bg_;
    Weak<Text> tip_;
};

Overlay requestOverlay("LoadPanel", "common/load.csb", "spine/loading/loading", delayed);
Overlay adOverlay("LoadPanel2", "common/load2.csb", "spine/loading/ggloading", dimmed);
constexpr double kAdTimeout = 10;

// While one of these dialogs is open, the overlay for requests isn't shown.
std::vector<Weak<Node>> uncoveredDialogs;
bool isSuspended() {
    return std::ranges::any_of(uncoveredDialogs, [](const Weak<Node>& dialog) { return isValid(dialog); });
}
}  // namespace

namespace LoadMg {
bool showLoad(LoadPara para) { return !PM.forceNoShowNet && !isSuspended() && requestOverlay.show(para); }
void removeLoad(bool removeAll) { requestOverlay.remove(removeAll); }
void suspendFor(Node* dialog) {
    if (!isSuspended()) uncoveredDialogs.clear();
    uncoveredDialogs.emplace_back(dialog);
}
}  // namespace LoadMg

namespace LoadMg2 {
bool showLoad(LoadPara para) {
    if (!adOverlay.show(para)) return false;
    adOverlay.panel()->run(Act::sequence({Act::wait(kAdTimeout), Act::call([] { removeLoad(); })}));
    return true;
}
void removeLoad(bool removeAll) { adOverlay.remove(removeAll); }
}  // namespace LoadMg2
