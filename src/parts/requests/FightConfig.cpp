/*
 * Fetches the tuning of three kinds of matches and puts it as text into `PM.fight`. Each public
 * function names its fields and passes `request` a `take` function that stores them first and then
 * runs the callback, which can thus read the new values. The field names of the three differ, so
 * one fetch leaves the values of the others alone.
 */
#include "src/parts/requests/FightConfig.h"

#include "src/base/settings/ParMg.h"
#include "src/base/settings/Version.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"

namespace {
constexpr int kTuningServerVersion = 180;
using Fields = std::initializer_list<const char*>;

// A missing field is stored as "", so no value from an earlier fetch survives under it. Text goes
// in bare, without quotes, and anything else as JSON.
void store(const Json& data, Fields fields) {
    for (const char* field : fields) {
        const Json& value = data[field];
        std::string& kept = PM.fight[std::string("fight_") + field];
        kept = !value.exists() ? "" : value.isText() ? value.text() : value.dump();
    }
}

void request(const std::string& link, Json params, std::function<void(const Json& data)> take,
             AM::FailureHandler failed) {
    Machine::requestMsg(link, std::move(params), [take, failed](const Reply& reply) {
        if (reply.ok()) return take(reply.data());
        if (failed) failed(reply.message());
        else TipMg::showTip(reply.message());
    });
}

// Calling an empty `std::function` throws, hence the check.
void call(const std::function<void()>& callback) {
    if (callback) callback();
}
}  // namespace

namespace AM {
void reqAiConfig(std::function<void()> callback, FailureHandler failed) {
    // With server version 179 the callback runs at once and `PM.fight` stays as it was; from 180
    // on the callback waits for the reply.
    if (MainConfig::gameVersionServer < kTuningServerVersion) return call(callback);
    auto take = [callback](const Json& data) {
        store(data, {"aiData_dj_old", "deathEnergyChange", "djConfig", "modelChange_dj_old", "setting", "skin_dj",
                     "map", "deadLenthExtra", "deadExtra"});
        PM.findKey = data["findKey"].text();
        PM.configId = data["configId"].text();
        call(callback);
    };
    request("fight_ai_config", {}, take, std::move(failed));
}

void reqBigFight_config(const std::string& scene_key, std::function<void()> callback, FailureHandler failed) {
    if (MainConfig::gameVersionServer < kTuningServerVersion) return call(callback);
    auto take = [callback](const Json& data) {
        store(data, {"aiData_dld", "deadExtra_dld", "deadLenthExtra_dld", "deathEnergyChange_dld", "djConfig_dld",
                     "modelChange_dld", "setting_dld", "skin_dld"});
        call(callback);
    };
    request("bigFight_config", {{"scene_key", scene_key}}, take, std::move(failed));
}

// This one asks whatever the server's version is. If it fails, the message is shown as a toast and
// `callback` does not run.
void reqBpFight_config(const std::string& model, std::function<void()> callback) {
    auto take = [callback](const Json& data) {
        store(data, {"aiData_bp", "deathEnergyChange_bp", "djConfig_bp", "modelChange_bp", "setting_bp", "skin_bp",
                     "deadLenthExtra_bp", "deadExtra_bp"});
        call(callback);
    };
    request("fight_ai_config_bp", {{"new", 1}, {"model", model}}, take, {});
}
}  // namespace AM
