/*
 * Puts pictures from links on nodes and opens players' profiles. A request first records its link
 * in `wanted`, then looks for the picture in the cache and downloads it if need be; when the
 * download ends, the link is compared again before the node is touched. Avatars go through one
 * more layer, a map of weak pointers that lets several nodes share one frame, and show a
 * placeholder in the meantime. Both kinds of picture share the cache code but have separate
 * folders.
 */
#include "src/parts/players/Avatar.h"

#include <map>
#include <vector>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Download.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/PerNode.h"
#include "src/parts/windows/Panels.h"
#include "src/player/ChatEntry.h"
#include "src/player/User.h"

namespace {
constexpr const char *kPicture = "head_image_add", *kTouch = "head_click_image";
constexpr const char *kPlaceholder = "hall/head_yuan.png", *kMask = "common/head_stencil.png",
                     *kTouchPicture = "common/bg_2.png";
// The tap area lies above the picture and also above the frame of addHeadBox, which has order 10;
// otherwise the frame would cover it.
constexpr int kPictureOrder = 1, kTouchOrder = 20;

// The file that serves a link, below the writable path.
std::string cacheName(const std::string& link) { return md5(link) + ".png"; }
// The parts are simply joined, so `folder` must end in a slash.
std::string cachePath(const std::string& folder, const std::string& link) {
    return Files::writablePath() + folder + cacheName(link);
}

// What each node was last asked to show: a slow download for an earlier link only fills the cache.
PerNode<std::string> wanted;
// The node is checked first, as it may be gone by the time a download ends.
bool stillWants(const Weak<Node>& node, const std::string& link) {
    return isValid(node) && wanted.of(node.get()) == link;
}

// A cached file that is no picture is thrown away, so that it is fetched again.
FrameRef cached(const std::string& path) {
    if (!Files::isFile(path)) return nullptr;
    FrameRef frame = Pictures::fromFile(path);
    if (!frame) Files::removeFile(path);
    return frame;
}

// Long lists of players would pile up their pictures: each is kept only while it is shown, once for all places.
FrameRef avatar(const std::string& link) {
    // Weak pointers, so that this map does not itself keep a picture alive. The nodes that show a
    // frame own it, and the entry expires with the last of them.
    static std::map<std::string, std::weak_ptr<const Frame>> shown;
    const std::string path = cachePath("head/", link);
    if (const auto found = shown.find(path); found != shown.end() && !found->second.expired())
        return found->second.lock();
    // An empty link has no picture, so the disk is not even asked.
    FrameRef frame = link.empty() ? nullptr : cached(path);
    Pictures::unload(path);
    // Each miss also sweeps out the entries whose pictures are gone, so the map does not grow with
    // every player ever seen.
    std::erase_if(shown, [](const auto& one) { return one.second.expired(); });
    if (frame) shown[path] = frame;
    return frame;
}

// Repeats until no child has the name, since a lookup gives only one at a time.
void removeAll(Node* node, const char* name) {
    while (Node* old = node->child(name)) old->remove();
}

// Replaces the node's earlier picture, so it can run twice for one request: first with the
// placeholder, then with the download. An empty `masSprite` means the circle. Without `pos`, a
// node of 80 by 80 gets its picture at {40, 40}.
void put(Node* node, FrameRef frame, const AM::HeadPara& para) {
    removeAll(node, kPicture);
    auto image = make<Image>();
    image->setName(kPicture);
    image->setPicture(std::move(frame));
    if (para.isClip) image->setMask(para.masSprite.empty() ? kMask : para.masSprite);
    image->setSize({para.clipSize, para.clipSize});
    image->setPosition(para.pos.value_or(Vec2{node->width() / 2, node->height() / 2}));
    image->setGrey(para.gray);
    node->addChild(image, kPictureOrder);
}

void addTouch(Node* node, const AM::HeadPara& para) {
    // Removed before the check below, so that a node used again for a system message, or for
    // nobody, does not keep the tap of its previous player.
    removeAll(node, kTouch);
    if (para.accid.empty() || para.accid == ChatHistory::sysMsgAccid) return;
    auto touch = make<Image>(kTouchPicture);
    touch->setName(kTouch);
    touch->setSize({para.clipSize, para.clipSize});
    touch->setPosition({node->width() / 2, node->height() / 2});
    // Copies the two values, because `para` is a reference and the tap comes long after this call.
    touch->onClick([accid = para.accid, family = para.showFamilyBtn] {
        AM::printLog("点击了头像");
        AM::playSound(TM::CLICK_BUT);
        AM::openUserInfoPanel(accid, family);
    });
    node->addChild(touch, kTouchOrder);
}

void fetch(Node* node, const std::string& link, const AM::HeadPara& para) {
    // Holds the node weakly, so a pending download does not keep a closed screen's node alive. If
    // the file turns out to be no picture, avatar() returns null and the placeholder stays.
    AM::dlRes(link, cacheName(link), Files::writablePath() + "head/", [node = Weak<Node>(node), link, para] {
        if (!stillWants(node, link)) return;
        if (FrameRef frame = avatar(link)) put(node.get(), frame, para);
    });
}

struct OpenProfile {
    std::string accid;
    Weak<Node> panel;
};
std::vector<OpenProfile> profiles;  // one's own, and one other player's
}  // namespace

namespace AM {
void addHead(Node* node, const std::string& figure_url, HeadPara para) {
    if (!node) return;
    // Must come before any return, even for an empty or cached link: it is what stops a download
    // begun for the node's previous link from replacing the new picture.
    wanted.of(node) = figure_url;
    addTouch(node, para);
    if (FrameRef frame = avatar(figure_url)) return put(node, frame, para);
    HeadPara placeholder = para;
    // The placeholder is shown without a mask but keeps the size, position and grey of the
    // request. `para` itself stays unchanged for the download.
    placeholder.isClip = false;
    put(node, Pictures::find(kPlaceholder), placeholder);
    if (!figure_url.empty()) fetch(node, figure_url, para);
}

// The icon text of a frame has two parts: the number of its animation file and the clip to play.
// An unknown id falls back to the default frame's row.
Skeleton* addHeadBox(Node* node, int64_t picFrameId, double size) {
    constexpr const char* kFrames = "spine/userinfo/touxiangkuang";
    constexpr double kOwnSize = 125;
    constexpr int kAbove = 10;
    if (!node) return nullptr;
    const PlainRow* row = GD::pictureFrame[picFrameId];
    if (!row) row = GD::pictureFrame[PM.defaultPicFrameId];
    std::vector<std::string> icon = splitStr(row ? (*row)["icon"].text() : "");
    // Ensures that both parts exist, even if the row is missing or its text has only one.
    icon.resize(2);
    const int fileIndex = int(Json(icon[0]).integer(1));
    const std::string numbered = kFrames + ("_" + icon[0]);

    auto frame = node->child<Skeleton>("touxiangkuang");
    // The tag holds the file number of the frame on the node. With the same number, another clip
    // on the same skeleton is enough; with another, the skeleton must be replaced.
    if (frame && frame->tag() != fileIndex) frame->remove(), frame = nullptr;
    if (frame) {
        playSpine(frame, {.playName = icon[1]});
        return frame;
    }
    // Number 3 uses the file ending in "_3" if there is one. Numbers up to 1, and those without a
    // file, use the plain name.
    frame = addSpine(node, fileIndex > 1 && Skeleton::exists(numbered) ? numbered : kFrames,
                     {.playName = icon[1], .startFrame = 1});
    if (!frame) return nullptr;
    // The animation is drawn for 125, so a size of 80 gives a scale of 0.64.
    frame->setScale(size / kOwnSize);
    frame->setOrder(kAbove);
    frame->setName("touxiangkuang");
    frame->setTag(fileIndex);
    return frame;
}

bool loadImage(Image* node, const std::string& figure_url, std::optional<Size> clipSize,
               std::function<void()> callBack) {
    if (figure_url.empty()) {
        Log::warn("loadImage without a link");
        return false;
    }
    const std::string path = cachePath("photo/", figure_url);
    if (node) wanted.of(node) = figure_url;
    // Captures by value, as it may run after this call has returned. It needs an image that is not
    // null.
    auto apply = [clipSize, callBack, path](Image* image) {
        FrameRef frame = cached(path);
        if (!frame) return false;
        image->setPicture(frame);
        if (clipSize) {
            image->setMask(kMask);
            image->setSize(*clipSize);
        }
        if (callBack) callBack();
        return true;
    };
    // Without a node, the file only has to exist. With one, it must also load: a broken file was
    // deleted by cached(), so the download below fetches it anew.
    if (node ? apply(node) : Files::isFile(path)) return true;
    dlRes(figure_url, cacheName(figure_url), Files::writablePath() + "photo/",
          [apply, figure_url, image = Weak<Image>(node)] {
              // For a call without a node this check fails, so the file is only stored and
              // `callBack` is not called.
              if (stillWants(Weak<Node>(image.get()), figure_url)) apply(image.get());
          });
    return false;
}

void openUserInfoPanel(const std::string& accid, bool showFamilyBtn) {
    if (accid == kComputerAccount || !MainScene::root()) return;
    const std::string who = accid.empty() ? PD::user.accid : accid;
    const bool own = who == PD::user.accid;
    // Keeps an open panel only if it is of the other kind, one's own or another player's. With
    // one's own and player A's open, a call for player B closes A's and leaves one's own. Entries
    // whose panel is already gone are dropped too.
    std::erase_if(profiles, [own](const OpenProfile& open) {
        if (isValid(open.panel) && (open.accid == PD::user.accid) != own) return false;
        if (isValid(open.panel)) open.panel->remove();
        return true;
    });
    BaseGame* panel =
        Panels::open("UserInfoPanel", {{"accid", who}, {"showFamilyBtn", showFamilyBtn}}, MainScene::root());
    if (!panel) return;
    profiles.push_back({who, Weak<Node>(panel)});
}
}  // namespace AM
