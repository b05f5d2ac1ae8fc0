// Defines what each action of the phone does and answers, and what it asks the player in a window.

#include <SDL.h>
#include <sys/resource.h>
#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/io/Http.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Schedule.h"
#include "engine/sound/Sound.h"
#include "shell/DesktopShellImpl.h"

namespace {
using Body = DesktopShell::Impl;

constexpr int kPurchaseTries = 3;
constexpr double kRetrySeconds = 1;                                           // between the tries of a purchase
constexpr double kConfirmSeconds = 20;                                        // between two checks for open orders
constexpr int kAvatars = 12;                                                  // pictures that the server draws
constexpr double kClipSeconds = 3;                                            // length of a voice clip
constexpr int kNoAnswer = -1, kBindFirst = -2, kRepeated = -3, kNotPaid = 1;  // `result` of a payment

struct PhoneAction {
    Json success = Json::object(), refusal = Json::object();
    bool opensOtherApp = false;  // the game is in the background meanwhile
    // Answers without asking the player. Returns an absent value if that isn't possible now.
    std::function<Json(Body&, const Json& params)> immediateAnswer;
    // Runs the action after the player has agreed, and answers. Without it, the answer is `success`.
    std::function<void(Body&, const Json& params, JsonCallback)> perform;
    // Only in a window: asks the player. Then answers, or calls `succeed`, which runs `perform`.
    std::function<void(Body&, const Json& params, JsonCallback, std::function<void()> succeed)> ask;
};

Json result(int code, const std::string& message = {}) { return {{"result", code}, {"message", message}}; }

// Asks a question to which the first choice means yes.
auto question(std::string title, std::string text, std::vector<std::string> choices) {
    return [=](Body& phone, const Json&, JsonCallback answer, std::function<void()> succeed) {
        phone.pages.showChoices(title, text, choices, [=](int choice) {
            if (choice == 0) succeed();
            else answer(Json::object());
        });
    };
}

PhoneAction ad() {
    PhoneAction ad{.success = result(0), .refusal = result(1, "广告未看完，无法获得奖励"), .opensOtherApp = true};
    ad.immediateAnswer = [](Body& phone, const Json&) {
        return phone.options.ads ? Json() : result(1, "暂时没有广告，请稍后再试");
    };
    ad.ask = [refusal = ad.refusal](Body& phone, const Json&, JsonCallback answer, std::function<void()> succeed) {
        phone.pages.showAd(
            [=](bool watched) {
                if (watched) succeed();
                else answer(refusal);
            },
            phone.offersVip ? [&phone] { phone.self.push("vip"); } : std::function<void()>());
    };
    return ad;
}

PhoneAction payment() {
    PhoneAction pay{.success = result(0), .refusal = result(kNotPaid, "支付已取消"), .opensOtherApp = true};
    pay.immediateAnswer = [](Body& phone, const Json&) -> Json {
        if (!phone.accounts.current().visitor) return {};
        phone.isPaymentPending = true;
        phone.later([&phone] { phone.bindAccount(); });
        return result(kBindFirst);
    };
    pay.perform = [](Body& phone, const Json& params, JsonCallback answer) {
        const Json* known = phone.findOpenOrder(&params);
        Json order = known ? *known : Json();
        if (!known) {
            const std::string id = std::to_string(Clock::millis()) + "-" + std::to_string(++phone.lastOrder);
            const std::string accid = phone.accounts.current().accid;
            const double paid = phone.options.limitedMoney ? params["price"].number() : 0;
            order = {{"accid", accid},
                     {"id", id},
                     {"params", params},
                     {"paid", paid},
                     {"away", phone.options.usesRemoteServer},
                     {"server", phone.serverId}};
            phone.accounts.keepOrder(order);
        }
        phone.sendPurchase(order, kPurchaseTries, std::move(answer));
    };
    pay.ask = [refusal = pay.refusal](Body& phone, const Json& params, JsonCallback answer,
                                      std::function<void()> succeed) {
        if (phone.findOpenOrder(&params)) return succeed();  // already paid
        phone.pages.showPayment(params["name"].text("商品"), params["price"].text(),
                                phone.options.limitedMoney ? std::optional(phone.accounts.playMoney()) : std::nullopt,
                                [=](bool paid) {
                                    if (paid) succeed();
                                    else answer(refusal);
                                });
    };
    return pay;
}

// Adds the reward for following the official account to the changed settings, if it is due. If the server doesn't
// reply, the next answer asks for it again.
void answerSettings(Body& phone, const Json& changed, JsonCallback answer) {
    if (phone.followOrderId.empty()) return answer(changed);
    phone.request("{host}/link/follow_reward", {{"order", phone.followOrderId}},
                  [&phone, changed, answer](const std::string& text) {
                      const Json reply = Json::parse(text);
                      Json settings = changed;
                      if (reply["code"].integer(-1) == 0) settings.set("concernWX", reply["data"]);
                      if (reply["code"].integer(-1) >= 0) phone.followOrderId.clear();
                      answer(settings);
                  });
}

// Lists the subscriptions that renew themselves, and cancels the one that the player chooses. The time already paid for
// stays valid.
void showSubscriptions(Body& phone) {
    auto showText = [&phone](const std::string& text) {
        phone.pages.showChoices("管理订阅", text, {"知道了"}, [](int) {});
    };
    auto cancel = [&phone, showText](const Json& pack) {
        phone.request("{host}/link/unsubscribe", {{"id", pack["id"]}}, [showText](const std::string& text) {
            showText(Json::parse(text)["code"] == 0 ? "已取消，不会再续费" : "网络异常，请稍后再试");
        });
    };
    phone.request("{host}/link/privilege_goods", Json::object(), [&phone, showText, cancel](const std::string& text) {
        const Json reply = Json::parse(text);
        if (reply["code"] != 0) return showText("网络异常，请稍后再试");
        std::vector<Json> active;
        std::vector<std::string> choices;
        for (const Json& pack : reply["data"]["list"])
            if (pack["subscribeStatus"].integer() == 1) {
                active.push_back(pack);
                choices.push_back("取消" + pack["name"].text());
            }
        if (active.empty()) return showText("没有自动续费的订阅");
        choices.push_back("返回");
        phone.pages.showChoices("管理订阅", "取消后不再自动续费，已付费的时间仍然有效。", choices,
                                [active, cancel](int choice) {
                                    if (choice >= 0 && size_t(choice) < active.size()) cancel(active[size_t(choice)]);
                                });
    });
}

PhoneAction settings() {
    PhoneAction settings;
    settings.perform = [](Body& phone, const Json&, JsonCallback answer) {
        answerSettings(phone, Json::object(), std::move(answer));
    };
    settings.ask = [](Body& phone, const Json&, JsonCallback answer, std::function<void()>) {
        auto done = [&phone, answer](const Json& changed) {
            phone.accounts.changeSettings(changed);
            answerSettings(phone, changed, answer);
        };
        phone.pages.showSettings(phone.accounts.settings(), done,
                                 {.otherAccount =
                                      [&phone] {
                                          phone.runAction("logout", {{"mayStay", true}}, {});
                                      },
                                  .subscriptions = [&phone] { showSubscriptions(phone); }});
    };
    return settings;
}

PhoneAction rating() {
    constexpr int kLater = 3;
    PhoneAction rating{.success = {{"status", 1}}, .refusal = {{"status", kLater}}, .opensOtherApp = true};
    rating.ask = [](Body& phone, const Json&, JsonCallback answer, std::function<void()>) {
        phone.pages.showChoices("喜欢Morvane吗？", "给小蛇打个分吧", {"去打分", "提点意见", "以后再说"},
                                [=](int choice) {
                                    answer({{"status", choice < 0 ? kLater : choice + 1}});
                                });
    };
    return rating;
}

// These texts complete the phone's question "Allow Morvane to ...?".
const std::string kPhotos = "读取照片", kRecording = "录音";

// Tells whether a permission has been granted, without asking the player. The game first explains what it needs the
// permission for. The phone's own question comes when the game uses the permission (`withPermission`).
PhoneAction permission() {
    PhoneAction permission{.success = {{"grant", true}}, .refusal = {{"grant", false}}};
    permission.ask = [](Body& phone, const Json& params, JsonCallback answer, std::function<void()>) {
        const bool needsMicrophone = params["permissions"].text().find("RECORD_AUDIO") != std::string::npos;
        answer({{"grant", phone.granted.contains(needsMicrophone ? kRecording : kPhotos)}});
    };
    return permission;
}

// Calls `go` if the player has granted the permission or grants it now, and `refuse` otherwise.
void withPermission(Body& phone, const std::string& permission, std::function<void()> go,
                    std::function<void()> refuse) {
    if (phone.granted.contains(permission)) return go();
    phone.pages.showChoices("权限申请", "允许“Morvane”" + permission + "吗？", {"允许", "拒绝"},
                            [=, &phone](int choice) {
                                if (choice != 0) return refuse();
                                phone.granted.insert(permission);
                                go();
                            });
}

PhoneAction voiceRoom() {
    PhoneAction room{.success = {{"code", 0}}, .refusal = {{"code", 1}}};
    room.ask = [refusal = room.refusal](Body& phone, const Json&, JsonCallback answer, std::function<void()> succeed) {
        withPermission(phone, kRecording, succeed, [=] { answer(refusal); });
    };
    return room;
}

constexpr const char* kTracking = "isTracked";  // setting: whether the player has allowed tracking

PhoneAction tracking() {
    PhoneAction tracking{.success = {{"status", 200}}, .refusal = {{"status", -1}}, .opensOtherApp = true};
    tracking.perform = [](Body& phone, const Json&, JsonCallback answer) {
        phone.accounts.changeSettings({{kTracking, true}});
        answer({{"status", 200}});
    };
    tracking.ask = [refusal = tracking.refusal](Body& phone, const Json&, JsonCallback answer,
                                                std::function<void()> succeed) {
        phone.pages.showChoices("允许跟踪", "允许“Morvane”跟踪你，用来推荐广告吗？", {"要求不跟踪", "允许"},
                                [=](int choice) {
                                    if (choice == 1) succeed();
                                    else answer(refusal);
                                });
    };
    return tracking;
}

// Uploads one of the server's drawings as if it were the player's photo, and answers with the new address. After a
// failure, the address is empty, and a page tells the player.
void upload(Body& phone, const Json& params, int photo, JsonCallback answer) {
    enum { avatar = 1 };
    const char* folder = params["type"].integer() == avatar ? "/avatar/" : "/photo/";
    auto finish = [=, &phone](const std::string& address) {
        answer({{"pictureUrl", address}});
        if (!address.empty() || !phone.options.showPages) return;
        // The page pauses the game, so the game must get the answer first.
        phone.later([&phone] { phone.pages.showChoices("上传照片", "上传失败，请稍后再试", {"知道了"}, [](int) {}); });
    };
    Http::send({.url = phone.options.server + folder + std::to_string(photo) + ".png"}, [=, &phone](HttpReply picture) {
        if (!picture.ok()) return finish("");
        const PhoneAccounts::Account& player = phone.accounts.current();
        HttpRequest uploadRequest{.method = "POST",
                                  .url = phone.options.server + "/upload?accid=" + Http::escape(player.accid) +
                                         "&lt=" + Http::escape(player.token),
                                  .body = picture.body};
        uploadRequest.headers = {{"Content-Type", "image/png"}};
        Http::send(uploadRequest, [=](HttpReply reply) { finish(Json::parse(reply.body)["data"]["url"].text()); });
    });
}

PhoneAction picture() {
    PhoneAction picture{.refusal = {{"pictureUrl", ""}}};
    picture.perform = [](Body& phone, const Json& params, JsonCallback answer) {
        upload(phone, params, ++phone.lastPhoto % kAvatars, answer);
    };
    picture.ask = [refusal = picture.refusal](Body& phone, const Json& params, JsonCallback answer,
                                              std::function<void()>) {
        auto choose = [=, &phone] {
            phone.pages.showChoices("选择照片", "", {"熊猫", "狐狸", "兔子", "取消"}, [=, &phone](int choice) {
                const bool isPhoto = choice >= 0 && choice < 3;
                if (isPhoto) upload(phone, params, choice, answer);
                else answer(refusal);
            });
        };
        withPermission(phone, kPhotos, choose, [=] { answer(refusal); });
    };
    return picture;
}

PhoneAction city() {
    static const std::vector<std::pair<const char*, const char*>> kCities{
        {"上海", "上海"}, {"广东", "深圳"}, {"四川", "成都"}, {"浙江", "杭州"}};
    PhoneAction city{.success = {{"province", "上海"}, {"city", "上海"}}, .refusal = {{"province", ""}, {"city", ""}}};
    city.ask = [refusal = city.refusal](Body& phone, const Json&, JsonCallback answer, std::function<void()>) {
        std::vector<std::string> names;
        for (const auto& [province, town] : kCities) names.push_back(town);
        phone.pages.showChoices("选择城市", "", names, [=](int choice) {
            if (choice < 0) return answer(refusal);
            answer({{"province", kCities[size_t(choice)].first}, {"city", kCities[size_t(choice)].second}});
        });
    };
    return city;
}

// The desktop has no microphone, so the player sends one of these tunes. The number in a clip's address selects the
// tune.
constexpr const char* kTunes[] = {"sound/voice/hello.mp3", "sound/voice/together.mp3", "sound/voice/race.mp3"};
PhoneAction recording() {
    auto clip = [](const Body& phone, int tune) {
        const std::string address = phone.options.server + "/voice/" + std::to_string(tune) + ".mp3";
        return Json{{"audioUrl", address}, {"audioTime", int(kClipSeconds * 1000)}};
    };
    PhoneAction recording{.refusal = {{"audioUrl", ""}, {"audioTime", 0}}};
    recording.perform = [clip](Body& phone, const Json&, JsonCallback answer) { answer(clip(phone, 0)); };
    recording.ask = [clip, refusal = recording.refusal](Body& phone, const Json&, JsonCallback answer,
                                                        std::function<void()>) {
        phone.pages.showChoices("录制语音", "这台设备没有麦克风，选一段旋律打招呼吧",
                                {"你好呀", "一起玩吧", "来比一比"},
                                [=, &phone](int choice) { answer(choice < 0 ? refusal : clip(phone, choice)); });
    };
    return recording;
}

// Lets the player choose an account, the last one first, or create a new one. Skips the first `from` accounts. If the
// rest doesn't fit on the page, a choice leads to the next page.
void chooseAccount(Body& phone, size_t from, std::function<void(bool chosen)> done) {
    constexpr size_t kAccountsPerPage = 4;
    phone.accounts.refresh();
    std::vector<std::string> ids, names;
    const std::vector<PhoneAccounts::Account>& all = phone.accounts.all();
    for (auto account = all.rbegin(); account != all.rend(); ++account) {
        ids.push_back(account->accid);
        names.push_back(account->nickname + "（" + account->accid + "）");
    }
    ids.erase(ids.begin(), ids.begin() + int(from));
    names.erase(names.begin(), names.begin() + int(from));
    const bool hasNextPage = ids.size() > kAccountsPerPage;
    if (hasNextPage) {
        names.resize(kAccountsPerPage);
        names.emplace_back("更多账号");
    }
    names.emplace_back("新账号");
    const auto createAccount = [=, &phone](int choice) {
        if (choice != 1) return chooseAccount(phone, from, done);
        phone.accounts.switchTo("");
        phone.self.setVisitor(true);  // until the account is bound
        done(true);
    };
    phone.pages.showChoices("选择账号", "", names, [=, &phone, newAccount = int(names.size()) - 1](int choice) {
        if (hasNextPage && choice == int(kAccountsPerPage)) return chooseAccount(phone, from + kAccountsPerPage, done);
        if (choice == newAccount)
            return phone.pages.showChoices("新账号", "新账号从头开始玩，原来的账号会留着。", {"返回", "开始"},
                                           createAccount);
        if (choice >= 0) phone.accounts.switchTo(ids[size_t(choice)]);
        done(choice >= 0);
    });
}

PhoneAction logout() {
    PhoneAction logout;
    logout.perform = [](Body& phone, const Json&, JsonCallback answer) {
        answer(Json::object());
        phone.self.push("login");
    };
    logout.ask = [](Body& phone, const Json& params, JsonCallback, std::function<void()> succeed) {
        chooseAccount(phone, 0, [succeed, mayStay = params["mayStay"].flag()](bool chosen) {
            if (chosen || !mayStay) succeed();
        });
    };
    return logout;
}

PhoneAction backKey() {
    PhoneAction back;
    back.immediateAnswer = [](Body& phone, const Json&) {
        return phone.self.closeTop && phone.self.closeTop() ? Json::object() : Json();
    };
    back.perform = [](Body& phone, const Json&, JsonCallback answer) {
        answer(Json::object());
        if (phone.self.quit) phone.self.quit();
    };
    back.ask = question("退出游戏", "现在退出吗？", {"退出", "取消"});
    return back;
}

// Returns an action that calls `run` and answers `success`.
PhoneAction simpleAction(std::function<void(Body&, const Json& params)> run, Json success = Json::object()) {
    PhoneAction action{.success = success};
    action.perform = [=](Body& phone, const Json& params, JsonCallback answer) {
        run(phone, params);
        answer(success);
    };
    return action;
}

Json memoryUsage(bool real) {
    rusage use{};
    if (real) getrusage(RUSAGE_SELF, &use);
    int64_t total = real ? int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) >> 20 : 0;
    return {{"memoryUsage", std::to_string(use.ru_maxrss >> 10)},
            {"memoryTotal", std::to_string(total)},
            {"cpuUsage", "0"},
            {"gpu", "SDL"}};
}

// Returns the text that friends get: the result of a match that has just ended, or an invitation.
std::string shareText(const Json& card) {
    const std::string nickname = card["nickName"].text(), length = card["snakeLength"].text();
    if (nickname.empty()) return "一起来玩Morvane吧！";
    return nickname + "（" + card["tier"].text() + "）" + (length.empty() ? "喊你一起玩！" : "这局的成绩：" + length);
}

std::map<std::string, PhoneAction> allActions() {
    std::map<std::string, PhoneAction> all{
        {"AD", ad()},
        {"settle_QPAD", ad()},
        {"pay", payment()},
        {"goToSetting", settings()},
        {"showEvaluate", rating()},
        {"hasPermission", permission()},
        {"open_tracking", tracking()},
        {"selectPicture", picture()},
        {"selectCity", city()},
        {"recording", recording()},
        {"logout", logout()},
        {"onBack", backKey()},
        {"commonFunc", {}},
        {"setClientRole", voiceRoom()},
    };
    all["checkIsRelease"].perform = [](Body& phone, const Json&, JsonCallback answer) { answer(phone.publicParams()); };
    // The game asks when it returns from the permission page. The player's choice is stored just after that, so the
    // answer waits for a later tick.
    all["get_track_authorized_status"].perform = [](Body& phone, const Json&, JsonCallback answer) {
        phone.later([&phone, answer] { answer({{"status", phone.accounts.settings()[kTracking].flag() ? 200 : -1}}); });
    };
    all["setRecording"].perform = [](Body& phone, const Json& params, JsonCallback answer) {
        phone.playClip(params, std::move(answer));
    };
    all["sendMemoryUsage"].perform = [](Body& phone, const Json&, JsonCallback answer) {
        answer(memoryUsage(phone.options.showPages));
    };
    // The phone shows no ads within the game's screens, only those that the player starts for a reward.
    all["settle_feedAD"] = simpleAction([](Body&, const Json&) {}, result(0));
    for (const char* link : {"settle_hideFeedAd", "settle_removeFeedAd"})
        all[link] = simpleAction([](Body&, const Json&) {});
    all["bind_Account"] = simpleAction([](Body& phone, const Json&) { phone.bindAccount(); });
    all["openDownloadPage"] =
        simpleAction([](Body& phone, const Json& p) { phone.self.openURL(p["app_link"].text()); });
    all["changeVipState"] = simpleAction(
        [](Body& phone, const Json& p) { phone.offersVip = p["showVipEntrance"].flag() && !p["isVip"].flag(); });
    // Once a day, the server lets a resident accept a shared invitation.
    all["share"] = simpleAction([](Body& phone, const Json& p) { phone.request("{host}/link/share", p, {}); });
    all["share"].ask = [](Body& phone, const Json& card, JsonCallback answer, std::function<void()> succeed) {
        phone.pages.showChoices("分享", shareText(card) + "\n（不会真的发到微信或QQ）", {"发给好友", "取消"},
                                [=](int choice) {
                                    if (choice == 0) succeed();
                                    else answer(Json::object());
                                });
    };
    all["toWX"] = simpleAction([](Body& phone, const Json&) {
        if (phone.followOrderId.empty()) phone.followOrderId = std::to_string(Clock::millis());
    });
    all["toWX"].ask = question("Morvane官方", "关注这个公众号吗？", {"关注", "以后再说"});
    all["copyToClipBoard"] = simpleAction([](Body& phone, const Json& p) {
        if (phone.options.showPages) SDL_SetClipboardText(p["content"].text().c_str());
    });
    all["openAgeBox"].ask =
        question("适龄提示", "本游戏适合年满 8 周岁的用户。\n请合理安排时间，享受健康生活。", {"知道了"});
    all["saveRecordScreen"].ask = question("保存录像", "把这局的录像存进相册吗？", {"保存", "不用了"});
    // These do nothing and answer {}.
    for (const char* name : {"buyVipFinishCallback", "vipTip", "preloadAD", "preloadFeedAD", "douyinInvite",
                             "checkWallpaper", "jumpLeisure", "advertisingTrackingCloudControl", "closeSelectPicture",
                             "joinVoiceCall", "leaveVoiceCall", "muteRoomAudio", "playbackSignalVolume", "showVibrator",
                             "VibratorOneShot", "startRecordScreen", "stopRecordScreen", "removeRecordScreenCache"})
        all[name];
    return all;
}

const std::map<std::string, PhoneAction>& actions() {
    static const std::map<std::string, PhoneAction> map = allActions();
    return map;
}
}  // namespace

bool DesktopShell::hasAction(const std::string& name) const { return actions().count(name) > 0; }

bool DesktopShell::Impl::takeScript(const std::string& action, PhoneScript& script) {
    auto found = scripts.find(action);
    if (found == scripts.end()) return false;
    script = found->second.front();
    if (script.times > 0 && --found->second.front().times == 0) found->second.pop_front();
    if (found->second.empty()) scripts.erase(found);
    return true;
}

void DesktopShell::Impl::runAction(const std::string& name, const Json& params, TextCallback reply) {
    using Behavior = PhoneScript::Behavior;
    if (name == "commonFunc") {
        listener = std::move(reply);
        return;
    }
    const PhoneAction& action = actions().at(name);
    JsonCallback answer = [this, reply = std::move(reply)](const Json& json) { replyLater(reply, json.dump()); };
    auto succeed = [this, &action, params, answer] {
        if (action.perform) action.perform(*this, params, answer);
        else answer(action.success);
    };
    PhoneScript script;
    if (takeScript(name, script)) {
        if (script.behavior == Behavior::never) return;
        Json body;
        if (script.body.exists() && !script.body.isNull()) body = script.body;
        else if (script.behavior == Behavior::refuse) body = action.refusal;
        auto finish = [=] {
            if (body.exists()) answer(body);
            else succeed();
        };
        if (!action.opensOtherApp) return after(script.seconds, finish);
        return later([=, this] {
            visitOtherApp(script.seconds);
            finish();
        });
    }
    if (Json immediate = action.immediateAnswer ? action.immediateAnswer(*this, params) : Json(); immediate.exists())
        return answer(immediate);
    if (options.showPages && action.ask)
        return later([=, this, &action] { action.ask(*this, params, answer, succeed); });
    if (!action.opensOtherApp) return succeed();
    later([=, this] {
        visitOtherApp(0);
        succeed();
    });
}

void DesktopShell::Impl::visitOtherApp(double seconds) {
    Loop::enterBackground();
    Clock::advance(seconds);
    Loop::enterForeground();
}

void DesktopShell::Impl::after(double seconds, std::function<void()> fn) {
    if (seconds <= 0) return fn();
    Schedule::after(seconds, [fn = std::move(fn), alive = std::weak_ptr<int>(lifetimeToken)] {
        if (alive.lock()) fn();
    });
}

void DesktopShell::Impl::bindAccount() {
    auto bind = [this] {
        self.setVisitor(false);
        self.push("bindAccount", {{"isVisitor", false}});
        if (isPaymentPending) self.push("rePay");
        isPaymentPending = false;
    };
    if (!options.showPages) return bind();
    pages.showChoices("绑定账号", "绑定后，换了手机也能找回你的小蛇", {"绑定", "以后再说"}, [=, this](int choice) {
        if (choice == 0) bind();
        else isPaymentPending = false;
    });
}

// An order of the game's own server is sent only to that server, whatever ids other servers tell. Friends' servers are
// told apart by their ids. An order without an id was made on an older server, and is sent to any friend's server.
// Orders of earlier versions of the game don't say whose server it was, and are sent to every server.
bool DesktopShell::Impl::canSend(const Json& order) {
    if (order["accid"] != accounts.current().accid) return false;
    if (order["away"].flag(options.usesRemoteServer) != options.usesRemoteServer) return false;
    const int64_t orderServer = order["server"].integer();
    return !options.usesRemoteServer || orderServer == 0 || orderServer == serverId;
}

// An order stays open until the server has confirmed or refused it. If the player buys the same product meanwhile, it
// is the same order.
const Json* DesktopShell::Impl::findOpenOrder(const Json* params) {
    accounts.refresh();
    for (const Json& order : accounts.orders())
        if (canSend(order) && (!params || order["params"] == *params)) return &order;
    return nullptr;
}

// The server executes an order once, however often it is sent. If the player has switched accounts, the order stays
// open until its buyer plays again.
void DesktopShell::Impl::sendPurchase(const Json& order, int tries, JsonCallback answer) {
    secondsToConfirm = kConfirmSeconds;
    if (!canSend(order)) return answer(result(kNoAnswer));
    Json purchase = order["params"];
    purchase.set("orderId", order["id"]);
    request("{host}/link/pay", purchase, [=, this](const std::string& text) {
        const Json reply = Json::parse(text);
        const int64_t code = reply["code"].integer(kNoAnswer);
        if (code == kNoAnswer && tries > 1)
            return after(kRetrySeconds, [=, this] { sendPurchase(order, tries - 1, answer); });
        const bool known = code == 0 || code == kRepeated || code == kNoAnswer;
        if (code != kNoAnswer) accounts.endOrder(order, code != 0);
        Json outcome = result(known ? int(code) : kNotPaid, reply["message"].text());
        if (code == 0) outcome.set("orderId", order["id"]).set("repeated", reply["repeated"].flag());
        answer(outcome);
    });
}

// Sends an open order again, also after a restart, and tells the game the result.
void DesktopShell::Impl::confirmOrders() {
    secondsToConfirm = kConfirmSeconds;
    const Json* order = findOpenOrder();
    if (order)
        sendPurchase(*order, 1, [this](const Json& outcome) {
            if (outcome["result"] == 0) self.push("paid", {{"orderId", outcome["orderId"]}});
            else if (outcome["result"] != kNoAnswer) self.push("notPaid");
        });
}

void DesktopShell::Impl::playClip(const Json& params, JsonCallback answer) {
    enum { started = 1, ended = 2, stopped = 3 };
    Schedule::cancel(clipTimer);
    Sound::stopEffect(clipSound);
    if (!params["isPlay"].flag()) return answer({{"code", stopped}});
    answer({{"code", started}});
    const std::string address = params["audioUrl"].text();
    const int64_t number = std::atoll(address.c_str() + address.rfind('/') + 1);
    clipSound = Sound::playEffect(kTunes[size_t(number) % std::size(kTunes)]);
    clipTimer = Schedule::after(kClipSeconds, [=] { answer({{"code", ended}}); });
}

bool openInBrowser(const std::string& address) { return SDL_OpenURL(address.c_str()) == 0; }
