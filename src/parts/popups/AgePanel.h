#pragma once
// The badge with the age rating. A tap on it opens the phone's notice about the rating.

class Node;

namespace AM {
void addAgePanel(Node* parent);
}
