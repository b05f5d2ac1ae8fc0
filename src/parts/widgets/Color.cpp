/*
 * Looks up a text style by its code in a fixed table; a code that is not in it gives null.
 */
#include "src/parts/widgets/Color.h"

#include <map>

const ColorConst::Row* ColorConst::getColorNew(int code) {
    static const std::map<int, Row> rows = {
        {550, {{255, 255, 255}, {}, 0}},
        {551, {{186, 186, 186}, {}, 0}},
        {9552, {{199, 97, 17}, {255, 255, 255}, 2}},
        {9553, {{202, 201, 223}, {255, 255, 255}, 2}},
    };
    auto found = rows.find(code);
    return found == rows.end() ? nullptr : &found->second;
}
