// Tests of undoing the changes of a record.
#include "engine/io/Undo.h"

#include <gtest/gtest.h>

// Reads leave the record unchanged and give nothing to restore. The callback runs at the first
// write and not again: the count stays 0 through the reads and ends at 1 after several writes and
// the rollback.
TEST(Undo, RestoresOnlyWrittenMembers) {
    Json record{{"wallet", {{"gold", 5}}}, {"bag", {{"7", 1}}}, {"gone", 1}};
    const std::string before = record.dump();
    int firstWrites = 0;
    Undo undo(record, [&] { ++firstWrites; });
    EXPECT_EQ(record["wallet"]["gold"], 5);
    EXPECT_EQ(firstWrites, 0);
    EXPECT_FALSE(undo.before({"bag", "wallet"}).exists());

    // Ensuring a member that exists is no change in itself; a write through the returned reference
    // is.
    Json& wallet = record.ensure("wallet");
    EXPECT_FALSE(undo.changed());
    wallet.addTo("gold", 1);
    record.set("made", Json::list({1}));
    EXPECT_TRUE(undo.changed());
    {
        Json other = Json::object();
        // The inner Undo starts after gold rose from 5 to 6, so it returns 16 to 6, while the
        // outer one still knows 5. The change to the other record survives, because its own Undo
        // is not rolled back.
        Undo inner(record), undoOther(other);  // nested, as when one request calls another
        record.ensure("wallet").addTo("gold", 10);
        record.erase("gone");
        other.set("gone", true);
        EXPECT_EQ(inner.before({"wallet"}).dump(), R"({"wallet":{"gold":6}})");
        inner.rollBack();
        EXPECT_EQ(record["wallet"]["gold"], 6);
        EXPECT_EQ(record["gone"], 1);
        EXPECT_EQ(other["gone"], true);
    }
    record.erase("bag");
    EXPECT_EQ(undo.before({"bag", "wallet"}).dump(), R"({"bag":{"7":1},"wallet":{"gold":5}})");
    undo.rollBack();
    EXPECT_EQ(record, Json::parse(before));
    EXPECT_FALSE(record.has("made"));
    EXPECT_EQ(firstWrites, 1);
}

TEST(Undo, RestoresARecordToTheByte) {
    // The dump is compared as text, so the order of members counts, and a member holding null must
    // not come back as an absent one.
    Json record{{"a", 1}, {"b", {{"x", 1}, {"y", 2}}}, {"c", Json::list({3})}, {"d", 4}, {"null", nullptr}};
    const std::string before = record.dump();
    auto outer = std::make_unique<Undo>(record);
    const Json& unchanged = record["c"];
    record.ensure("c");
    auto inner = std::make_unique<Undo>(record);
    record.erase("b");
    record.erase("a");
    record.erase("null");
    record.set("new", 5).set("a", 1).set("b", {{"y", 2}, {"x", 1}});
    inner->rollBack();
    EXPECT_EQ(record.dump(), before);
    // The address must stay the same too, or references held across a rollback would dangle.
    EXPECT_EQ(&record["c"], &unchanged);
    EXPECT_EQ(unchanged[0], 3);

    record.erase("b");
    outer->rollBack();
    EXPECT_EQ(record.dump(), before);
    record.set("d", 5);
    // The inner Undo outlives the outer one and still restores both d, changed while both existed,
    // and c, erased afterwards.
    outer.reset();  // before the inner one
    record.erase("c");
    inner->rollBack();
    EXPECT_EQ(record.dump(), before);
}
