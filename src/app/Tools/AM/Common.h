#pragma once
// Small things of the library that stand alone: the click guard, folders, feature requests.

#include <functional>
#include <string>

#include "engine/io/Json.h"

class Node;
class ScrollView;

namespace AM {
bool getButtonState(double time = 0.5);  // true: the tap may go ahead, and others are dropped for so long

bool createDirs(const std::string& dirPath);
void removeDirs(const std::string& dirPath);
bool writeStringToFile(const std::string& content, const std::string& dirPath, const std::string& fileName);
bool readStringFromFile(const std::string& dirPath, const std::string& fileName, std::string& text);

using Answer = std::function<void(const Json& reply)>;
void endlessUseSYSkin(int trial, Answer callback);
void surviveUseSYSkin(int trial, Answer callback);
void getHappyCoinIncomeList(int curPage, Answer callback);
void getHappyCoinExpenditureList(int curPage, Answer callback);
void getHappyUndoneList(int curPage, Answer callback);
void getHappyDoneList(int curPage, Answer callback);
void getLimitedSkinLotteryData(Answer callback = {});
void getSoulSnakeData(Answer callback = {});
void getSoulSnakeLevelAwardData(Answer callback = {});
void setGuideState(int type);
void checkAdState(Node* icon, std::function<void()> callback, std::function<void()> callback1 = {});
bool checkBtnCanClick(ScrollView* tableView, Node* btn);
}  // namespace AM
