/*
 * Parses the lengths in layout texts into a share of the parent's size plus a number of points.
 */
#include "engine/layout/Measure.h"

bool Measure::read(std::string_view text, Measure& out) {
    out = {};
    size_t percent = text.find('%');
    if (percent == text.npos) return readNumber(text, out.points);
    if (!readNumber(text.substr(0, percent), out.fraction)) return false;
    out.fraction /= 100;
    text.remove_prefix(percent + 1);
    // "100%-20" leaves "-20" here, giving fraction 1 and points -20, while "50%20" fails for lack
    // of a sign.
    return text.empty() || ((text[0] == '+' || text[0] == '-') && readNumber(text, out.points));
}

bool Place::read(std::string_view text, Place& out) {
    auto words = splitWords(text);
    return words.size() == 2 && Measure::read(words[0], out.x) && Measure::read(words[1], out.y);
}
