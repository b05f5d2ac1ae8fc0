#pragma once
// The bar of the first screens (layout login/food): the further it is, the more the snake has eaten.

class Bar;

void showFoodProgress(Bar* bar, double percent, double seconds = 0);
