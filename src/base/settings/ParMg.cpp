/*
 * Holds the list of sales channels and searches it by package id or by key. isChannel and adId
 * compare `phoneType` with it, so the running build's channel follows from that one field.
 */
#include "src/base/settings/ParMg.h"

namespace {
constexpr const char* kSubChannel = "qlvcpps1";  // inside the base package, with an ad id of its own
constexpr int kSubChannelAdId = 11;
}  // namespace

const std::vector<SalesChannel>& Parameters::channels() {
    // Built at the first call, so it is ready even while other files' globals are being
    // initialised. It never changes afterwards, so the pointers and references into it stay valid.
    static const std::vector<SalesChannel> all = {
        {"androidbase", "com.Quendel.morvane", 2, false},
        {"ios", "ios", 1, false},
        {"huawei", "com.Quendel.morvane.huawei", 2, true},
        {"oppo", "com.Quendel.morvane.nearme.gamecenter", 2, true},
        {"vivo", "com.Quendel.morvane.vivo", 2, true},
        {"xiaomi", "com.Quendel.morvane.mi", 2, true},
        {"xiaomi_new", "com.kralp.morvane.mi", 2, true},
        {"yingyongbao", "com.tencent.tmgp.Quendel.morvane", 7, true},
        {"yingyongbao_zb", "com.tencent.tmgp.morvanezb", 8, true},
        {"tiktok", "com.Quendel.morvane.bytedance.gamecenter", 12, false},
        {"youyi", "com.Quendel.morvaneyy", 2, true},
        {"kuaishou", "com.Quendel.morvane.kuaishou", 9, true},
        {"bilibili", "com.Quendel.morvane.bilibili", 10, true},
        {"honor", "com.Quendel.morvane.honor", 2, true},
    };
    return all;
}

const SalesChannel* Parameters::channel(const std::string& package) {
    for (const SalesChannel& one : channels()) {
        if (one.package == package) return &one;
    }
    return nullptr;
}

const std::string& Parameters::package(const std::string& key) {
    // Static because it is returned by reference and has to outlive the call.
    static const std::string none;
    for (const SalesChannel& one : channels()) {
        if (one.key == key) return one.package;
    }
    return none;
}

int Parameters::adId(const std::string& appcqid) const {
    // Has to come before the search by package, which would give 2 for the base package instead of
    // 11.
    if (isChannel("androidbase") && appcqid == kSubChannel) return kSubChannelAdId;
    const SalesChannel* own = channel(phoneType);
    // An unknown package gets the first row's id, 2, so "androidbase" should stay first in the
    // list.
    return own ? own->adId : channels().front().adId;
}
