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
constexpr const char *kPictureName = "head_image_add", *kTouchName = "head_click_image";
constexpr const char *kPlaceholder = "hall/head_yuan.png", *kMask = "common/head_stencil.png",
                     *kTouchPicture = "common/bg_2.png";
constexpr int kPictureOrder = 1, kTouchOrder = 20;

std::string cacheName(const std::string& link) { return md5(link) + ".png"; }
std::string cachePath(const std::string& folder, const std::string& link) {
    return Files::writablePath() + folder + cacheName(link);
}

// The link that each node shows or waits for. The picture of an earlier link only goes to the cache.
PerNode<std::string> requestedLinks;
bool isStillRequested(const Weak<Node>& node, const std::string& link) {
    return isValid(node) && requestedLinks.of(node.get()) == link;
}

// Returns a cached picture. Deletes a file that isn't a picture, so that it is downloaded again.
FrameRef loadCached(const std::string& path) {
    if (!Files::isFile(path)) return nullptr;
    FrameRef frame = Pictures::fromFile(path);
    if (!frame) Files::removeFile(path);
    return frame;
}

// Returns a cached avatar. To save memory in long lists, all nodes share its picture, which is unloaded when none shows
// it.
FrameRef loadAvatar(const std::string& link) {
    static std::map<std::string, std::weak_ptr<const Frame>> picturesInUse;
    const std::string path = cachePath("head/", link);
    if (const auto found = picturesInUse.find(path); found != picturesInUse.end() && !found->second.expired())
        return found->second.lock();
    FrameRef frame = link.empty() ? nullptr : loadCached(path);
    Pictures::unload(path);
    std::erase_if(picturesInUse, [](const auto& entry) { return entry.second.expired(); });
    if (frame) picturesInUse[path] = frame;
    return frame;
}

void removeAll(Node* node, const char* name) {
    while (Node* old = node->child(name)) old->remove();
}

void showPicture(Node* node, FrameRef frame, const AM::HeadPara& para) {
    removeAll(node, kPictureName);
    auto image = make<Image>();
    image->setName(kPictureName);
    image->setPicture(std::move(frame));
    if (para.isClip) image->setMask(para.masSprite.empty() ? kMask : para.masSprite);
    image->setSize({para.clipSize, para.clipSize});
    image->setPosition(para.pos.value_or(Vec2{node->width() / 2, node->height() / 2}));
    image->setGrey(para.gray);
    node->addChild(image, kPictureOrder);
}

void addTapArea(Node* node, const AM::HeadPara& para) {
    removeAll(node, kTouchName);
    if (para.accid.empty() || para.accid == ChatHistory::sysMsgAccid) return;
    auto tapArea = make<Image>(kTouchPicture);
    tapArea->setName(kTouchName);
    tapArea->setSize({para.clipSize, para.clipSize});
    tapArea->setPosition({node->width() / 2, node->height() / 2});
    tapArea->onClick([accid = para.accid, showFamilyBtn = para.showFamilyBtn] {
        AM::printLog("点击了头像");
        AM::playSound(TM::CLICK_BUT);
        AM::openUserInfoPanel(accid, showFamilyBtn);
    });
    node->addChild(tapArea, kTouchOrder);
}

void fetch(Node* node, const std::string& link, const AM::HeadPara& para) {
    AM::dlRes(link, cacheName(link), Files::writablePath() + "head/", [node = Weak<Node>(node), link, para] {
        if (!isStillRequested(node, link)) return;
        if (FrameRef frame = loadAvatar(link)) showPicture(node.get(), frame, para);
    });
}

struct OpenProfile {
    std::string accid;
    Weak<Node> panel;
};
std::vector<OpenProfile> profiles;  // at most the player's own and that of one other player
}  // namespace

namespace AM {
void addHead(Node* node, const std::string& figure_url, HeadPara para) {
    if (!node) return;
    requestedLinks.of(node) = figure_url;
    addTapArea(node, para);
    if (FrameRef frame = loadAvatar(figure_url)) return showPicture(node, frame, para);
    HeadPara placeholder = para;
    placeholder.isClip = false;
    showPicture(node, Pictures::find(kPlaceholder), placeholder);
    if (!figure_url.empty()) fetch(node, figure_url, para);
}

Skeleton* addHeadBox(Node* node, int64_t picFrameId, double size) {
    constexpr const char* kFrameSpine = "spine/userinfo/touxiangkuang";
    constexpr double kAvatarSize = 125;
    constexpr int kFrameOrder = 10;
    if (!node) return nullptr;
    const PlainRow* row = GD::pictureFrame[picFrameId];
    if (!row) row = GD::pictureFrame[PM.defaultPicFrameId];
    std::vector<std::string> icon = splitStr(row ? (*row)["icon"].text() : "");
    icon.resize(2);
    const int fileIndex = int(Json(icon[0]).integer(1));
    const std::string numberedSpine = kFrameSpine + ("_" + icon[0]);

    auto frame = node->child<Skeleton>("touxiangkuang");
    if (frame && frame->tag() != fileIndex) {
        frame->remove();
        frame = nullptr;
    }
    if (frame) {
        playSpine(frame, {.playName = icon[1]});
        return frame;
    }
    frame = addSpine(node, fileIndex > 1 && Skeleton::exists(numberedSpine) ? numberedSpine : kFrameSpine,
                     {.playName = icon[1], .startFrame = 1});
    if (!frame) return nullptr;
    frame->setScale(size / kAvatarSize);
    frame->setOrder(kFrameOrder);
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
    if (node) requestedLinks.of(node) = figure_url;
    auto apply = [clipSize, callBack, path](Image* image) {
        FrameRef frame = loadCached(path);
        if (!frame) return false;
        image->setPicture(frame);
        if (clipSize) {
            image->setMask(kMask);
            image->setSize(*clipSize);
        }
        if (callBack) callBack();
        return true;
    };
    if (node ? apply(node) : Files::isFile(path)) return true;
    dlRes(figure_url, cacheName(figure_url), Files::writablePath() + "photo/",
          [apply, figure_url, image = Weak<Image>(node)] {
              if (isStillRequested(Weak<Node>(image.get()), figure_url)) apply(image.get());
          });
    return false;
}

void openUserInfoPanel(const std::string& accid, bool showFamilyBtn) {
    if (accid == kComputerAccount || !MainScene::root()) return;
    const std::string profileAccid = accid.empty() ? PD::user.accid : accid;
    const bool isOwn = profileAccid == PD::user.accid;
    std::erase_if(profiles, [isOwn](const OpenProfile& open) {
        if (isValid(open.panel) && (open.accid == PD::user.accid) != isOwn) return false;
        if (isValid(open.panel)) open.panel->remove();
        return true;
    });
    BaseGame* panel =
        Panels::open("UserInfoPanel", {{"accid", profileAccid}, {"showFamilyBtn", showFamilyBtn}}, MainScene::root());
    if (!panel) return;
    profiles.push_back({profileAccid, Weak<Node>(panel)});
}
}  // namespace AM
