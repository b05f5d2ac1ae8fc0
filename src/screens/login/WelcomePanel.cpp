#include "src/screens/login/WelcomePanel.h"

#include "engine/io/Files.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ReqMg.h"
#include "src/features/start/MainConfig.h"
#include "src/parts/popups/AgePanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/login/FoodBar.h"

namespace {
constexpr double kNextScreenDelay = 0.01;
constexpr double kRetrySeconds = 20;  // until the phone is asked again

MainScene::StatePanel welcome(MainScene::welcome, [] { return Ref<Node>(make<WelcomePanel>()); });
}  // namespace

void WelcomePanel::onEnter() {
    // If the download fails, the game starts with the installed packs.
    listen(MainConfig::downloadNoticeFail, [this] { downloadSuccess(); });
    listen(MainConfig::downloadNoticeSuccess, [this] { downloadSuccess(); });
    listen(MainConfig::downloadNoticeProcess, [this](const Event& notice) { showProgress(notice); });
    listen(MainConfig::downloadNoticeNext, [this] {
        const MainConfig::Update& update = MainConfig::dlVer;
        setText("bg/tip2", std::to_string(update.oneCountCur) + "/" + std::to_string(update.oneCount));
    });
    white_ = add<Panel>(size(), Color{255, 255, 255});
    white_->setPosition({width() / 2, height() / 2});
    requestRelease();
}

void WelcomePanel::requestRelease() {
    Machine::requestMsg("checkIsRelease", {}, ifValid(this, [this](const Reply& release) { show(release); }),
                        {.withAnimi = false});
    after(kRetrySeconds, [this] {
        if (!shown_) requestRelease();
    });
}

void WelcomePanel::show(const Reply& release) {
    if (shown_) return;
    shown_ = true;
    MainConfig::userReleaseLink = !release["isDebug"].flag();
    MainConfig::addZipPath(MainConfig::gamezip);
    white_->remove();  // before the slow loading of the layout, so that the screen doesn't stay white
    load("welcome/welcome.csb");
    AM::setSizeRefresh(node("imgbg"), 4);
    AM::addAgePanel(this);
    AM::addSpine(node("node_ani"), "spine/login/login", {.pos = Vec2{}});
    if (Node* logo = maybe("bg/logo")) {
        MainConfig::IsHideLogo = release["pkgname"].text() == Parameters::package("youyi");
        logo->setVisible(!MainConfig::IsHideLogo);
    }
    MainConfig::dlVer = {};
    MainConfig::downloadIni(MainConfig::gamezip);
}

void WelcomePanel::showProgress(const Event& notice) {
    const int percent = int(Json::parse(notice.value.text())["percent"].integer());
    setText("bg/tip3", std::to_string(percent) + "%");
    showFoodProgress(node<Bar>("load2"), percent);
}

// Continues with the installed packs, even if the update has failed.
void WelcomePanel::downloadSuccess() {
    if (MainConfig::getNumber() > 0) {  // a pack may contain tables
        GD::load();
        ReqMg::load();
    }
    for (const char* folder : {"head/", "photo/"}) Files::makeFolder(Files::writablePath() + folder);
    for (const std::string& folder : SET::folders) Files::makeFolder(Files::writablePath() + folder);
    AM::printSearch();
    MainAssist::listenMsg();
    // Not at once, because without a phone this runs while the panel is still being added.
    run(Act::sequence({Act::wait(kNextScreenDelay), Act::call([] { MainScene::gotoScene(MainScene::login); })}));
}
