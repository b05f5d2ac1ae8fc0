/*
 * Keeps key-value pairs and plain lines in memory and shows them as one scrolling text above the
 * main scene. showTestLog joins both at the moment of opening, the pairs first and sorted by key,
 * so an open window doesn't follow later changes. clearTestLog empties both stores.
 */
#include "src/screens/samples/TestLog.h"

#include <map>
#include <string>
#include <vector>

#include "engine/layout/Layouts.h"
#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"

namespace {
std::map<std::string, std::string> keyValueData;
std::vector<std::string> stringData;
}  // namespace

namespace AM {
void clearTestLog() {
    keyValueData.clear();
    stringData.clear();
}

void showTestLog() {
    Ref<Node> view = Layouts::load("common/testlog.csb");
    if (!view || !MainScene::root()) return;
    MainScene::root()->addChild(view, TM::tier::log);
    setScreen(view);
    auto bg = getNode(view, "bg");
    nodeAction(bg);
    if (auto scroll = getNode<ScrollView>(bg, "ScrollView_1")) {
        std::string log;
        for (const auto& [key, value] : keyValueData) log += key + " => " + value + "\n\n";
        for (const std::string& text : stringData) log += text + "\n\n";
        auto* text = scroll->content()->add<RichText>();
        text->setBox({scroll->width(), 0});
        text->setDefaults(20, {0, 0, 0});
        text->push({.color = {0, 0, 0}, .text = log});
        // The text's height is known only after the push, so the inner size follows it.
        scroll->setInnerSize({scroll->width(), text->height()});
        text->setPosition({0, scroll->innerSize().height});
    }
    // A counted reference in the handler of the view's own button would keep the view alive for
    // ever.
    if (auto close = getNode(bg, "btn_close")) close->onClick([view = view.get()] { view->remove(); });
}
}  // namespace AM
