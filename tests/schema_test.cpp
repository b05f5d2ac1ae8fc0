// Tests of protocol-buffer messages whose schema is read at run time.
#include <gtest/gtest.h>

#include "engine/io/Schema.h"

namespace {
// The messages cover nested and repeated messages, a map, an enum field, raw bytes and integers
// too large for a double.
constexpr std::string_view kSchema = R"(
syntax = "proto3";
package cs;
enum MsgId { ID_None = 0; ID_LoginIn = 1001; ID_Bag = 1002; }
enum Other { ID_Zero = 0; ID_Chat = 3001; }
message Item { int32 id = 1; int64 num = 2; }
message BagResp {
    repeated Item items = 1;
    map<string, int32> counts = 2;
    uint64 owner_id = 3;
    bytes seal = 4;
    MsgId from = 5;
    repeated int32 marks = 6;
    string name = 7;
    double rate = 8;
}
)";
}

TEST(Schema, EncodesAndDecodesAllTypes) {
    const auto schema = Schema::parse(kSchema);
    // The later lines dereference the schema, so the test has to stop here if parsing fails.
    ASSERT_TRUE(schema);
    // Enums are listed under their names without the package, and values keep the order of the
    // schema.
    EXPECT_EQ(schema->enums().dump(),
              R"({"MsgId":{"ID_None":0,"ID_LoginIn":1001,"ID_Bag":1002},"Other":{"ID_Zero":0,"ID_Chat":3001}})");
    // 9007199254740993 is 2^53 + 1, the first whole number that a double cannot hold. The owner's
    // id is 2^64 - 1, too large for int64_t, so it travels as text. Bytes travel as Base64. A key
    // that the schema lacks does not make encoding fail.
    const Json value = {{"items", Json::list({Json{{"id", 7}, {"num", int64_t(9007199254740993)}}, Json{{"id", 8}}})},
                        {"counts", {{"gold", 5}}},
                        {"owner_id", "18446744073709551615"},
                        {"seal", "AP8="},
                        {"from", 1002},
                        {"marks", Json::list()},
                        {"name", "小蛇\n\"一\""},
                        {"rate", 0.25},
                        {"unknown", 1}};
    std::string bytes;
    ASSERT_TRUE(schema->encode("cs.BagResp", value, bytes));
    const Json decoded = schema->decode("cs.BagResp", bytes);
    EXPECT_EQ(decoded["items"].size(), 2u);
    EXPECT_EQ(decoded["items"][0]["num"].integer(), 9007199254740993);
    // A field that was not set stays absent after decoding and is not filled in with 0. The same
    // goes for the empty list below.
    EXPECT_FALSE(decoded["items"][1].has("num"));
    EXPECT_EQ(decoded["counts"]["gold"].integer(), 5);
    EXPECT_EQ(decoded["owner_id"].text(), "18446744073709551615");
    EXPECT_EQ(decoded["from"].integer(), 1002);
    EXPECT_EQ(decoded["name"].text(), "小蛇\n\"一\"");
    EXPECT_EQ(decoded["rate"].number(), 0.25);
    EXPECT_FALSE(decoded.has("marks"));
    // The message must hold the two raw bytes, not their Base64 text. The explicit length is
    // needed because the zero byte would otherwise end the string.
    EXPECT_NE(bytes.find(std::string("\0\xFF", 2)), bytes.npos);
    EXPECT_EQ(decoded["seal"].text(), "AP8=");
}

TEST(Schema, FailsForMalformedOrUnknownMessages) {
    const auto schema = Schema::parse(kSchema);
    ASSERT_TRUE(schema);
    // 0x0A starts field 1 as a block with a length, and 0x7F announces 127 bytes, but only six
    // follow.
    EXPECT_FALSE(schema->decode("cs.BagResp", "\x0A\x7F short").exists());
    EXPECT_FALSE(schema->decode("cs.Missing", "").exists());
    // No bytes at all are a valid proto3 message without set fields, so this yields an empty
    // object, unlike the two failures above.
    EXPECT_EQ(schema->decode("cs.BagResp", "").dump(), "{}");
    std::string bytes;
    EXPECT_FALSE(schema->encode("cs.Item", {{"id", "seven"}}, bytes));
    EXPECT_FALSE(schema->encode("cs.Missing", Json::object(), bytes));
}

TEST(Schema, ReportsErrorsInTheSchema) {
    std::string error;
    EXPECT_FALSE(Schema::parse("syntax = \"proto3\";\nmessage A { int32 }", &error));
    EXPECT_NE(error.find("line 2"), error.npos) << error;
    // The syntax is correct here; it is the field's type that cannot be resolved, and the error
    // has to name it.
    EXPECT_FALSE(Schema::parse("syntax = \"proto3\"; message A { Missing b = 1; }", &error));
    EXPECT_NE(error.find("Missing"), error.npos) << error;
}
