/*
 * Keeps two waiting overlays, plain and advert, each shared by its callers through a count. show
 * builds the panel if there is none, makes it visible and adds one; remove takes one off, or all,
 * and hides the panel at zero. LoadMg passes calls on to the plain overlay, unless
 * PM.forceNoShowNet is set, and LoadMg2 to the advert one, where a timer also takes the wait off
 * after kAdvertWaits seconds. A show that returned false hasn't been counted.
 */
#include "src/app/PanelTools/LoadPanel.h"

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"

namespace {
// One overlay, shared by all that wait, with the number of those that do.
class Overlay {
public:
    Overlay(const char* layout, const char* spinner, int defaultType)
        : layout_(layout), spinner_(spinner), defaultType_(defaultType) {}

    bool show(const LoadPara& para) {
        Node* parent = para.node ? para.node : MainScene::root();
        if (!parent) return false;
        // The panel goes with its parent, and is then built anew. As long as it lives, a later
        // caller's node, posy and content have no effect.
        if (!there(panel_)) build(parent, para);
        if (!there(panel_)) return false;
        panel_->setVisible(true);
        apply(para.type.value_or(defaultType_), para.order.value_or(TM::tier::loadjz));
        // Two shows and one remove leave 1, so the panel stays for the one that still waits.
        ++open_;
        return true;
    }

    void remove(bool all) {
        // Kept from falling below 0: at -1 the next show would only reach 0, and wouldn't count as
        // a wait.
        open_ = all ? 0 : std::max(0, open_ - 1);
        if (open_ == 0 && there(panel_)) panel_->setVisible(false);
    }

    Node* panel() const { return panel_.get(); }

private:
    void build(Node* parent, const LoadPara& para) {
        // Waits counted on a lost panel don't pass to the new one.
        open_ = 0;
        Node* panel = AM::addAction(parent, {}, layout_, {.loop = true});
        if (!panel) return;
        panel->setName(layout_);
        panel->setOrder(para.order.value_or(TM::tier::loadjz));
        AM::setScreen(panel);
        panel_ = Weak<Node>(panel);
        Node* bg = AM::getNode(panel, "bg");
        if (!bg) return;
        if (para.posy) bg->setY(*para.posy);
        if (auto* tip = dynamic_cast<Text*>(AM::getNode(bg, "tip")); tip && !para.content.empty())
            tip->setText(para.content);
        if (Skeleton* spinner = AM::addSpine(bg, spinner_)) spinner->setOrder(-1);
    }

    // Sets the look for this caller: type 0 blocks touches unseen and shows bg after 2 seconds, 1
    // dims at once, 2 shows bg and dims after half a second, and 3 shows bg at once, on the plain
    // overlay only.
    void apply(int type, int order) {
        Node* touch = AM::getNode(panel_.get(), "touch");
        Node* bg = AM::getNode(panel_.get(), "bg");
        if (!touch || !bg) return;
        touch->setTouchEnabled(true);  // nothing below it takes a touch while it is shown
        auto later = [&](double seconds, int dim) {
            // Drops the delay of an earlier show, which would otherwise still run beside the new
            // one.
            bg->stopActions();
            bg->setVisible(false);
            bg->run(Act::sequence({Act::wait(seconds), Act::show(), Act::call([touch, dim] {
                                       // A dim of 0 leaves the opacity alone.
                                       if (dim) touch->setOpacity(dim);
                                   })}));
        };
        switch (type) {
            case 0:
                touch->setOpacity(0), later(2, 0);
                break;
            case 1:
                touch->setOpacity(155);
                break;
            case 2:
                later(0.5, 155);
                break;
            case 3:
                if (defaultType_ != 0) break;
                touch->setOpacity(100);
                bg->stopActions();
                bg->setVisible(true);
                break;
            default:
                break;
        }
        // Done at each show, since callers on the same panel may ask for different orders.
        AM::setGlobalOrder(panel_.get(), order);
    }

    const char* layout_;
    const char* spinner_;
    int defaultType_, open_ = 0;
    Weak<Node> panel_;
};

Overlay plain("common/load.csb", "spine/loading/loading", 0);
Overlay advert("common/load2.csb", "spine/loading/ggloading", 1);
constexpr double kAdvertWaits = 10;
}  // namespace

namespace LoadMg {
bool showLoad(LoadPara para) { return !PM.forceNoShowNet && plain.show(para); }
void removeLoad(bool bFin) { plain.remove(bFin); }
}  // namespace LoadMg

namespace LoadMg2 {
bool showLoad(LoadPara para) {
    if (!advert.show(para)) return false;
    // show returned true, so the panel is there and can be used without a check.
    advert.panel()->run(Act::sequence({Act::wait(kAdvertWaits), Act::call([] { removeLoad(); })}));
    return true;
}
void removeLoad(bool bFin) { advert.remove(bFin); }
}  // namespace LoadMg2
