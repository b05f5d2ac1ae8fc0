/*
 * Lets the player enter a name, phone number and address, and keeps an address on the device.
 * `makeAddressForm` creates the form with given values; a complete address goes to the callback
 * together with the form. The form itself neither saves nor closes on confirmation, so the
 * callback has to do what is wanted of both. `saved` and `save` share one record per account.
 */
#include "src/screens/snakeCarnival/DeliveryAddress.h"

#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
constexpr int kPage = 1600208;

// The account is part of the key, so players who share a device keep separate addresses.
std::string storageKey() { return "carnival_addr_" + PD::user.accid; }

class AddressForm : public BaseGame {
public:
    AddressForm(DeliveryAddress prefill, OnAddressConfirmed onConfirmed)
        : prefill_(std::move(prefill)), onConfirmed_(std::move(onConfirmed)) {
        setName("snakeCarnivalModifyAddr");
    }

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalModifyAddr.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        node<TextField>("TextField_name")->setText(prefill_.name);
        node<TextField>("TextField_phoneNum")->setText(prefill_.phone);
        node<TextField>("TextField_address")->setText(prefill_.address);
        AM::showServiceNotice(node<Text>("note"));
        onTap("Panel_shengming", [this] {
            auto box = node<CheckBox>("CheckBox_1");
            box->setTicked(!box->ticked());
        });
        onTap("btn_confirm", [this] { confirm(); });
    }

private:
    void confirm() {
        // The tick is checked before the click is tracked, so a tracked click can still fail on an
        // empty field below. The first empty field ends the attempt with its own tip.
        if (!node<CheckBox>("CheckBox_1")->ticked()) return TipMg::showTip(LG::carnival::modifyAddrLicenceTip);
        Machine::trackPage(kPage, GPD::TYPE_CLICK);
        const DeliveryAddress address{node<TextField>("TextField_name")->text(),
                                      node<TextField>("TextField_phoneNum")->text(),
                                      node<TextField>("TextField_address")->text()};
        if (address.name.empty()) return TipMg::showTip(LG::carnival::pleaseInputReceiverName);
        if (address.phone.empty()) return TipMg::showTip(LG::carnival::pleaseInputReceiverPhone);
        if (address.address.empty()) return TipMg::showTip(LG::carnival::pleaseInputReceiverAddr);
        onConfirmed_(address, *this);
    }

    DeliveryAddress prefill_;
    OnAddressConfirmed onConfirmed_;
};

// Opened by name, the form starts empty and just closes on confirmation; the address isn't stored.
Panels::Entry entry("snakeCarnivalModifyAddr",
                    [](const Json&) { return makeAddressForm({}, [](const auto&, BaseGame& form) { form.close(); }); });
}  // namespace

DeliveryAddress DeliveryAddress::saved() {
    // These keys have to match those in `save`. They differ from the request's keys in `toJson`,
    // so the two formats can't be exchanged.
    const Json record = Json::parse(AM::getLocalData(storageKey(), ""));
    return {record["name"].text(), record["phone"].text(), record["address"].text()};
}

void DeliveryAddress::save() const {
    AM::saveLocalData(storageKey(), Json{{"name", name}, {"phone", phone}, {"address", address}}.dump());
}

Ref<BaseGame> makeAddressForm(DeliveryAddress prefill, OnAddressConfirmed onConfirmed) {
    return make<AddressForm>(std::move(prefill), std::move(onConfirmed));
}
