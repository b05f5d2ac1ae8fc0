#pragma once
// Items as they are shown: icon, quality frame, count; snakes and pendants as live previews; rewards, credited and
// shown.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

class Image;
class Node;

namespace AM {
struct ItemIcon {
    bool found = false;
    std::string iconImg, name;
    bool iconPlist = false;  // the icon is a frame of a sheet
    double iconScale = 1;
    int quality = 1;
    Json more;  // what single kinds of items add
};
ItemIcon getItemIcon(int64_t itemId);

struct ItemPara {
    Image* img = nullptr;  // the widget to dress
    int64_t itemId = 0;
    double scale = 1;
    Json more;
};
void setItemIcon(ItemPara para);

struct CommonItem {
    int64_t itemId = 0;
    Json num, afterNum, comDebrisNeed;
    bool showName = false, showLight = false, showInfo = false, showRedPoint = false, showGou = false;
    std::function<void()> callback;
};
void updateCommonItem(Node* node, CommonItem data);
void setItemDataSimple(Node* item, int64_t id, const Json& num);
Color getQualityColor(int quality);
std::string getPropAttributeName(int id);                   // "初始长度"; empty for an unknown one
std::string getPropAttributeType(int id, const Json& num);  // what it adds: "+1.5%"

enum class Preview { none, still, animated };
struct SnakePara {
    Node* parent = nullptr;  // what it held before goes
    int64_t skinID = 0;
    Vec2 pos;  // of the head
    double scale = 1, countScale = 1.2, headScale = 1;
    int minBodyCount = 3;
    bool stop = false;            // a still picture
    bool swingStateLoop = false;  // skeletal segments change their clip every two seconds
    int64_t pendantID = 0;
};
Preview showSnake(SnakePara para);
void showPendant(Node* parent, int64_t pendantID, std::optional<int> dir = {});

struct AwardButton {
    std::string text;
    std::function<void()> callback;
};
struct AwardPara {
    std::function<void()> callback;  // the reward popup has closed
    std::string tipStr;
    std::optional<AwardButton> addBtnData;
    std::function<void()> allEndCallback;  // the dress popup behind it, too
};
// Credits a reply's reward record at once, and shows it.
void showCommonAward(const Json& data, AwardPara para = {});
void showCommonAward2(const Json& items, AwardPara para = {}, bool gotoFaimily = false);
std::vector<Json> setAwardData(const Json& data, bool isUpdata = false);
void awardDetails(Node* parentNode, int64_t id);
bool moneyNoEnoughTip(Node* parent, int type,
                      double num);  // 1 diamonds, 2 gold; true: not enough, and the player is told
}  // namespace AM
