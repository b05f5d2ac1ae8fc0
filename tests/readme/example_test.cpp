// The screen that the README shows works as it stands there.
#include "tests/disk.h"
#include "tests/harness.h"

namespace {
std::string shown(const std::string& name) { return Files::read(SHOWN + name).value_or(""); }

TEST(Readme, ItsScreenOpensAndPays) {
    OwnFolder more;
    for (const char* folder : {"layouts/sign", "tables"}) ASSERT_TRUE(Files::makeFolder(more.path + folder));
    Files::write(more.path + "layouts/sign/gift.xml", shown("gift.xml"));
    std::string links = Files::read("res/tables/links.json").value_or("");
    Files::write(more.path + "tables/links.json", links.insert(links.find('{', 1) + 1, shown("links.json")));

    PlayedGame game{{.engine = {.searchPaths = {more.path, "res"}}}};
    game.start();
    game.playAll({"open GiftPanel", "expect text GiftPanel 每日礼包", "tap btn_get", "wait 1",
                  "expect text RewardPanel 500", "expect sums", "open GiftPanel", "tap btn_get",
                  "expect text 今天已经领过啦"});
}
}  // namespace
