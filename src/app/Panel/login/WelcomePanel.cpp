/*
 * Asks the phone about the build, puts up the welcome screen on the first answer and starts the
 * update of the packs. Notices from the download drive the rest: progress moves the bar, and
 * success and failure both lead through the same last steps to the login scene. The listeners must
 * be in place before the phone is asked, because the answer and the download may follow at once.
 */
#include "src/app/Panel/login/WelcomePanel.h"

#include "engine/io/Files.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Panel/login/FoodBar.h"
#include "src/app/Tools/AM/AgePanel.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/Log.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/MainAssist.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/ReqMg.h"
#include "src/app/Tools/Setting.h"
#include "src/app/ToolsMain/MainConfig.h"
#include "src/app/views/MainScene.h"

namespace {
constexpr double kNextScreen = 0.01;
constexpr double kPatience = 20;  // until the phone is asked again

MainScene::StatePanel welcome(MainScene::welcome, [] { return Ref<Node>(make<WelcomePanel>()); });
}  // namespace

void WelcomePanel::onEnter() {
    listen(MainConfig::downloadNoticeFail, [this] { downloadSuccess(); });  // the packs that are here will do
    listen(MainConfig::downloadNoticeSuccess, [this] { downloadSuccess(); });
    listen(MainConfig::downloadNoticeProcess, [this](const Event& notice) { showProgress(notice); });
    listen(MainConfig::downloadNoticeNext, [this] {
        const MainConfig::Update& update = MainConfig::dlVer;
        setText("bg/tip2", std::to_string(update.oneCountCur) + "/" + std::to_string(update.oneCount));
    });
    // Covers the whole panel until show takes it away.
    white_ = add<Panel>(size(), Color{255, 255, 255});
    white_->setPosition({width() / 2, height() / 2});
    askPhone();
}

void WelcomePanel::askPhone() {
    Machine::requestMsg("checkIsRelease", {}, alive(this, [this](const Reply& release) { show(release); }),
                        {.withAnimi = false});
    // Asks every 20 seconds until an answer has put up the screen. Earlier requests are not
    // withdrawn, so more than one may be answered.
    after(kPatience, [this] {
        if (!shown_) askPhone();
    });
}

void WelcomePanel::show(const Reply& release) {
    // Only the first answer counts; a second would load the layout and start the download again.
    if (std::exchange(shown_, true)) return;
    MainConfig::userReleaseLink = !release["isDebug"].flag();
    // The pack is made known before downloadIni asks for it below.
    MainConfig::addZipPath(MainConfig::gamezip);
    white_->remove();  // it would flash until the night sky has been read
    load("welcome/welcome.csb");
    AM::setSizeRefresh(node("imgbg"), 4);
    AM::addAgePanel(this);
    AM::addSpine(node("node_ani"), "spine/login/login", {.pos = Vec2{}});
    if (Node* logo = maybe("bg/logo")) {
        // The flag is set only if the layout has a logo; otherwise it keeps its former value.
        MainConfig::IsHideLogo = release["pkgname"].text() == Parameters::package("youyi");
        logo->setVisible(!MainConfig::IsHideLogo);
    }
    // Clears the counts of an earlier update, which the notices would otherwise show in tip2.
    MainConfig::dlVer = {};
    MainConfig::downloadIni(MainConfig::gamezip);
}

void WelcomePanel::showProgress(const Event& notice) {
    // The notice carries its JSON as text, hence the parsing; the number appears at once while the
    // bar glides after it.
    const int percent = int(Json::parse(notice.value.text())["percent"].integer());
    setText("bg/tip3", std::to_string(percent) + "%");
    eatUpTo(node<Bar>("load2"), percent);
}

// However the update ended, the game goes on with the packs that are here.
void WelcomePanel::downloadSuccess() {
    if (MainConfig::getNumber() > 0) {  // they may bring tables of their own
        GD::load();
        ReqMg::load();
    }
    for (const char* folder : {"head/", "photo/"}) Files::makeFolder(Files::writablePath() + folder);
    for (const std::string& folder : SET::folders) Files::makeFolder(Files::writablePath() + folder);
    AM::printSearch();
    MainAssist::listenMsg();
    // Later: without a phone all this happens while this panel is still being added.
    run(Act::sequence({Act::wait(kNextScreen), Act::call([] { MainScene::gotoScene(MainScene::login); })}));
}
