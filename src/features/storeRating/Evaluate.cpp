/*
 * Keeps the rating settings in step with the login: a reset brings back the defaults, and then the
 * login's reply replaces them as a whole. The reset must come first, or it would wipe out what the
 * server sent.
 */
#include "src/features/storeRating/Evaluate.h"

#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] {
    PD::evaluateData = {};
    PD::evaluate_from_code = false;
});

PD::LoginPart part("evaluate", [](const Json& data) { PD::setEvaluateData(data["evaluate"]); });

int number(const Json& value) { return int(value.integer()); }
}  // namespace

// What the server leaves out is 0, not the default above.
EvaluateData::EvaluateData(const Json& data)
    : show(number(data["show"])),
      prop_num(number(data["prop_num"])),
      trigger_num(number(data["trigger_num"])),
      recharge_switch(number(data["recharge_switch"])),
      recharge_param{},
      ni_switch(number(data["ni_switch"])),
      skin_switch(number(data["skin_switch"])),
      skin_param(number(data["skin_param"])),
      endless_switch(number(data["endless_switch"])),
      endless_param(number(data["endless_param"])),
      code_switch(number(data["code_switch"])),
      code_param(number(data["code_param"])),
      comment_reward(data["comment_reward"].integer()),
      five_star_gift(data["five_star_gift"].integer()),
      praise_link(data["praise_link"].text()),
      feedback_link(data["feedback_link"].text()),
      praise_type(number(data["praise_type"])) {
    // The initializer above has emptied the set, so the default kinds don't mix with the server's.
    // Duplicates merge: 3, 3, 5 gives {3, 5}. Without a list, no purchase counts as an occasion.
    for (const Json& kind : data["recharge_param"]) recharge_param.insert(number(kind));
}

void PD::setEvaluateData(const Json& data) {
    // If the reply has no settings, the present ones stay.
    if (data.isSet()) evaluateData = EvaluateData(data);
}
