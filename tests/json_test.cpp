// Reading what servers send, and writing what they know.
#include <gtest/gtest.h>

#include "engine/io/Json.h"

TEST(Json, ReadsWithAForgivingHand) {
    Json j = Json::parse(
        R"({"n":"12","f":false,"z":0,"e":"","nul":null,"l":{},"big":123456789012345678901234,"u":"\u4f60\ud83d\ude00"})");
    EXPECT_EQ(j["n"].integer(), 12);
    EXPECT_EQ(j["missing"]["deeper"][3].integer(7), 7);
    EXPECT_TRUE(j["l"].isList());
    EXPECT_FALSE(j["missing"].exists());
    EXPECT_TRUE(j["nul"].exists() && j["nul"].isNull() && !j["nul"].given());
    EXPECT_TRUE(j["z"].given() && j["e"].given() && !j["f"].given());
    EXPECT_EQ(j["u"].text(), "你😀");
    EXPECT_EQ(Json::parse(j["big"].text()).number(), j["big"].number());
}

TEST(Json, WritesNumbersAndEmptyListsAsTheServersKnowThem) {
    struct Case {
        Json value;
        const char* text;
    };
    for (const Case& c :
         {Case{3.0, "3"},
          {1e20, "100000000000000000000"},
          {0.1, "0.1"},
          {-0.0, "0"},
          {1.0 / 3, "0.33333333333333"},
          {Json::list(), "{}"},
          {Json::object(), "{}"},
          {Json::list({1, "a", nullptr}), "[1,\"a\",null]"},
          {Json{{"a", {{"b", true}}}, {"c", "引\"号\n"}}, "{\"a\":{\"b\":true},\"c\":\"引\\\"号\\n\"}"}})
        EXPECT_EQ(c.value.dump(), c.text);
}

TEST(Json, WhatDoesNotDecodeIsAbsent) {
    for (const char* text :
         {"", "{", "[1,]", "{\"a\":}", "01", "nul", "{\"a\":1} x", "\"\\x\"", "-", "<html>", "\"a\nb\""})
        EXPECT_FALSE(Json::parse(text).exists()) << text;
    EXPECT_FALSE(Json::parse(std::string(100000, '[')).exists());
}

TEST(Json, CopiesAreTheirOwn) {
    Json a = {{"list", Json::list({1, 2})}};
    Json b = a;
    b.put("list").push(3);
    EXPECT_EQ(a["list"].size(), 2u);
    EXPECT_EQ(b["list"].size(), 3u);
}
