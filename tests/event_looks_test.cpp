// What the events show without words: prizes, how far one is, and what can be had now.
#include "tests/looks.h"

namespace {
using EventLooks = LookingTest;

TEST_F(EventLooks, ThePassShowsHowFarOneIs) {
    playAll({"account pass.points 20", "account survival.played 2", R"(open PassPortPanel {"selIndex": 2})", "wait 1",
             "tap cell_0/getBtn", "wait 1", "tap sureBtn", "wait 2"});
    const std::string petals =
        "passtasks/petal passtasks/petal passtasks/petal passtasks/petal passtasks/petal "
        "passtasks/petal passtasks/next passtasks/bud passtasks/bud passtasks/bud ";
    see({{"TXZTask/left", ("* " + petals + "*").c_str()}});
}
}  // namespace
