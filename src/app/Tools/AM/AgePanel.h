#pragma once

class Node;

namespace AM {
void addAgePanel(Node* parent);  // the badge with the age rating; a tap opens the phone's notice about it
}
