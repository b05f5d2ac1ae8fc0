// The screen that the README shows works as it stands there.
#include <fstream>
#include <iterator>

#include "tests/disk.h"
#include "tests/harness.h"

namespace {
std::string textOf(const std::string& file) {
    std::ifstream in(file);
    return {std::istreambuf_iterator<char>(in), {}};
}

TEST(Readme, ItsScreenOpensAndPays) {
    OwnFolder more;
    for (const char* folder : {"layouts/sign", "tables"}) ASSERT_TRUE(Files::makeFolder(more.path + folder));
    Files::write(more.path + "layouts/sign/gift.xml", textOf(SHOWN "gift.xml"));
    std::string links = textOf("res/tables/links.json");
    Files::write(more.path + "tables/links.json",
                 links.insert(links.find('{', links.find("links")) + 1, textOf(SHOWN "links.json")));

    PlayedGame game{{.engine = {.searchPaths = {more.path, "res"}}}};
    game.start();
    game.playAll({"open GiftPanel", "expect text GiftPanel 每日礼包", "tap btn_get", "wait 1",
                  "expect text rewardPanel3 x500*", "expect sums", "tap rewardPanel3/sureBtn", "open GiftPanel",
                  "tap btn_get", "expect text TipPanel 今天已经领过啦"});
}
}  // namespace
