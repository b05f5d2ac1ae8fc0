// Tests that printed lines don't show secrets.
#include <gtest/gtest.h>

#include <ctime>

#include "engine/base/Log.h"
#include "engine/io/Json.h"

TEST(Masking, HidesOnlyTheSecretValues) {
    struct Case {
        // Further names that count as secret keys for this row only, separated by spaces. Their
        // order doesn't matter: the last two rows give the same two names in both orders.
        std::string line, masked, extraKeys = "";
    };
    // A key counts only as a whole, so lt_time and the word lt in running text stay. Strings keep
    // their quotes, numbers become bare stars, and null stays. An object is replaced up to its own
    // closing brace, even if a string inside it contains another one. A value that is cut off is
    // masked to the end.
    const Case cases[] = {
        {"welcome to lt island, token 7", "welcome to lt island, token 7"},
        {R"({"accid":"7","lt": "aB+/=","tsid":"x\"y","ts":1})", R"({"accid":"7","lt": "***","tsid":"***","ts":1})"},
        {R"({"body":"{\"lt\":\"a\\\"b\",\"id\":1}"})", R"({"body":"{\"lt\":\"***\",\"id\":1}"})"},
        {R"({"a":"{\"b\":\"{\\\"login_token\\\":\\\"xyz\\\",\\\"c\\\":2}\"}"})",
         R"({"a":"{\"b\":\"{\\\"login_token\\\":\\\"***\\\",\\\"c\\\":2}\"}"})"},
        {R"({"lt":"a\\","id":"b"})", R"({"lt":"***","id":"b"})"},
        {R"({"publicParams":{"lt":"a","deep":{"x":"}"}},"id":1})", R"({"publicParams":***,"id":1})"},
        {"GET http://a.cn/x?accid=7&lt=aB%2B%2F=&ver=203", "GET http://a.cn/x?accid=7&lt=***&ver=203"},
        {R"(accid=7&publicParams={"lt":"}","a":[1]}&x=1)", "accid=7&publicParams=***&x=1"},
        {"data=%7B%22lt%22%3A%22abc%22%2C%22id%22%3A1%7D", "data=%7B%22lt%22%3A%22***%22%2C%22id%22%3A1%7D"},
        {R"([{"name":"lt","info":"abc"},{"info":"def","name":"tsid"},{"name":"os","info":"iOS"}])",
         R"([{"name":"lt","info":"***"},{"info":"***","name":"tsid"},{"name":"os","info":"iOS"}])"},
        {"\tlogin_token = \"abc\"\n\tos = \"iOS\"", "\tlogin_token = \"***\"\n\tos = \"iOS\""},
        {R"("{\n\tname = \"lt\"\n\tinfo = \"abc\"\n}")", R"("{\n\tname = \"lt\"\n\tinfo = \"***\"\n}")"},
        {R"({"kind":"account","also":"lt","info":138})", R"({"kind":"account","also":"lt","info":***})", "account"},
        {R"({"nickname":"lt\"info"})", R"({"nickname":"lt\"info"})"},
        {R"({"diamond":30,"token":5,"lt":null})", R"({"diamond":30,"token":5,"lt":null})"},
        {R"({"lt_time":"5","result":"ok"})", R"({"lt_time":"5","result":"ok"})"},
        {R"({"lt":"abcdef)", R"({"lt":"***)"},
        {R"({"name":"张 三","account":13800138000,"amount":5})", R"({"name":"***","account":***,"amount":5})",
         "name account"},
        {"name=张 三&account=138&amount=5", "name=***&account=***&amount=5", "account name"}};
    for (const Case& c : cases) EXPECT_EQ(Log::masked(c.line, c.extraKeys), c.masked);
}

TEST(Masking, WorksAtEachDepthOfNestedJson) {
    Json value = {{"login_token", "the-\"secret\"\\"}, {"kept", "visible"}};
    for (int depth = 0; depth < 5; ++depth) {
        const std::string line = Log::masked(value.dump());
        EXPECT_EQ(line.find("secret"), line.npos) << line;
        EXPECT_NE(line.find("visible"), line.npos) << line;
        // Printing the object again escapes the text inside it. The quotes around login_token have
        // 0, 1, 3, 7 and then 15 backslashes before them.
        value = {{"body", value.dump()}};
    }
}

TEST(Masking, MasksLongTextsQuickly) {
    constexpr int kNames = 100'000;
    const std::clock_t start = std::clock();  // processor time, because other programs may be busy, too
    // Neither text closes what it opens. If masking searched to the end of the line from each
    // name, the work would grow with the square of kNames.
    for (const std::string name : {"\"lt\"", "{\"lt\",\"info\":{"}) {
        std::string line = "{\"value\":\"";
        for (int i = 0; i < kNames; ++i) line += name;
        Log::masked(line + "}");
    }
    // The limit covers both texts together.
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 4);
}
