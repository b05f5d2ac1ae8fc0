#pragma once
// The tasks that earn coins for the divination house. Tasks with a reward to claim are listed first. The button of an
// unfinished task leads to its mode.

#include <functional>
#include <vector>

#include "src/parts/lists/OneByOne.h"
#include "src/parts/windows/BaseGame.h"

class LHTaskPanel : public BaseGame {
public:
    explicit LHTaskPanel(std::function<void()> refreshed) : refreshed_(std::move(refreshed)) { setName("LHTaskPanel"); }
    void onEnter() override;

private:
    void build(int count);
    void requestTasks();
    void onTasksLoaded();
    void refreshAll();
    void show(int index);
    void onTaskTapped(int index, const Json& task);

    std::function<void()> refreshed_;  // called after each change of the list
    OneByOne building_;
    std::vector<Node*> cells_;
};
