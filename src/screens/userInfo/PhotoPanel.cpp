// The profile's page with a player's album: the chosen photo on the screen, where a large one drifts, and all photos on
// a film strip. The owner can add and delete photos.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/friends/Profile.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/Permission.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr int kPage = 1600106, kAlbumPicture = 2;
constexpr Size kScreen{840, 620};
// A photo drifts if it is larger than the screen by more than the margin.
constexpr double kThumbSize = 190, kDriftPerTick = 0.2, kDriftMargin = 20;
constexpr double kReelSteps = 6;
constexpr double kLoadTimeout = 5;  // seconds until a photo counts as lost
constexpr const char* kStoragePermission = "android.permission.WRITE_EXTERNAL_STORAGE";

// One slot on the film strip. The url and the review count for pictures only; the other two kinds
// are placeholders that showFilm() appends and that never enter photos_.
struct Photo {
    enum Kind { picture, addButton, noPhotos } kind = picture;
    std::string url;
    AM::Review review = AM::Review::passed;
};

// photos_ holds the album and chosen_ the index of the photo on the screen. Placeholders come
// after the photos on the strip, so an index means the same in both. After a change of the list
// showFilm() redraws strip and screen; after a tap on a photo choose() does.
class PhotoPanel : public BaseGame {
public:
    explicit PhotoPanel(const Json& para)
        : accid_(para["accid"].text(PD::user.accid)), own_(accid_ == PD::user.accid) {}

    void onEnter() override {
        load("userinfo/photo/photo.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        AM::setSize(node("film"), 3, {0, 1});  // down to the lower edge
        AM::setPos(node("film"), {0, -0.5});
        film_.build({.host = node("film"), .layout = "userinfo/photo/slot.csb", .muted = true},
                    [this](ListCell& cell, const Photo& photo) { fillSlot(cell, photo); });
        film_.onClick([this](const Photo& photo, int index) {
            AM::playSound(TM::CLICK_BUT);
            // The placeholder for adding works like the add button. A tap on the photo already
            // chosen does nothing, so it is not loaded again.
            if (photo.kind == Photo::addButton) return add();
            if (photo.kind == Photo::picture && index != chosen_) choose(index);
        });
        onTap("btn_add", [this] { add(); });
        onTap("btn_delete", [this] { askToDelete(); });
        onTick([this](double) { drift(); });
        request();
    }

private:
    // Loads the whole album. It also runs after an upload or a deletion that failed, to bring the
    // strip back in line with the server.
    void request() {
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            maxPhotos_ = size_t(reply.data()["maxCount"].integer());
            applyList(reply.data()["list"]);
        };
        // The inner function keeps its own copy of onReply, which is a local variable and would be
        // gone if a request were sent after this method has returned.
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("album_list", {{"_accid", accid_}}, ifValid(this, onReply));
        });
    }

    // --- The film strip

    void applyList(const Json& list) {
        // Replaces the album with a list from the server, either from request() or from the reply
        // to a deletion. The latter sets no new maximum, so maxPhotos_ keeps its value.
        photos_.clear();
        for (const Json& record : list)
            photos_.push_back({Photo::picture, record["img"].text(), AM::Review(record["state"].integer(1))});
        // From here on photos_.size() is the true length of the album, which choosePicture() needs
        // for the index of a new photo.
        loaded_ = true;
        // The old index could lie beyond the end of a shorter list, so the first photo is chosen.
        chosen_ = 0;
        showFilm();
    }
    void showFilm() {
        std::vector<Photo> slots = photos_;
        // The owner gets a slot for adding as long as there is room: with a maximum of 6, five
        // photos show it and six do not. Taking at least 1 keeps the slot in an empty album even
        // if the maximum is 0.
        if (own_ && slots.size() < std::max<size_t>(maxPhotos_, 1)) slots.push_back({.kind = Photo::addButton});
        if (!own_ && slots.empty()) slots.push_back({.kind = Photo::noPhotos});
        setVisible("btn_add", own_ && photos_.empty());
        setVisible("noPhotos", !own_ && photos_.empty());
        film_.show(std::move(slots), {.jumpTo = chosen_});
        show();
    }
    void choose(int index) {
        // Must be set before the refresh, because fillSlot() compares each cell with chosen_ to
        // mark the chosen photo.
        chosen_ = index;
        film_.refresh();
        // The reel turns by one of its six steps, 360 / 6 = 60 degrees.
        node("reel")->run(Act::ease(Ease::out2, Act::rotateBy(0.4, 360 / kReelSteps)));
        show();
    }

    // Sets each part of the cell for every kind of slot, since a cell can have shown another slot
    // before and would otherwise keep its marks.
    void fillSlot(ListCell& cell, const Photo& photo) {
        const bool picture = photo.kind == Photo::picture;
        const bool rejected = picture && photo.review == AM::Review::rejected,
                   inReview = picture && photo.review == AM::Review::waiting;
        cell.setVisible("add", photo.kind == Photo::addButton);
        cell.setVisible("nothing", photo.kind == Photo::noPhotos);
        // The test for a picture matters in an empty album: chosen_ is 0 there and so is the index
        // of the placeholder, which must not be marked.
        cell.setVisible("chosen", picture && cell.idx == chosen_);
        cell.setVisible("bar", rejected || inReview);
        cell.setVisible("rejected", rejected);
        cell.setVisible("waits", inReview);
        auto thumb = cell.node<Image>("thumb");
        // Hidden until its photo has loaded, so that a reused cell does not show the previous one.
        thumb->setVisible(false);
        if (!picture) return;
        AM::loadImage(thumb, photo.url, {}, [this, &cell, image = thumb.get(), url = photo.url] {
            const auto& slots = film_.records();
            // The list may have become shorter while the photo was loading, so the index is
            // checked before the url is compared.
            if (size_t(cell.idx) >= slots.size() || slots[size_t(cell.idx)].url != url)
                return;  // the cell shows another photo by now
            image->useNaturalSize();
            // The shorter side becomes 190 and the longer one sticks out: a photo of 380 x 760
            // gets the scale 0.5 and measures 190 x 380. The natural size must be set first, as
            // the scale is taken from it.
            image->setScale(kThumbSize / std::min(image->width(), image->height()));
            image->setVisible(true);
        });
    }

    // --- The screen

    const Photo* shownPhoto() const { return size_t(chosen_) < photos_.size() ? &photos_[size_t(chosen_)] : nullptr; }

    // Loads the chosen photo and shows it, if it is still the chosen one by then.
    void show() {
        const Photo* photo = shownPhoto();
        auto image = node<Image>("picture");
        setVisible("btn_delete", false);
        setVisible("picture", false);
        setVisible("lost", false);
        // The timer of the previous photo must not report the new one as lost.
        cancel(timeoutTimer_);
        setVisible("review", own_ && photo && photo->review != AM::Review::passed);
        // Stops the drift of the previous photo and puts the screen back to its plain size.
        placePhoto(kScreen, {});
        if (!photo) return;
        // If the photo arrives after these five seconds, showPicture() still shows it and hides
        // the notice again.
        timeoutTimer_ = after(kLoadTimeout, [this] {  // the owner can delete the photo nevertheless
            setVisible("lost", true);
            setVisible("btn_delete", own_);
        });
        setText("reviewText",
                photo->review == AM::Review::rejected ? LG::userinfoTip::shenheWTG : LG::userinfoTip::zhengzaiSH);
        // The url is copied because the pointer leads into photos_, whose elements can move or
        // vanish before the photo has loaded.
        AM::loadImage(image, photo->url, {}, [this, url = photo->url] {
            if (shownPhoto() && shownPhoto()->url == url) showPicture();
        });
    }

    void showPicture() {
        auto image = node<Image>("picture");
        cancel(timeoutTimer_);
        setVisible("lost", false);
        image->useNaturalSize();
        const double width = image->width(), height = image->height(), scale = scaleOf(width, height);
        image->setScale(scale);
        image->setVisible(true);
        setVisible("btn_delete", own_);
        const Size size{width * scale, height * scale};
        // Only the side that sticks out by more than 20 gets a scroll range. A photo of 1120 x 620
        // drifts sideways; one of 850 x 620 stays centred and loses 5 at the left and right.
        if (size.width > kScreen.width + kDriftMargin) placePhoto({size.width, kScreen.height}, {-kDriftPerTick, 0});
        else if (size.height > kScreen.height + kDriftMargin)
            placePhoto({kScreen.width, size.height}, {0, kDriftPerTick});
        else placePhoto(kScreen, {});
    }
    // Returns the scale at which a photo covers the screen. Small photos are not enlarged.
    static double scaleOf(double width, double height) {
        // A photo of 1680 x 930 gives 1041600 against 781200, so it is wider in shape than the
        // screen. Its height then sets the scale, 620 / 930, and it measures 1120 x 620. A photo
        // of 600 x 400 keeps the scale 1.
        const double photoRatio = width * kScreen.height,
                     screenRatio = height * kScreen.width;  // compares the aspect ratios without dividing
        if (photoRatio > screenRatio) return height > kScreen.height ? kScreen.height / height : 1;
        return width > kScreen.width ? kScreen.width / width : 1;
    }

    // Places a photo on the screen. `drift` is its movement in each tick, 0 if it fits.
    void placePhoto(Size content, Vec2 drift) {
        auto screen = node<ScrollView>("screen");
        const bool moves = drift.x != 0 || drift.y != 0;
        screen->setInnerSize(content);
        screen->setDraggable(moves);
        // Starts at the ends from which the drift leads into the range: x falls from 0, y rises
        // from its minimum.
        screen->setOffset({0, screen->minOffset().y});
        node("picture")->setPosition({content.width / 2, content.height / 2});
        drift_ = drift;
    }
    void drift() {
        if (drift_.x == 0 && drift_.y == 0) return;
        auto screen = node<ScrollView>("screen");
        // This is the offset that the next step would reach. Checking it before moving lets the
        // photo turn in time.
        const Vec2 offset = screen->offset() + drift_;
        // The offsets run from this minimum up to 0. For a content width of 1120 it is 840 - 1120
        // = -280, so at 0.2 per tick one way takes 1400 ticks.
        const Vec2 minOffset{kScreen.width - screen->innerSize().width, kScreen.height - screen->innerSize().height};
        drift_ = {nextDrift(drift_.x, offset.x, minOffset.x), nextDrift(drift_.y, offset.y, minOffset.y)};
        screen->shift(drift_);
    }
    // Along one axis: turns back at both ends.
    static double nextDrift(double drift, double offset, double minOffset) {
        // An axis without drift stays still; otherwise the checks below would set it moving, as
        // its offset and its minimum are both 0.
        if (drift == 0) return 0;
        if (offset <= minOffset) return kDriftPerTick;
        return offset >= 0 ? -kDriftPerTick : drift;
    }

    // --- Adding and deleting photos

    void add() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "1");
        AM::hasPermission(AM::Permission::album, kStoragePermission, ifValid(this, [this] { choosePicture(); }));
    }
    void choosePicture() {
        // Before the list has arrived, the size of photos_ says nothing about the album, and the
        // index below would be wrong.
        if (!loaded_) return;
        const int index = int(photos_.size());
        // The photo is appended with the review result that came back, so fillSlot() can mark one
        // that waits or was rejected. It becomes the chosen one.
        auto onReviewed = [this](const std::string& url, AM::Review result) {
            photos_.push_back({Photo::picture, url, result});
            chosen_ = int(photos_.size()) - 1;
            showFilm();
        };
        auto onPicked = [this, index, onReviewed](const Reply& reply) {
            const std::string url = reply["pictureUrl"].text();
            // Without a picture there is nothing to upload, and no tip is shown.
            if (url.empty()) return;
            AM::reqReviewResource({.scene = AM::Upload::album, .filePath = url, .albumIdx = index},
                                  ifValid(this, [onReviewed, url](AM::Review result) { onReviewed(url, result); }),
                                  ifValid(this, [this] { request(); }));  // the server may have added it nevertheless
        };
        Machine::requestMsg("selectPicture", {{"type", kAlbumPicture}}, ifValid(this, onPicked));
    }

    // A photo in review cannot be deleted: the player gets a tip and no dialog.
    void askToDelete() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "2");
        if (!shownPhoto()) return;
        if (shownPhoto()->review == AM::Review::waiting) return TipMg::showTip(LG::userinfoTip::zhengzaiSHZ);
        BaseGame* dialog = Panels::open("PhotoDeletePanel", {}, this);
        if (!dialog) return;
        // Index and url are captured when the dialog opens, so the confirmation applies to the
        // photo shown then, even if the choice or the list changes meanwhile.
        dialog->whenDecided([this, index = chosen_, url = shownPhoto()->url](const Json& confirmed) {
            if (confirmed.isSet()) deletePhoto(index, url);
        });
    }
    void deletePhoto(int index, const std::string& url) {
        auto onReply = [this](const Reply& reply) {
            if (reply.ok()) return applyList(reply.data()["list"]);
            TipMg::showTip(reply.message());
            request();  // the server may have deleted it nevertheless
        };
        Machine::requestMsg("delete_album_picture", {{"albumIdx", index}, {"img", url}}, ifValid(this, onReply));
    }

    // Must be declared before own_, because members are initialized in this order and own_ is
    // computed from accid_.
    const std::string accid_;
    const bool own_;
    bool loaded_ = false;
    std::vector<Photo> photos_;
    size_t maxPhotos_ = 0;
    int chosen_ = 0, timeoutTimer_ = 0;
    ListOf<Photo> film_;
    Vec2 drift_;
};
Panels::Entry entry("PhotoPanel", [](const Json& para) { return make<PhotoPanel>(para); });

// Asks the player to confirm that a photo is deleted.
class PhotoDeletePanel : public BaseGame {
public:
    void onEnter() override {
        load("userinfo/photo/deleteTip.csb");
        AM::nodeAction(node("bg"));
        // Closing and cancelling decide without a value, so isSet() is false in PhotoPanel and
        // nothing is deleted.
        for (const char* button : {"btn_close", "btn_cancel"}) onTap(button, [this] { decide(); });
        onTap("btn_ok", [this] { decide(true); });
    }
};
Panels::Entry deleteEntry("PhotoDeletePanel", [](const Json&) { return make<PhotoDeletePanel>(); });
}  // namespace
