/*
 * Plays and records a profile's voice message by sending requests to the phone, and keeps the
 * buttons, the sound waves and the background music in step with it. `build` has to come first,
 * since it stores the page and the account. A tap on the play button only sends a request;
 * `applyState` then switches the display when the phone reports a state.
 */
#include "src/screens/userInfo/ProfileVoice.h"

#include "engine/sound/Sound.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/friends/Profile.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"

namespace {
constexpr int kPage = 1600100, kWaves = 3;
constexpr double kWaveSeconds = 0.4;
constexpr const char* kMusic = "sound/bg.mp3";
enum ClipState { started = 1, ended, cancelled };  // reported by the phone

// On Android, the phone pauses the music itself.
bool mustPauseMusic() { return !Machine::IsAndroid() && PM.isPlayMusic; }
}  // namespace

void ProfileVoice::build(BaseGame* page, const std::string& accid) {
    page_ = page;
    accid_ = accid;
    own_ = accid == PD::user.accid;
    view().onTap("voiceBtn", [this] {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "5");
        if (playing_) play(false);
        record();
    });
    view().onTap("voiceBtn2", [this] {
        if (!address_.empty()) play(!playing_);
    });
}

void ProfileVoice::show(const std::string& address, int status, int64_t seconds) {
    const auto review = AM::Review(status);
    address_ = address;
    // Owners can already play a recording that waits for its review. Visitors get the button after
    // it has passed.
    const bool passed = review == AM::Review::passed, inReview = own_ && review == AM::Review::waiting;
    const bool isPlayable = !address.empty() && (passed || inReview);
    view().setVisible("voiceBtn", own_);
    view().setVisible("voiceBtn2", isPlayable);
    view().setVisible("voiceTip", own_ && !isPlayable);
    view().setVisible("voiveChecking", isPlayable && inReview);
    view().setText("voiceTime", std::to_string(seconds) + "''");
}

void ProfileVoice::showPlayCount(const Json& total) {
    view().setText("voiceText", LG::userinfoTip::yuyinBFL + std::to_string(total.integer()));
}

void ProfileVoice::record() {
    auto onRecorded = [this](const Reply& reply) {
        // Without an address there is nothing to upload, and the recording shown before stays.
        const std::string address = reply["audioUrl"].text();
        if (address.empty()) return;
        // Milliseconds become whole seconds, rounded down: 4700 gives 4.
        const int seconds = int(reply["audioTime"].integer() / 1000);
        AM::reqReviewResource(
            {.scene = AM::Upload::voice, .filePath = address, .audioDuration = seconds},
            ifValid(page_, [this, address, seconds](AM::Review result) { show(address, int(result), seconds); }));
    };
    Machine::requestMsg("recording", {}, ifValid(page_, onRecorded));
}

// The phone answers when the recording begins to play, and again when it has ended.
void ProfileVoice::play(bool on) {
    if (on && mustPauseMusic()) Sound::stopMusic();
    // Set with the request, not with the reply, so that `stop` also ends a playback the phone
    // hasn't confirmed yet. A request to stop leaves the flag as it is until the phone answers.
    playRequested_ |= on;
    auto onState = [this](const Reply& reply) { applyState(int(reply["code"].integer())); };
    Machine::requestMsg("setRecording", {{"isPlay", int(on)}, {"audioUrl", address_}}, ifValid(page_, onState));
}

void ProfileVoice::applyState(int state) {
    if (state == started) playing_ = true;
    if (state == ended || state == cancelled) playing_ = false;
    playRequested_ = playing_;
    // Cancelled on each report, so that a second "started" can't leave two timers running.
    page_->cancel(waveTimer_);
    view().setPicture("voiceHu", "hp_speak" + std::to_string(kWaves) + ".png");
    if (!playing_) {
        if (mustPauseMusic()) AM::playMusic(kMusic, true, true);
        return;
    }
    // `wave` runs 0, 1, 2, 3, which gives the pictures 1, 2, 3, 1.
    waveTimer_ = page_->every(kWaveSeconds, [this, wave = 0](double) mutable {
        view().setPicture("voiceHu", "hp_speak" + std::to_string(1 + wave++ % kWaves) + ".png");
    });
    // A playback counts when a visitor's phone reports the start, so owners don't raise their own
    // number.
    if (own_ || state != started) return;
    auto onReply = [this](const Reply& reply) {
        if (reply.ok()) showPlayCount(reply.data()["total"]);
    };
    Machine::requestMsg("add_audio_playback", {{"toAccid", accid_}}, ifValid(page_, onReply));
}

void ProfileVoice::stop() {
    if (!playRequested_) return;
    // The request below has no callback, so the flags are cleared and the music is restarted here
    // instead of in `applyState`. A second call does nothing.
    playRequested_ = playing_ = false;
    Machine::requestMsg("setRecording", {{"isPlay", 0}, {"audioUrl", address_}}, {}, {.withAnimi = false});
    if (mustPauseMusic()) AM::playMusic(kMusic, true, true);
}
