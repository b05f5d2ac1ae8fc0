#pragma once
// Shows the quality of the connection as an icon with three grades, and on request the delay in milliseconds. It
// updates after each heartbeat.

#include <optional>

#include "engine/scene/Node.h"

class Image;
class Text;

struct WifiPara {
    Node* node = nullptr;  // a placeholder that the new node replaces
    Node* parent = nullptr;
    Vec2 pos;
    bool showTime = false;
};

class WifiNode : public Node {
public:
    // Without a placeholder or a parent, the caller adds the node to the scene.
    static Ref<WifiNode> create(WifiPara para);
    void updateWifi();

protected:
    explicit WifiNode(bool showTime);
    template <class T, class... Args>
    friend Ref<T> make(Args&&... args);

private:
    Image* icon_;
    Text* time_ = nullptr;
};
