#pragma once
// Fills the progress bar of the first screens (the layout login/food): a snake eats its way along it. The change takes
// `seconds`.

class Bar;

void showFoodProgress(Bar* bar, double percent, double seconds = 0);
