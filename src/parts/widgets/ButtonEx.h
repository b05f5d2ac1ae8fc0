#pragma once
// Buttons that show on all that stands on them whether they can be pressed: texts turn white with a grey outline, the
// rest turns grey.

class Button;

namespace ButtonEx {
// Texts come back as they looked when this was first called.
void setEnabledEx(Button* button, bool enable);
void saveTextOldState(Button* button);  // as they look now, from here on
}  // namespace ButtonEx
