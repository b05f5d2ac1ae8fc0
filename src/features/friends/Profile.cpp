/*
 * Sends changes of the player's profile to the server and brings the local copy back in line when
 * an answer was lost. modifyUserInfo and modifyAgeSex send a change and pass the answer on, so
 * storing the result is up to the caller. reloadProfile fetches the profile, applies a name or sex
 * that differs and ends the doubt reported by isProfileInDoubt. reqReviewResource submits an
 * upload and turns the reply's code into a Review.
 */
#include "src/features/friends/Profile.h"

#include "native/Messages.h"
#include "src/base/texts/Languages.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"

namespace {
bool inDoubt = false;
PD::ResetAtLogin resetState([] { inDoubt = false; });
constexpr int kRejected = -2021, kUnderReview = -2022;  // codes of a reply

template <class T>
void setIfPresent(Json& params, const char* name, const std::optional<T>& value) {
    // An absent value leaves the name out of the request; an empty string is still sent.
    if (value) params.set(name, *value);
}
}  // namespace

namespace AM {
void modifyUserInfo(const ProfileChange& change, std::function<void(const Reply&)> callback) {
    Json params = Json::object();
    setIfPresent(params, "nickname", change.nickName);
    setIfPresent(params, "avatar", change.avatar);
    setIfPresent(params, "avatarType", change.avatarType);
    setIfPresent(params, "newProvince", change.province);
    setIfPresent(params, "newCity", change.city);
    setIfPresent(params, "newCountry", change.country);
    // Without this, an old country would stay beside the new province and city, since a field left
    // out of the request isn't changed.
    if (change.province && change.city && !change.country) params.set("newCountry", "");
    Machine::requestMsg("modifyUserInfo", params, std::move(callback), {.changesAccount = true});
}

void modifyAgeSex(const AgeSex& change, std::function<void(const Json&)> callback, Node* button) {
    Json params = Json::object();
    setIfPresent(params, "sex", change.sex);
    setIfPresent(params, "age", change.age);
    auto onReply = [callback = std::move(callback)](const Reply& reply) {
        // `callback` is called without a check, so it must not be empty: calling an empty
        // std::function throws.
        if (reply.ok()) callback(reply.data());
        else TipMg::showTip(reply.message());
    };
    Machine::claim(button, "modifyAgeSex", params, {.apply = onReply});
}

void applyNick(const std::string& name) {
    // The free change counts as spent, also when reloadProfile finds out later that the server
    // made the change.
    PD::user.modifyNickData.isFree = false;
    PD::setNick(name);
    SocketClient::sendData({.key = Messages::ChangeUserParams,
                            .value = {{"nickname", PD::user.nick}},
                            .tip = LG::xiugainicheng,
                            .noLoad = true});
}

bool isProfileInDoubt() { return inDoubt; }
void reloadProfile(std::function<void()> callback) {
    // Set before the request and cleared only by a successful reply. After a failure it stays
    // true, and `callback` isn't called, until another reload succeeds or the login state is
    // reset.
    inDoubt = true;
    Machine::requestMsg("centIndex", {{"_accid", PD::user.accid}},
                        [callback = std::move(callback)](const Reply& reply) {
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            inDoubt = false;
                            const Json& profile = reply.data();
                            // The current name is the fallback, so a profile without a nickname
                            // counts as unchanged.
                            if (const std::string name = profile["nickname"].text(PD::user.nick); name != PD::user.nick)
                                applyNick(name);
                            if (const int sex = int(profile["sex"].integer(PD::user.sex)); sex != PD::user.sex) {
                                PD::user.modifySexData.isFree = false;
                                PD::setSex(sex);
                            }
                            callback();
                        });
}

void reqReviewResource(const Upload& upload, std::function<void(Review)> callback, std::function<void()> failed) {
    Json params{{"filePath", upload.filePath}, {"scene", int(upload.scene)}};
    setIfPresent(params, "albumIdx", upload.albumIdx);
    setIfPresent(params, "audioDuration", upload.audioDuration);
    Machine::requestMsg("resource_review", params, [callback, failed](const Reply& reply) {
        if (reply.ok()) return callback(Review::passed);
        // Two refusals are verdicts of the review: -2021 gives rejected, -2022 gives waiting. With
        // another code there is no verdict, so `failed` is called in place of `callback`.
        switch (reply["code"].integer()) {
            case kRejected:
                return callback(Review::rejected);
            case kUnderReview:
                return callback(Review::waiting);
            default:
                TipMg::showTip(reply.message());
                if (failed) failed();
        }
    });
}
}  // namespace AM
