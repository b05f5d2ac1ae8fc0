// Pictures and voice recordings on the players' profiles, and the review of all uploads.

#include "server/features/Album.h"

#include "server/Residents.h"

namespace {
constexpr int kNoSuchPlayer = 404, kNoPicture = 405, kFull = 406, kRejected = -2021, kPending = -2022;
constexpr size_t kMaxPictures = 8, kMaxPathBytes = 200;
// The numbers are the values of `scene` in the request, so a new entry must not shift them: a
// picture is 2 and a voice recording 3.
enum Scene { avatar = 1, picture, voice };

// Returns the list inside the account itself, so pushing and erasing change the stored album.
// Whatever isn't a list yet is replaced by an empty one.
Json& pictures(Json& account) {
    Json& list = account.ensure("album");
    if (!list.isList()) list = Json::list();
    return list;
}
// The state is worked out anew for each reply, so a pending picture can show as passed without a
// change to the account.
Json pictureRows(const Json& album, int64_t now) {
    Json list = Json::list();
    for (const Json& picture : album) list.push({{"img", picture["url"]}, {"state", int(reviewOf(picture, now))}});
    return list;
}

Json albumOf(Call& call) {
    const std::string accid = call.params["_accid"].text(call.accid);
    if (!call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    const Json& account = accid == call.accid ? call.account : call.server.readAccount(accid);
    return ok({{"list", pictureRows(account["album"], call.server.now())}, {"maxCount", kMaxPictures}});
}

Json removePicture(Call& call) {
    Json& album = pictures(call.account);
    // A missing index becomes -1 and is refused like one beyond the end.
    const int64_t index = call.params["albumIdx"].integer(-1);
    if (index < 0 || index >= int64_t(album.size())) return refused(kNoPicture, "没有找到这张照片");
    // An index alone can name the wrong picture if the album has changed since the game loaded it:
    // once picture 0 is gone, the former picture 2 is at 1. The address tells them apart.
    if (!call.isUpToDate("img", album[int(index)]["url"])) return outOfDate();
    album.erase(size_t(index));
    return ok({{"list", pictureRows(album, call.server.now())}});
}

// Returns the record of the file that the caller has uploaded.
Json newUpload(Call& call) {
    // The account holds the answer as a reply code. Anything but kPending and kRejected counts as
    // passed.
    const int64_t answer = call.account["review"].integer();
    Review state = answer == kPending ? Review::pending : Review::passed;
    if (answer == kRejected) state = Review::rejected;
    return {{"url", call.params["filePath"].text()}, {"state", int(state)}, {"since", call.server.now()}};
}

// Only accepts files on this server, because the games of other players will load them.
Json review(Call& call) {
    const std::string path = call.params["filePath"].text();
    if (!path.starts_with("{host}/") || path.size() > kMaxPathBytes) return refused(kNoPicture, "没有找到文件");
    const Json upload = newUpload(call);
    const int64_t scene = call.params["scene"].integer();
    if (scene == avatar) {
        // A rejected picture doesn't replace the previous one, but hides it until another one passes.
        Json own = upload;
        if (reviewOf(upload, call.server.now()) == Review::rejected)
            own.set("url", call.account["ownAvatar"]["url"].text());
        call.account.set("ownAvatar", own);
    }
    if (scene == picture) {
        // Pending and rejected pictures take up room too. With seven stored an eighth still fits;
        // with eight the upload is refused before anything changes.
        if (pictures(call.account).size() >= kMaxPictures) return refused(kFull, "相册放不下了");
        pictures(call.account).push(upload);
    }
    if (scene == voice) {
        Json clip = upload;
        // A new recording replaces the old one but keeps its number of plays.
        clip.set("seconds", call.number("audioDuration")).set("plays", call.account["voice"]["plays"].integer());
        call.account.set("voice", clip);
    }
    // Accepted uploads end here as well: the reply's code is the account's review answer, by which
    // the game can learn the state.
    return refused(int(call.account["review"].integer()), "");
}

// Counts a play in the other player's account and returns the new total. Playing one's own
// recording is refused, so it doesn't raise the count.
Json countPlay(Call& call) {
    const std::string accid = call.params["toAccid"].text();
    if (accid == call.accid || !call.server.hasPlayer(accid)) return refused(kNoSuchPlayer, "该玩家不存在");
    return ok({{"total", call.server.account(accid).ensure("voice").addTo("plays", 1)["plays"]}});
}

Feature album("album", [](Handlers& on) {
    on.newResident([](Json& account, const Resident& who) {
        // The built-in drawings repeat after the last one. Games cache pictures by their address, so after changing a
        // drawing, increase kRound.
        constexpr int kDrawings = 12, kRound = 2, kMaxDrawings = 4;
        for (int i = who.pick("album", kMaxDrawings + 1); i-- > 0;) {
            // Each round has its own block of numbers: round 2 begins at 2 * 12 = 24 and round 3
            // at 36, so a new round never reuses an address that games have cached.
            const int photo = kRound * kDrawings + who.pick("picture " + std::to_string(i), kDrawings);
            // These records have no `state`, which reviewOf takes as passed.
            pictures(account).push({{"url", "{host}/photo/" + std::to_string(photo) + ".png"}});
        }
        constexpr int kSeconds = 3;  // as long as the recordings of the phone
        if (who.pick("voice", 3) == 0)
            account.set("voice", {{"url", "{host}/voice/" + who.accid() + ".mp3"},
                                  {"seconds", kSeconds},
                                  {"plays", who.pick("heard", 200)}});
    });
    on.link("album_list", albumOf);
    on.link("delete_album_picture", removePicture);
    on.link("resource_review", review);
    on.link("add_audio_playback", countPlay);
});
}  // namespace

// No timer ends a review: a pending upload counts as passed once a minute has gone by, while a
// rejected one stays rejected. An upload stored at 100000 is pending at 159999 and passed at
// 160000.
Review reviewOf(const Json& upload, int64_t now) {
    constexpr int64_t kReviewMillis = 60000;
    const Review state{int(upload["state"].integer(int(Review::passed)))};
    const int64_t since = now - upload["since"].integer();  // negative if the clock was ahead
    // Without the check for a negative time, an upload would stay pending until the clock had
    // caught up with `since` and another minute had passed.
    return state == Review::pending && (since < 0 || since >= kReviewMillis) ? Review::passed : state;
}

void addVoiceFields(const Json& account, int64_t now, Json& card) {
    const Json& clip = account["voice"];
    // A player without a recording needs the status 0 set explicitly, because reviewOf would
    // return passed for the missing state.
    const bool hasClip = !clip["url"].text().empty();
    card.set("audioAddress", clip["url"].text())
        .set("audioStatus", hasClip ? int(reviewOf(clip, now)) : 0)
        .set("audioDuration", clip["seconds"].integer())
        .set("audioViews", clip["plays"].integer());
}
