// Checks that the content is complete, and that everything exists that the code refers to by name. New layouts,
// pictures, animations and sources are checked without any change here. If a name may be missing, use `maybe("...")`,
// or end the line with "// may be absent".
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <regex>
#include <set>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Texture.h"
#include "engine/Engine.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/text/Font.h"
#include "engine/text/Graphemes.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "server/Products.h"
#include "server/Tables.h"
#include "src/base/hub/MainAssist.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/manghe/Texts.h"
#include "tests/server_host.h"
#include "tests/SourceCalls.h"

namespace {
namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// Returns the contents of all files with these endings, by their paths.
std::map<std::string, std::string> filesIn(std::initializer_list<const char*> folders,
                                           const std::set<std::string>& endings = {".cpp", ".h"}) {
    std::map<std::string, std::string> texts;
    for (const char* folder : folders) {
        for (const auto& entry : fs::recursive_directory_iterator(folder))
            if (endings.contains(entry.path().extension().string()))
                texts[entry.path().string()] = Files::read(fs::absolute(entry.path()).string()).value_or("");
    }
    return texts;
}

std::vector<std::string> wordsIn(std::string_view text) {
    const auto inName = [](unsigned char c) { return std::isalnum(c) || c == '_'; };
    std::vector<std::string> words;
    for (auto from = text.begin(); from != text.end();) {
        const auto to = std::find_if_not(from, text.end(), inName);
        if (to != from) words.emplace_back(from, to);
        from = std::find_if(to, text.end(), inName);
    }
    return words;
}

// Loads the content like the game does, and collects the warnings.
class Content : public testing::Test {
protected:
    Content() {
        Log::reset();
        Log::setSink([this](std::string_view line) { warnings += std::string(line) + "\n"; });
    }
    ~Content() override { Log::setSink({}); }

    std::string warnings;
    Engine engine{{.headless = true, .silent = true}};
};

// Finds names in the sources that refer to nothing: layouts, nodes, pictures, animations, sounds, clips and links.
class NameCheck {
public:
    std::vector<std::string> wrong;  // "src/screens/shop/ShopPanel.cpp:12: there is no layout shop/shop.csb"

    // Adds a source file. A header and its .cpp file share their layouts.
    void add(const std::string& file, std::string_view text) {
        Unit& unit = units_[fs::path(file).replace_extension().string()];
        for (SourceCall& call : callsIn(text)) {
            calledFunctions_.insert(call.function);
            for (const auto& literal : call.literals) {
                if (isLayout(call, literal) && Layouts::exists(literal.text)) unit.layouts.insert(literal.text);
            }
            if (const auto* created = call.literal(0); created && call.function == "setName")
                ownNames_.insert(created->text);
            unit.calls.push_back({file, std::move(call)});
        }
    }

    // Returns functions from the tables below that the sources don't call. They may have been renamed, and the check would
    // no longer find their calls.
    std::vector<std::string> unusedFunctions() const {
        std::vector<std::string> unused;
        const auto check = [&](const std::string& function) {
            const auto isThis = [&](const std::string& called) { return called.ends_with(function); };
            if (std::ranges::none_of(calledFunctions_, isThis)) unused.push_back(function);
        };
        for (const Rule& rule : kNodes) check(rule.function);
        for (const auto& [function, argument] : kLinks) check(function);
        return unused;
    }

    void run() {
        for (const auto& [name, unit] : units_) {
            for (const auto& [file, call] : unit.calls) {
                file_ = file;
                checkForms(call);
                checkCall(unit, call);
            }
        }
    }

private:
    struct Unit {
        std::set<std::string> layouts;
        std::vector<std::pair<std::string, SourceCall>> calls;
    };
    using Literal = SourceCall::Literal;

    struct Rule {
        const char* function;
        int argument;
        bool onNode;  // only if it is called on a pointer, because texts also have a `find`
    };
    // Functions that take the name of a node or a link, and the index of that argument.
    static constexpr Rule kNodes[] = {{"onTap", 0, false},      {"node", 0, false},        {"setText", 0, false},
                                      {"setVisible", 0, false}, {"AM::getNode", 1, false}, {"find", 0, true},
                                      {"child", 0, true}};
    static constexpr std::pair<const char*, int> kLinks[] = {
        {"requestMsg", 0}, {"requestEvent", 0}, {"sendUntilAnswered", 0}, {"sendResult", 0}, {"loadData", 0},
        {"loadPage", 1},   {"claim", 1},        {"claimAward", 1}};

    static bool isLayout(const SourceCall& call, const Literal& literal) {
        if (!literal.whole) return false;
        bool loaded = call.function == "load" || call.function == "Layouts::load";
        return literal.text.ends_with(".csb") || (loaded && literal.argument == 0);
    }
    void expect(bool exists, const Literal* literal, const char* kind) {
        if (!exists)
            wrong.push_back(file_ + ":" + std::to_string(literal->line) + ": there is no " + kind + " \"" +
                            literal->text + "\"");
    }

    // Checks names whose form or field shows what they refer to.
    void checkForms(const SourceCall& call) {
        const Literal* animation = nullptr;
        const Literal* layout = nullptr;
        for (const Literal& literal : call.literals) {
            const std::string& text = literal.text;
            if (!literal.whole || text.empty() || text.front() == '.' || text.front() == '/' ||
                text.find(' ') != text.npos)
                continue;
            if (isLayout(call, literal)) {
                layout = &literal;
                expect(Layouts::exists(text), layout, "layout");
            } else if (text.starts_with("spine/")) {
                animation = &literal;
                expect(Skeleton::exists(text) || Pictures::exists(text), animation, "animation");
            } else if (text.ends_with(".png") || text.ends_with(".jpg")) {
                expect(Pictures::exists(text), &literal, "picture");
            } else if (text.ends_with(".mp3")) {
                expect(Sound::exists(text), &literal, "sound");
            }
        }
        for (const Literal& literal : call.literals) {
            if (literal.member == "actionName" && layout)
                expect(Timelines::clip(layout->text, literal.text), &literal, "clip");
            if ((literal.member == "playName" || literal.member == "thenLoop") && animation)
                expect(hasClip(animation->text, literal.text), &literal, "clip");
        }
    }

    void checkCall(const Unit& unit, const SourceCall& call) {
        for (const Rule& rule : kNodes) {
            if (call.function != rule.function || (rule.onNode && !call.onPointer)) continue;
            bool namesNode = call.function != "setText" || call.arguments == 2;  // the panel's function, not the text's
            if (const Literal* literal = call.literal(rule.argument); literal && namesNode) {
                expect(hasNode(unit, literal->text), literal, "node");
            }
        }
        if (call.function == "setPicture" && call.arguments == 2) {
            if (const Literal* literal = call.literal(0)) expect(hasNode(unit, literal->text), literal, "node");
            if (const Literal* literal = call.literal(1)) expect(Pictures::exists(literal->text), literal, "picture");
        }
        constexpr const char* kPictures[] = {"setPicture", "Pictures::find", "make", "Image", "Button"};
        for (const char* function : kPictures) {
            const Literal* literal = call.function == function && call.arguments == 1 ? call.literal(0) : nullptr;
            if (literal && literal->text.find('/') != std::string::npos)
                expect(Pictures::exists(literal->text), literal, "picture");
        }
        for (auto [function, argument] : kLinks) {
            const Literal* literal = call.function.ends_with(function) ? call.literal(argument) : nullptr;
            if (literal) expect(links_["links"].has(literal->text), literal, "link");
        }
    }

    static bool hasClip(const std::string& animation, const std::string& clip) {
        Ref<Skeleton> skeleton = Skeleton::create(animation);
        return !skeleton || skeleton->clipSeconds(clip) > 0;
    }

    // Whether one of the unit's layouts has this node. If the unit loads no layout by a plain name, checks all layouts.
    bool hasNode(const Unit& unit, const std::string& path) {
        if (ownNames_.contains(path)) return true;
        auto hasPath = [&](const std::string& layout) { return pathsOf(layout).contains(path); };
        if (!unit.layouts.empty()) return std::any_of(unit.layouts.begin(), unit.layouts.end(), hasPath);
        std::vector<std::string> all = Layouts::allNames();
        return std::any_of(all.begin(), all.end(), hasPath);
    }
    // Returns all paths that lead to nodes of a layout from any node above them: "c", "b/c", "a/b/c".
    const std::set<std::string>& pathsOf(const std::string& layout) {
        auto [entry, isNew] = paths_.try_emplace(layout);
        if (Ref<Node> root = isNew ? Layouts::load(layout) : Ref<Node>()) collect(*root, {}, entry->second);
        return entry->second;
    }
    static void collect(Node& parent, const std::vector<std::string>& above, std::set<std::string>& paths) {
        for (const Ref<Node>& child : parent.contentNode()->children()) {
            std::vector<std::string> names{child->name()};
            for (const std::string& name : above) names.push_back(name + "/" + child->name());
            if (!child->name().empty()) paths.insert(names.begin(), names.end());
            collect(*child, child->name().empty() ? above : names, paths);  // like Node::find
        }
    }

    std::map<std::string, Unit> units_;
    std::set<std::string> calledFunctions_;
    std::set<std::string> ownNames_;  // of nodes that the code creates
    std::map<std::string, std::set<std::string>> paths_;
    Json links_ = Files::readJson("tables/links.json");
    std::string file_;
};

// Finds fields of JSON values that are read but never written, or that are mentioned only once.
class FieldCheck {
public:
    void add(const std::string& file, std::string_view text) {
        for (const SourceCall& call : callsIn(text)) {
            calledFunctions_.insert(call.function);
            for (const SourceCall::Literal& literal : call.literals) {
                const std::string place = file + ":" + std::to_string(literal.line);
                const bool isFirst = literal.argument == 0,
                           isRead = literal.index || (isFirst && kReaders.contains(call.function));
                if (!isRead) written_.insert(literal.text);
                else if (literal.whole) read_.emplace(literal.text, place);
                if (literal.whole && (literal.key || (isFirst && kWriters.contains(call.function))))
                    set_.emplace(literal.text, place);
                countWords(literal.text);
            }
        }
    }
    // Adds a table or a layout, whose fields count as written.
    void addContent(std::string_view text) {
        add(Json::parse(text));
        countWords(text);
    }

    std::vector<std::string> wrong() const {
        std::vector<std::string> lines;
        for (const auto& [name, place] : read_) {
            if (!written_.contains(name) && !kFromElsewhere.contains(name))
                lines.push_back(place + ": nothing writes \"" + name + "\". Is it misspelt? If only others send it, " +
                                "add it to kFromElsewhere in tests/content_check.cpp");
        }
        for (const auto& [name, place] : set_) {
            const auto found = mentions_.find(name);
            if (found != mentions_.end() && found->second == 1 && !kForOthers.contains(name))
                lines.push_back(place + ": \"" + name +
                                "\" occurs nowhere else. Is it misspelt? If only others read it, " +
                                "add it to kForOthers in tests/content_check.cpp");
        }
        return lines;
    }

    // Returns functions from the lists below that the sources don't call. They may have been renamed, and the check would no
    // longer find their calls.
    std::vector<std::string> unusedFunctions() const {
        std::vector<std::string> unused;
        for (const auto& functions : {kReaders, kWriters})
            std::ranges::set_difference(functions, calledFunctions_, std::back_inserter(unused));
        return unused;
    }

private:
    // Functions whose first argument is the name of a field that they read.
    inline static const std::set<std::string> kReaders{"config", "costOf", "field", "has",
                                                       "ladder", "number", "rules", "setting"};
    // Fields that are read but not written in this project.
    inline static const std::set<std::string> kFromElsewhere{
        // from other servers, the app store, or a phone's own arena
        "actid", "adtype", "biddingprice", "defaultHeadId", "entrytype", "hidePanel", "isLimited", "levelBuff",
        "materialid", "not_register", "optType", "popup_prop_name", "ptype", "serialNo", "skinid", "subactid",
        // optional fields of layouts, tables and settings
        "above", "decryptResult", "depth", "encryptRequest", "gravity", "host", "isTest", "linegap", "loadType",
        "minimum", "serverVersion", "testUserData", "textOffsetY",
        // parameters of screens for play scripts, and fields of old accounts
        "allEvents", "alpha", "alphaBg", "alphaBgNum", "buy_name", "cancelText", "delaytime", "donotPlayHand",
        "feature", "forceGuide", "gold_num", "hasChest", "ids", "isPop", "killer", "noTargetTipPos", "noTargetTipScale",
        "noTargetTipStr", "offered", "pay_type", "payNum", "phase", "posters", "posx", "posy", "remove", "settleData",
        "showClose", "showFade", "showType", "started", "tipPos", "tipStr", "waitNextPop"};
    // Functions whose first argument is the name of a field that they write.
    inline static const std::set<std::string> kWriters{"addTo", "set"};
    // Fields that are written but not read in this project.
    inline static const std::set<std::string> kForOthers{
        // for other servers and for analytics
        "abnormalTime", "ackType", "activityId", "adTime", "appinfo", "areaType", "areaid", "basestation",
        "chargeStatus", "clkId", "firstAccess", "fromAdv", "game_time", "gourmet_coin", "invitationAccid", "isConnect",
        "isFirst", "isV2", "is_update", "itemIndex", "latency", "next_level", "priceType", "reportType", "scene_key",
        "send_type", "serverId", "showReceived", "subtype", "vipTime",
        // for phones: their ads, pages and arena
        "DevourConf", "Suffixs", "adType", "biddingPrice", "devMapId", "extendParams", "fh", "fw", "goods_id",
        "goods_name", "isRelease", "landscape", "logSpecial", "mapConfUrl", "openLog", "reConnect", "role_id",
        "role_name", "scenario", "server_id", "server_name", "showNavBar", "showSelfInfo", "showTransition", "strength",
        "wjSpecial_isHide",
        // for other versions of the game
        "addition_times", "autoPram", "cur_gameScore", "fileCount", "memberInfo", "myInfo", "recover_time", "skipPos",
        "stageName", "survivalNum", "ticketItemId", "withdrawRemain",
        // read by a name that is put together, or only checked for existence
        "adDishAt", "freeValueAt", "gone", "weekConfig"};

    void add(const Json& content) {
        if (content.isText()) written_.insert(content.text());
        for (const auto& [name, value] : content.members()) written_.insert(name);
        for (const Json& value : content) add(value);
    }
    // Counts each word by itself: "progress.revivals" names two fields.
    void countWords(std::string_view text) {
        for (const std::string& word : wordsIn(text)) ++mentions_[word];
    }

    std::set<std::string> calledFunctions_;
    std::map<std::string, std::string> read_, set_;  // with the place of the first use
    std::set<std::string> written_;
    std::map<std::string, int> mentions_;  // how often each word occurs
};

// Checks the names in backquotes in comments. Reports a name if code uses it, but only in files that aren't related to
// the comment's file. Usually, such a name was changed by mistake when something else was renamed. Two files are
// related if one contains the other's name, for example in an #include.
class CommentCheck {
public:
    // Adds a source file. A header and its .cpp file count as one.
    void add(const std::string& file, const std::string& text) {
        Unit& unit = units_[fs::path(file).replace_extension().string()];
        for (const std::string& word : wordsIn(text)) unit.words.insert(word);
        std::istringstream lines(text);
        std::string line, part;
        for (int number = 1; std::getline(lines, line); ++number) {
            const size_t commentStart = std::min(line.find("//"), line.size());
            std::istringstream code(line.substr(0, commentStart)), comment(line.substr(commentStart));
            for (bool isString = false; std::getline(code, part, '"'); isString = !isString)
                for (const std::string& word : wordsIn(part)) (isString ? strings_ : unit.code).insert(word);
            for (bool isName = false; std::getline(comment, part, '`'); isName = !isName) {
                const std::vector<std::string> words = wordsIn(part.substr(0, part.find('(')));
                if (isName && !words.empty() && part.find(' ') == part.npos)
                    unit.names.emplace_back(words.back(), file + ":" + std::to_string(number));
            }
        }
    }

    std::vector<std::string> wrong() const {
        std::vector<std::string> lines;
        for (const auto& [path, unit] : units_) {
            for (const auto& [name, place] : unit.names) {
                bool isUsed = false, isRelated = strings_.contains(name);  // it may be the name of a field or a node
                for (const auto& [otherPath, other] : units_) {
                    if (isRelated || !other.code.contains(name)) continue;
                    isUsed = true;
                    isRelated = path == otherPath || other.words.contains(fs::path(path).filename()) ||
                                unit.words.contains(fs::path(otherPath).filename());
                }
                if (isUsed && !isRelated) lines.push_back(place + ": only unrelated files use `" + name + "`");
            }
        }
        return lines;
    }

private:
    struct Unit {
        std::set<std::string> words, code;                       // all words, and those outside of comments and strings
        std::vector<std::pair<std::string, std::string>> names;  // in comments, with their places
    };
    std::map<std::string, Unit> units_;
    std::set<std::string> strings_;  // words in strings
};

std::string joined(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}

// Whether the node is large and visible or touchable. Light effects don't count, because their edges are soft.
bool isBackdrop(const Node& node) {
    constexpr double kLarge = 900;
    if (node.width() < kLarge) return false;
    const auto* panel = dynamic_cast<const Panel*>(&node);
    const auto* image = dynamic_cast<const Image*>(&node);
    if (image && std::ranges::any_of(std::array{"light", "glow", "rays"}, [&](const char* effect) {
            return image->picture().find(effect) != std::string::npos;
        }))
        return false;
    return image || (panel && panel->fill().a > 0) || node.touchEnabled();
}

// Finds backgrounds that end between the edge of the design and the edge of a wider or higher screen.
void findCutShort(Node& parent, const std::string& path, std::vector<std::string>& found) {
    constexpr double kBeyond = 100;  // a node that ends nearer to the design is no background
    const Size gap = Stage::marginBeyondDesign();
    for (const Ref<Node>& child : parent.contentNode()->children()) {
        const std::string name = path + "/" + child->name();
        const Vec2 low = child->worldPoint({0, 0}), high = child->worldPoint({child->width(), child->height()});
        for (auto [beyond, edge] :
             {std::pair{-low.x, gap.width}, std::pair{high.x - Stage::kDesignSize.width, gap.width},
              std::pair{-low.y, gap.height}, std::pair{high.y - Stage::kDesignSize.height, gap.height}}) {
            if (beyond > kBeyond && beyond < edge - 1 && isBackdrop(*child))
                found.push_back(name + " ends " + std::to_string(int(beyond)) + " points beyond the design");
        }
        if (name != "hall/hall/bg") findCutShort(*child, name, found);  // the hall fits its background itself
    }
}

// Returns the widgets that can't be touched because they have no size, for example buttons without a picture.
std::vector<std::string> widgetsWithoutSize(const Node& parent) {
    std::vector<std::string> names;
    for (const Ref<Node>& child : parent.children()) {
        if (child->touchEnabled() && (child->width() <= 0 || child->height() <= 0)) names.push_back(child->name());
        for (const std::string& name : widgetsWithoutSize(*child)) names.push_back(child->name() + "/" + name);
    }
    return names;
}
// Returns visible buttons whose centre is outside of the screen.
std::vector<std::string> buttonsOffScreen(const Node& parent) {
    const Rect screen{0, 0, Stage::kDesignSize.width, Stage::kDesignSize.height};
    std::vector<std::string> names;
    for (const Ref<Node>& child : parent.children()) {
        const Vec2 middle = child->worldPoint({child->width() / 2, child->height() / 2});
        const bool button = dynamic_cast<const Button*>(child.get());
        if (button && child->visibleInTree() && !screen.contains(middle)) names.push_back(child->name());
        for (const std::string& name : buttonsOffScreen(*child)) names.push_back(child->name() + "/" + name);
    }
    return names;
}
}  // namespace

TEST_F(Content, AllLayoutsLoadWithoutWarnings) {
    std::vector<std::string> names = Layouts::allNames();
    EXPECT_GT(names.size(), 10u);
    for (const std::string& name : names) {
        Ref<Node> layout = Layouts::load(name);
        ASSERT_TRUE(layout) << name;
        EXPECT_EQ(joined(widgetsWithoutSize(*layout)), "") << name;
        const bool isFullScreen = layout->size() == Stage::kDesignSize;
        EXPECT_EQ(isFullScreen ? joined(buttonsOffScreen(*layout)) : "", "") << name;
    }
    Atlas::waitUntilDrawn();
    EXPECT_EQ(warnings, "");
}

TEST(ContentOnOtherShapes, BackgroundsFillTheScreen) {
    for (auto [width, height] : {std::pair{2520, 1080}, std::pair{1080, 1080}}) {
        Engine engine{{.width = width, .height = height, .headless = true, .silent = true}};
        std::vector<std::string> found;
        for (const std::string& name : Layouts::allNames()) {
            Ref<Node> layout = Layouts::load(name);
            if (layout && layout->size() == Stage::kDesignSize) findCutShort(*layout, name, found);
        }
        EXPECT_EQ(joined(found), "") << width << " x " << height;
    }
}

TEST_F(Content, AllPicturesAndAnimationsLoad) {
    for (const std::string& name : Pictures::declaredNames()) EXPECT_TRUE(Pictures::find(name)) << name;
    for (const auto& entry : fs::recursive_directory_iterator("res/animations")) {
        if (!entry.is_regular_file()) continue;
        std::string name = fs::relative(entry.path(), "res/animations").replace_extension().string();
        EXPECT_TRUE(Particles::create(name) || Skeleton::create(name)) << name;
    }
    const Json items = Files::readJson("tables/items.json");
    for (const auto& [id, item] : items.members())
        EXPECT_TRUE(!item.has("icon") || Pictures::find(item["icon"].text())) << id;
    Atlas::waitUntilDrawn();  // pictures are drawn in the background, and report their faults then
    EXPECT_EQ(warnings, "");
}

TEST_F(Content, AllEmojiHaveDrawings) {
    std::set<std::string> missing;
    for (const auto& [file, text] : filesIn({"res", "server", "src", "shell"}, {".json", ".xml", ".cpp", ".h"})) {
        for (size_t at = 0; at < text.size();) {
            const Grapheme grapheme = nextGrapheme(text, at);
            if (grapheme.emoji && !Fonts::ownEmoji(grapheme.text, 1).draw)
                missing.insert(file + " shows " + std::string(grapheme.text));
        }
    }
    EXPECT_THAT(missing, testing::IsEmpty()) << "Draw the missing emoji in res/pictures/signs.svg.";
}

TEST_F(Content, AllNamesInTheCodeExist) {
    NameCheck check;
    for (const auto& [file, text] : filesIn({"src"})) check.add(file, text);
    check.run();
    EXPECT_EQ(joined(check.wrong), "") << "If a name may be missing, end its line with the comment \"may be absent\".";
    EXPECT_EQ(joined(check.unusedFunctions()), "") << "Does the code now use other functions instead?";
}

// A misspelt field reads as nothing, so the mistake is easily overlooked.
TEST(ContentOfTheSources, ReadsAndWritesTheSameFields) {
    FieldCheck check;
    for (const auto& [file, text] : filesIn({"src", "server", "match", "native", "shell", "engine"}))
        check.add(file, text);
    for (const auto& [file, text] : filesIn({"res", "server"}, {".json", ".xml"})) check.addContent(text);
    EXPECT_EQ(joined(check.wrong()), "");
    EXPECT_EQ(joined(check.unusedFunctions()), "") << "Does the code now use other functions instead?";
}

TEST(ContentOfTheSources, CommentsUseNamesFromRelatedFiles) {
    CommentCheck check;
    for (const auto& [file, text] : filesIn({"src", "server", "match", "native", "shell", "engine", "driver", "tests"}))
        check.add(file, text);
    EXPECT_EQ(joined(check.wrong()), "") << "If a name is right, add the name of its file to the comment.";
}

// Checks the table of folders and the layers in docs/architecture.md. src/Game.cpp and src/main.cpp may include all
// folders.
TEST(ContentOfTheSources, IncludesFollowTheLayers) {
    struct Rule {
        const char *from, *to;  // regular expressions for the beginnings of paths
        const char* text;
    };
    const Rule rules[] = {
        {"engine/", "engine/", "engine may include only libraries"},
        {"match/", "match/|engine/(base/Geometry|io/Json).h",
         "match may include only Geometry.h and Json.h of the engine"},
        {"native/", "(native|engine|match)/", "native may include only engine and match"},
        {"shell/", "(shell|engine)/", "shell may include only engine"},
        {"server/", "(server|match)/|native/Messages.h|engine/(base/(FileOwner|Whole)|io/(Json|PictureHeader|Undo)).h",
         "server may include only match, native/Messages.h, and the engine's headers for JSON records"},
        {"driver/", "(driver|engine|native|shell|server)/", "driver may not include src"},
        {"src/(?!Game|main)", "(src|engine)/|native/(NativeLayer|Messages).h|shell/PhoneShell.h",
         "src may include only engine, NativeLayer.h, Messages.h and PhoneShell.h"},
        {"src/base/", "(?!src/(player|parts|features|screens)/)", "base is the lowest layer"},
        {"src/player/", "(?!src/(parts|features|screens)/)", "player may include only base"},
        {"src/parts/", "(?!src/(features|screens)/)", "parts may not include features or screens"},
        {"src/features/", "(?!src/screens/)", "features open screens by name (windows/Panels.h)"}};
    const auto startsWith = [](const std::string& path, const std::regex& pattern) {
        return std::regex_search(path, pattern, std::regex_constants::match_continuous);
    };
    std::vector<std::string> wrong;
    const std::string include = "#include \"";
    const auto sources = filesIn({"engine", "match", "native", "shell", "server", "driver", "src"});
    for (const Rule& rule : rules) {
        const std::regex from(rule.from), to(rule.to);
        for (const auto& [file, text] : sources) {
            std::istringstream lines(startsWith(file, from) ? text : "");
            std::string line;
            for (int number = 1; std::getline(lines, line); ++number) {
                if (line.starts_with(include) && line.find('/') != line.npos &&
                    !startsWith(line.substr(include.size()), to))
                    wrong.push_back(file + ":" + std::to_string(number) + ": " + line + ", but " + rule.text);
            }
        }
    }
    EXPECT_EQ(joined(wrong), "");
}

// Finds files that include each other, directly or through others. A header and its .cpp file count as one.
class IncludeCycles {
public:
    using Files = std::set<std::string>;
    explicit IncludeCycles(const std::map<std::string, std::string>& sources) {
        const std::regex include("#include \"([^\"]+)\\.h\"");
        for (const auto& [file, text] : sources) {
            Files& includes = includes_[file.substr(0, file.rfind('.'))];
            for (std::sregex_iterator match(text.begin(), text.end(), include), end; match != end; ++match)
                includes.insert((*match)[1]);
        }
        for (const auto& [file, _] : includes_) visit(file);
    }
    std::vector<Files> found;

private:
    static constexpr size_t kDone = -1;
    // Returns the position in `path_` of the first file that this one leads back to, or kDone if there is none.
    size_t visit(const std::string& file) {
        if (!includes_.contains(file)) return kDone;
        if (const auto [known, isNew] = position_.emplace(file, path_.size()); !isNew) return known->second;
        const size_t position = path_.size();
        size_t first = position;
        path_.push_back(file);
        for (const std::string& next : includes_[file]) first = std::min(first, visit(next));
        if (first < position) return first;
        found.emplace_back(path_.begin() + position, path_.end());
        for (const std::string& done : found.back()) position_[done] = kDone;
        path_.resize(position);
        return kDone;
    }
    std::map<std::string, Files> includes_;
    std::map<std::string, size_t> position_;
    std::vector<std::string> path_;
};

// These files belong together, so they may include each other.
TEST(ContentOfTheSources, HasNoIncludeCycles) {
    const std::set<std::string> allowedCycles[] = {
        {"Action", "Events", "Loop", "Node", "NodeRuntime", "Sound", "Stage", "Touch", "TouchPart"},
        {"Challenge", "Challenges", "Field"},
        {"Connections", "LocalServer", "NumberedReplies", "Plans", "ServerScripts", "Transactions"},
        {"Bag", "IdempotentRequest", "Machine", "MainAssistCountdowns", "VipInfo"},
        {"BaseGame", "DialogPanel", "KeyNavigation"},
        {"Entrances", "FamilyEvent", "HallPanel", "Locks", "Modes", "PopQueue", "Refresh", "ReviveCards", "HallSnake"},
        {"PigBoxes", "PigData", "PigPanel", "PigTable", "PigTool"}};
    std::vector<std::string> wrong;
    for (const IncludeCycles::Files& cycle :
         IncludeCycles(filesIn({"engine", "match", "native", "shell", "server", "driver", "src"})).found) {
        std::set<std::string> names;
        for (const std::string& file : cycle) names.insert(file.substr(file.rfind('/') + 1));
        const auto isWithin = [&](const std::set<std::string>& allowedCycle) {
            return std::ranges::includes(allowedCycle, names);
        };
        if (cycle.size() > 2 && std::ranges::none_of(allowedCycles, isWithin))
            wrong.push_back("These files include each other: " + joined({cycle.begin(), cycle.end()}));
    }
    EXPECT_EQ(joined(wrong), "");
}

// Otherwise, a missing amount is noticed only when a player gets to the place where it is needed.
TEST(ContentOfTheEconomy, HasAllAmountsThatTheServerReads) {
    for (const auto& [file, text] : filesIn({"server"})) {
        for (const SourceCall& call : callsIn(text)) {
            const SourceCall::Literal* path = call.function.starts_with("Economy::") ? call.literal(0) : nullptr;
            if (!path) continue;
            EXPECT_TRUE(table("economy").at(path->text).exists()) << file << ":" << path->line << " " << path->text;
        }
    }
}

// Some prices and chances are also written in the game, which shows them without asking the server.
TEST(ContentOfTheEconomy, MatchesWhatTheGameShows) {
    std::vector<std::string> wrong;
    auto compare = [&](const std::string& path, int64_t amount, const std::string& place, const std::string& shown) {
        if (std::to_string(amount) != shown)
            wrong.push_back("server/economy.json has " + std::to_string(amount) + " for " + path + ", but " + place +
                            " has " + shown);
    };
    const struct {
        const char *path, *file, *number;
        bool isRequired = true;  // false for texts, which may be reworded
    } kShown[] = {
        {"pass.level", "src/screens/passPort/TXZBuyLevel.cpp", "kPrice = (\\d+)"},
        {"divination.coins", "src/screens/luckHouse/LuckHousePanel.cpp", "kCostCoin = (\\d+)"},
        {"divination.coins", "res/layouts/luckyHouse/luckyHouse.xml", "Image_cost[^>]*>[^<\\d]*(\\d+)", false},
        {"divination.coins", "res/layouts/luckyHouse/lhHelp.xml", "(\\d+)个占卜币", false}};
    for (const auto& [path, file, number, isRequired] : kShown) {
        const std::string text = Files::read(fs::absolute(file).string()).value_or("");
        std::smatch found;
        const bool isFound = std::regex_search(text, found, std::regex(number));
        const auto line = 1 + std::count(text.begin(), isFound ? found[0].first : text.begin(), '\n');
        if (isFound) compare(path, Economy::amount(path), file + (":" + std::to_string(line)), found[1]);
        else if (isRequired) wrong.push_back(file + std::string(" has no ") + number);
    }
    for (const auto& [id, row] : table("skinRecasting").members())
        compare("recast.cost", Economy::ofQuality("recast.cost", int(row["type"].integer())),
                "row " + id + " of res/tables/skinRecasting.json",
                std::to_string(goodsIn(row["CostItem"].text()).props.at(0).num));
    for (int tier = 0; tier < int(std::size(LG::mangheData::chances)); ++tier)
        compare("blindBox.chances", Economy::at("blindBox.chances")[tier].integer(), "src/screens/manghe/Texts.h",
                std::to_string(numbersIn(LG::mangheData::chances[tier]).at(0)));
    EXPECT_EQ(joined(wrong), "");
}

// Each skin, its pieces or its first form must be offered where the game says that players can get it. Blind boxes and
// events change with the season, so they are not checked here.
TEST(ContentOfTheEconomy, OffersEachSkinWhereTheGameSaysSo) {
    enum Source { blindBox = 0, seasonPass = 3, turntable = 6, adFreeVip = 8, events = 17 };
    const Json &economy = table("economy"), &items = table("items"), skins = Files::readJson("tables/skinClient.json");
    const std::map<int64_t, std::string> goods{{seasonPass, economy.at("pass.shop").dump()},
                                               {turntable, economy.at("themedWheel.prizes").dump()},
                                               {adFreeVip, items[economy.at("offers.month.chest").text()].dump()}};
    for (const auto& [id, skin] : skins.members()) {
        const int64_t source = skin["getWay"].integer();
        if (source == blindBox || source == events) continue;
        const std::string firstForm = items[id]["nitheme"].text(id),
                          pieces = std::to_string(1000 + std::stoi(firstForm));
        const auto offer = goods.find(source);
        EXPECT_TRUE(offer != goods.end() &&
                    std::regex_search(offer->second, std::regex("\\b(" + firstForm + "|" + pieces + "),")))
            << skin["name"].text() << " is not offered where its getWay " << source << " says";
    }
}

TEST_F(Content, ServerAnswersAllLinks) {
    ServerHost host;
    LocalServer server(host.options());
    const Json table = Files::readJson("tables/links.json");
    for (const auto& [name, row] : table["links"].members())
        if (!row.has("method") && name != "get_share_info")
            callLink(server, name);  // the game doesn't use get_share_info
    EXPECT_EQ(joined(server.unhandledRequests()), "");
}

TEST_F(Content, NamesAreUnique) {
    for (std::vector<std::string> names : {Panels::names(), MainAssist::Service::names()}) {
        std::ranges::sort(names);
        const auto duplicate = std::ranges::adjacent_find(names);
        EXPECT_EQ(duplicate == names.end() ? "" : *duplicate, "");
    }
    for (const auto& entry : fs::directory_iterator("res/tables")) {  // if two rows have the same number, one is lost
        std::istringstream lines(Files::read(fs::absolute(entry.path()).string()).value_or(""));
        std::set<std::string> rows;
        for (std::string line; std::getline(lines, line);) {
            const std::string row = line.substr(0, line.find("\":"));
            if (row == line || !row.starts_with("  \"")) continue;
            EXPECT_TRUE(rows.insert(row).second) << entry.path() << " has two rows" << row << "\"";
        }
    }

    const pid_t child = fork();  // in a separate process, because registrations can't be undone
    if (child == 0) {
        auto warningsAtStart = [] {
            std::string lines;
            LocalServer server({.log = [&](const std::string& line) { lines += line + "\n"; }});
            return lines;
        };
        EXPECT_EQ(warningsAtStart(), "");
        static const Feature secondMail("mail", [](Handlers& on) {
            on.business("family_invite", [](Call&, const Json&) { return Json(); });
            on.userInfo("carnival", [](Call&) { return Json(); });
            addProduct({.id = 1});
            addShopList(5, [](Call&) { return Json(); });
        });
        EXPECT_EQ(warningsAtStart(),
                  "business.family_invite has two handlers; the first stays\n"
                  "userInfo.carnival has two handlers; the first stays\n"
                  "two features sell the list 5; the first stays\ntwo features sell the product 1; the first stays\n"
                  "two features are called mail\n");
        _exit(HasFailure());
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST_F(Content, ChecksFindMistakes) {
    NameCheck check;
    check.add("a.cpp", R"source(// load("not/this.csb")
void A::onEnter() {
    load("kit/dialog.csb");
    onTap("btn_close", [this] { close(); });
    onTap("buttons/btn_ok", [this] { Machine::requestMsg("gone_link", {{"a", "b.png c"}}); });
    onTap("buttons/btn_gone", [] {});
    node<Text>("text")->setText("whatever");
    setPicture("plate", "kit/gone");
    view()->find("no_such"); text.find("nothing");
    maybe("nobody"); view()->find("nobody");  // may be absent
    setPicture("plate", "kit/button-" + color); load("gone/" + name + ".csb");
    AM::addSpine(view(), "spine/gone", {.playName = "x"});
    std::string s = "a.csb" "b", t = '"' + std::string("gone.png");
}
)source");
    check.add("b.h", "void f() { AM::playAction(node, \"gone.csb\");\n AM::getNode(node, \"btn_ok\"); }");
    check.run();
    EXPECT_EQ(joined(check.wrong),
              "a.cpp:5: there is no link \"gone_link\"\n"
              "a.cpp:6: there is no node \"buttons/btn_gone\"\n"
              "a.cpp:8: there is no picture \"kit/gone\"\n"
              "a.cpp:9: there is no node \"no_such\"\n"
              "a.cpp:12: there is no animation \"spine/gone\"\n"
              "a.cpp:13: there is no picture \"gone.png\"\n"
              "b.h:1: there is no layout \"gone.csb\"\n");

    CommentCheck comments;
    comments.add("door.h", "void close(bool slam);  // `slam`: loudly. The field `knob` is unused, as is `bolt(...)`.");
    comments.add("hall.cpp", "#include \"door.h\"\n// See `close`, and `bolt` in gate.cpp.");
    comments.add("gate.cpp", "void bolt(int knob); int width(Json& gate) { return gate[\"knob\"]; }");
    EXPECT_THAT(comments.wrong(), ElementsAre("door.h:1: only unrelated files use `bolt`"));

    FieldCheck fields;
    fields.add("a.cpp", R"source(all.set("gold", 1).set("days", all["days"]).set("gldo", 2);
        show(all["gold"], all["glod"], all.has("dasy"), {{"days", 1}, {"dyas", 2}});
        const std::vector<Row> rows{{"apple", 1}}; const std::map<Key, Row> more = {{"pear", 2}};)source");
    EXPECT_THAT(fields.wrong(),
                ElementsAre(HasSubstr("dasy"), HasSubstr("glod"), HasSubstr("a.cpp:2: \"dyas\""), HasSubstr("gldo")));
}
