// Tests of the phone's accounts, also with damaged files, a full disk and two windows of the game.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/base/Log.h"
#include "engine/io/Storage.h"
#include "shell/PhoneAccounts.h"
#include "tests/disk.h"

// This file has the only login data of each account.
TEST(PhoneAccounts, ADamagedFileIsKept) {
    WritableTempFolder temp;
    const std::string file = temp.path + "phone.json";
    const std::string first = PhoneAccounts(file, "").current().accid;
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
    const std::string content = Files::read(file).value_or(""), half = content.substr(0, content.size() / 2);
    Log::setSink([](std::string_view) {});
    for (const std::string& damaged : {half, std::string()}) {
        ASSERT_TRUE(Files::write(file, damaged));
        EXPECT_NE(PhoneAccounts(file, "").current().accid, first);
    }
    ASSERT_TRUE(Files::removeFile(file) && Files::makeFolder(file));
    const std::string last = PhoneAccounts(file, "").current().accid;
    Log::setSink({});
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, last);
    EXPECT_EQ(Files::read(file + ".broken"), half);
    EXPECT_EQ(Files::read(file + ".broken2"), "");
    EXPECT_TRUE(Files::isFolder(file + ".broken3"));
    PhoneAccounts(file, "").switchTo("other");  // the account of the last player stays the current one
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, "other");
}

// `sudo` may leave the file to root, also while the game is running.
TEST(PhoneAccounts, AClosedFileIsNotTreatedAsDamaged) {
    WritableTempFolder temp;
    const std::string file = temp.path + "phone.json", settings = temp.path + "settings.json";
    PhoneAccounts running(file, "");
    const std::string first = running.current().accid;
    ASSERT_TRUE(Files::write(settings, "{\"a\": \"1\"}"));
    {
        const UnreadableFile closed(file);
        EXPECT_THROW(PhoneAccounts(file, ""), std::runtime_error);
    }
    {
        const UnreadableFile closed(settings);
        EXPECT_THROW(Storage::open(settings), std::runtime_error);
    }
    EXPECT_EQ(Files::list(temp.path), (std::vector<std::string>{"phone.json", "settings.json"}));
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
    Log::setSink([](std::string_view) {});
    {
        const UnreadableFile closed(file);
        running.refresh();
        EXPECT_EQ(running.current().accid, first);
    }
    Log::setSink({});
    EXPECT_EQ(PhoneAccounts(file, "").current().accid, first);
}

// For example, two children play at one computer, each with an account of his own.
TEST(PhoneAccounts, TwoWindowsKeepEachOthersChanges) {
    WritableTempFolder temp;
    const std::string file = temp.path + "phone.json";
    PhoneAccounts one(file, ""), two(file, "");
    const std::string first = one.current().accid;
    const auto saved = [&](const std::string& accid) {
        const PhoneAccounts accounts(file, "");
        const auto found = std::ranges::find(accounts.all(), accid, &PhoneAccounts::Account::accid);
        return found == accounts.all().end() ? PhoneAccounts::Account() : *found;
    };
    const auto toggleMusic = [](PhoneAccounts& window) {
        window.changeSettings({{"isPlayMusic", !window.settings()["isPlayMusic"].flag()}});
    };
    two.switchTo("");
    const PhoneAccounts::Account brother = two.current();
    two.setVisitor(true);
    two.rename(brother.accid, "弟弟");
    toggleMusic(one);
    EXPECT_EQ(saved(brother.accid).token, brother.token);
    EXPECT_EQ(saved(brother.accid).nickname, "弟弟");
    EXPECT_TRUE(saved(brother.accid).visitor);
    EXPECT_EQ(one.current().accid, first);
    EXPECT_EQ(two.current().accid, brother.accid);

    // They also keep each other's settings. Each window uses its own ones until it is closed.
    two.changeSettings({{"isPlayEffect", false}});
    one.changeSettings({{"isPlayVibrate", false}});
    EXPECT_TRUE(one.settings()["isPlayEffect"].flag());
    const PhoneAccounts next(file, "");
    for (const char* off : {"isPlayEffect", "isPlayVibrate"}) EXPECT_FALSE(next.settings()[off].flag()) << off;

    // The play money of a month comes only once, and both orders are subtracted from it.
    const auto order = [](const std::string& accid, const char* id) {
        return Json{{"accid", accid}, {"id", id}, {"params", Json::object()}, {"paid", 30}};
    };
    EXPECT_EQ(one.playMoney(), PhoneAccounts::kMonthlyMoney);
    one.keepOrder(order(first, "1"));
    two.switchTo(first);
    EXPECT_EQ(two.playMoney(), PhoneAccounts::kMonthlyMoney - 30);
    two.keepOrder(order(first, "2"));
    toggleMusic(one);
    EXPECT_EQ(one.orders().size(), 2u);
    EXPECT_EQ(one.playMoney(), PhoneAccounts::kMonthlyMoney - 60);
    // Both windows end the refused order. It is refunded once, and no ended order comes back.
    one.endOrder(order(first, "1"), true);
    two.endOrder(order(first, "1"), true);
    two.endOrder(order(first, "2"), false);
    toggleMusic(one);
    EXPECT_TRUE(PhoneAccounts(file, "").orders().empty());
    EXPECT_EQ(saved(first).money, PhoneAccounts::kMonthlyMoney - 30);
}

TEST(PhoneAccounts, NoAccountIsLostWhenTwoWindowsWrite) {
    WritableTempFolder temp;
    const std::string file = temp.path + "phone.json";
    constexpr int kAccountsPerWindow = 50;
    PhoneAccounts window(file, "");
    const pid_t otherWindow = fork();
    for (int i = 0; i < kAccountsPerWindow; ++i) window.switchTo("");
    if (otherWindow == 0) _exit(0);
    waitpid(otherWindow, nullptr, 0);
    EXPECT_EQ(PhoneAccounts(file, "").all().size(), 2u * kAccountsPerWindow + 1);
}

TEST(PhoneAccounts, SavesLaterWhatCouldNotBeSaved) {
    WritableTempFolder temp;
    const std::string file = temp.path + "phone.json";
    PhoneAccounts one(file, ""), two(file, "");
    const std::string first = one.current().accid;
    EXPECT_EQ(one.playMoney(), PhoneAccounts::kMonthlyMoney);
    Log::setSink([](std::string_view) {});
    {
        FullDisk full(100);
        one.keepOrder({{"accid", first}, {"id", "1"}, {"paid", 30}});
        one.switchTo("new");
        one.refresh();
        EXPECT_EQ(one.orders().size(), 1u);
    }
    two.switchTo("brother");
    one.refresh();
    EXPECT_EQ(PhoneAccounts(file, "").all().size(), 3u);
    two.switchTo(first);
    EXPECT_EQ(two.playMoney(), PhoneAccounts::kMonthlyMoney - 30);
    EXPECT_EQ(two.orders().size(), 1u);

    // If the file is damaged or deleted, the game continues with the accounts that it knows, and saves them again.
    for (const std::string bytes : {"{\"acc", "{}", ""}) {
        ASSERT_TRUE(bytes.empty() ? Files::removeFile(file) : Files::write(file, bytes));
        if (bytes == "{}") one.save();
        else one.refresh();
        EXPECT_EQ(one.current().accid, "new");
        EXPECT_EQ(PhoneAccounts(file, "").all().size(), 3u) << bytes;
    }
    Log::setSink({});
}
