#pragma once
// The badge with the age rating; a tap opens the phone's notice about it.

class Node;

namespace AM {
void addAgePanel(Node* parent);
}
