#pragma once
// How good the connection is: an icon in three grades, with the milliseconds when wanted. It follows every heartbeat.

#include <optional>

#include "engine/scene/Node.h"

class Image;
class Text;

struct WifiPara {
    Node* node = nullptr;  // a placeholder, whose place the indicator takes
    Node* parent = nullptr;
    Vec2 pos;
    bool showTime = false;
};

class WifiNode : public Node {
public:
    // Without a placeholder and a parent, the caller adds it somewhere.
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
