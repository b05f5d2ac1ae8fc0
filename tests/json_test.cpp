// Tests of reading, changing and writing JSON.
#include <gtest/gtest.h>

#include <ctime>
#include <limits>
#include <stdexcept>

#include "engine/io/Json.h"
#include "engine/io/Undo.h"

// Forwarding keeps the kind of value: with Json& the call is made on a named value, with Json on a
// temporary one. The concept can therefore tell which of the two members() accepts.
template <class T>
concept HasMembers = requires(T value) {
    std::forward<T>(value).members();
};
// A temporary value would be deleted before its members are read.
static_assert(HasMembers<Json&> && !HasMembers<Json>);

TEST(Json, ReadsLeniently) {
    Json j = Json::parse(
        R"({"n":"12","f":false,"z":0,"e":"","nul":null,"l":{},"big":123456789012345678901234,"u":"\u4f60\ud83d\ude00"})");
    EXPECT_EQ(j["n"].integer(), 12);
    // A missing member gives an absent value that can be asked further, so a long path needs no
    // checks on its way; the given default, 7, comes out at the end.
    EXPECT_EQ(j["missing"]["deeper"][3].integer(7), 7);
    // The text has {} here. An empty object also passes for a list, which fits the writer, as that
    // writes empty lists as {}.
    EXPECT_TRUE(j["l"].isList());
    EXPECT_FALSE(j["missing"].exists());
    // There are three separate questions: whether the member is there, whether it is null, and
    // whether it is set. A null is there but not set. Zero and an empty text count as set, while
    // false does not.
    EXPECT_TRUE(j["nul"].exists() && j["nul"].isNull() && !j["nul"].isSet());
    EXPECT_TRUE(j["z"].isSet() && j["e"].isSet() && !j["f"].isSet());
    EXPECT_EQ(j["u"].text(), "你😀");
    // The number has 24 digits, more than 64 bits can hold, so it is compared as a double after a
    // trip through text.
    EXPECT_EQ(Json::parse(j["big"].text()).number(), j["big"].number());
}

TEST(Json, WritesNumbersAndEmptyListsAsServersExpect) {
    struct Case {
        Json value;
        const char* text;
    };
    // Whole numbers are written without a point or an exponent, minus zero loses its sign, and a
    // third is cut to 14 digits. An empty list and an empty object look the same once written.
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

TEST(Json, MalformedTextIsAbsent) {
    // The texts range from nothing at all over a trailing comma, a leading zero and a cut-off word
    // to an HTML page and a raw line break inside a string. Each must give an absent value and not
    // an exception.
    for (const char* text :
         {"", "{", "[1,]", "{\"a\":}", "01", "nul", "{\"a\":1} x", "\"\\x\"", "-", "<html>", "\"a\nb\""})
        EXPECT_FALSE(Json::parse(text).exists()) << text;
}

TEST(Json, LimitsTheDepth) {
    // Wraps the number 1 in objects and lists by turns: a depth of 2 gives [{"a":1}].
    auto nested = [](int depth) {
        std::string text = "1";
        for (int i = 0; i < depth; ++i) text = i % 2 ? "[" + text + "]" : "{\"a\":" + text + "}";
        return text;
    };
    // A hundred levels must survive reading and writing unchanged, while a thousand are refused,
    // so the limit has to lie between them. The hundred thousand open brackets must be refused
    // before the recursion uses up the stack.
    EXPECT_EQ(Json::parse(nested(100)).dump(), nested(100));
    EXPECT_FALSE(Json::parse(nested(1000)).exists());
    EXPECT_FALSE(Json::parse(std::string(100000, '[')).exists());
}

// Strangers may send texts that are meant to slow the game down.
TEST(Json, HandlesLargeObjectsInLinearTime) {
    // Returns the processor time for reading and changing some objects of the same size.
    const auto measure = [](int objects, int members) {
        std::string text = "{";
        for (int i = 0; i < members; ++i) text += "\"member" + std::to_string(i) + "\":" + std::to_string(i) + ",";
        // The closing brace takes the place of the last comma, so there must be at least one
        // member.
        text.back() = '}';
        // The text is built before the clock starts, and clock() counts processor time, so waiting
        // for other programs hardly matters.
        const std::clock_t begin = std::clock();
        // Keeps the objects alive until the end time is taken, so that deleting them is not
        // measured.
        std::vector<Json> all;
        // Both calls below handle 100,000 members in total, once in one object and once in ten. In
        // linear time they take about equally long; the factor of 5 leaves room for noise but
        // stays under the tenfold time of a slow lookup.
        while (int(all.size()) < objects) {
            Json& object = all.emplace_back(Json::parse(text));
            for (int i = 0; i < members; ++i) object.addTo("member" + std::to_string(i), 1);
        }
        const std::clock_t end = std::clock();
        // Member 7777 started as 7777 and got 1 added, which shows that the measured work was
        // really done. The objects need more than 7777 members for this.
        EXPECT_EQ(all.back()["member7777"].integer(), 7778);
        return double(end - begin);
    };
    // If each access compared all names, the large object would take ten times as long as ten small ones.
    EXPECT_LT(measure(1, 100'000), 5 * measure(10, 10'000));
}

// The last value wins but keeps the place of the first, so a comes before b in the output.
TEST(Json, ADuplicateNameReplacesTheFirstValue) {
    std::string otherMembers;
    // The first round has just a and b; the second adds m29 down to m0, so the rule is checked for
    // an object of 32 names as well.
    for (int count : {0, 30}) {
        while (count-- > 0) otherMembers += ",\"m" + std::to_string(count) + "\":0";
        const Json json = Json::parse(R"({"a":1,"b":2)" + otherMembers + R"(,"a":3})");
        EXPECT_EQ(json.dump(), R"({"a":3,"b":2)" + otherMembers + "}");
        EXPECT_EQ(json["a"], 3);
    }
}

TEST(Json, CopiesAreIndependent) {
    Json a = {{"list", Json::list({1, 2})}};
    Json b = a;
    b.ensure("list").push(3);
    EXPECT_EQ(a["list"].size(), 2u);
    EXPECT_EQ(b["list"].size(), 3u);
}

TEST(Json, ChangesRecordsInPlace) {
    Json record;
    // An absent value becomes an object at the first write. The calls can be chained because set
    // and addTo return the object they changed; 5 and -2 leave 3 coins.
    record.ensure("user").set("name", "小明").addTo("coins", 5).addTo("coins", -2);
    for (int id : {7, 8, 9}) record.ensure("mails").push({{"id", id}});
    EXPECT_EQ(record.ensure("mails").find("id", 3), nullptr);
    record.ensure("mails").find("id", 8)->set("read", true);
    // erase takes the pointer that find returned. That pointer is null when nothing matches, as
    // for id 3 above.
    record.ensure("mails").erase(record.ensure("mails").find("id", 7));
    EXPECT_EQ(record.dump(), R"({"user":{"name":"小明","coins":3},"mails":[{"id":8,"read":true},{"id":9}]})");

    // Erasing "5" out of forty members must not spoil the lookup of those behind it, which is why
    // "39" is asked for afterwards.
    for (int i = 0; i < 40; ++i) record.ensure("many").set(std::to_string(i), i);
    record.ensure("many").erase("5");
    EXPECT_EQ(record["many"]["39"], 39);
    EXPECT_FALSE(record["many"].has("5"));
    constexpr int64_t kLargest = std::numeric_limits<int64_t>::max();
    // A sum beyond the largest 64-bit number stops there: adding 10 to one less than the largest
    // gives the largest and doesn't wrap to a negative one.
    EXPECT_EQ(record.set("full", kLargest - 1).addTo("full", 10)["full"], kLargest);
}

// Each write needs a list or an object. It may replace what an old account has in its place, but not delete anything.
TEST(Json, AWriteOfAnotherKindDeletesNothing) {
    struct Write {
        const char* name;
        void (*write)(Json& value);
        const char *toEmpty, *toObject, *toList;  // the results for values without parts, for {"a":[1]} and for [1,2]
    };
    // A null pointer in place of the expected text means that the write must throw.
    constexpr const char* kThrows = nullptr;
    const Write writes[] = {
        {"set", [](Json& value) { value.set("n", 3); }, R"({"n":3})", R"({"a":[1],"n":3})", kThrows},
        {"addTo", [](Json& value) { value.addTo("n", 3); }, R"({"n":3})", R"({"a":[1],"n":3})", kThrows},
        {"ensure", [](Json& value) { value.ensure("n") = 3; }, R"({"n":3})", R"({"a":[1],"n":3})", kThrows},
        {"push", [](Json& value) { value.push(3); }, "[3]", kThrows, "[1,2,3]"},
        {"addTo a list", [](Json& value) { value.addTo("a", 3); }, R"({"a":3})", kThrows, kThrows},
        {"set a list", [](Json& value) { value.set("a", 3); }, R"({"a":3})", R"({"a":3})", kThrows},
    };
    const Json object{{"a", Json::list({1})}}, list = Json::list({1, 2});
    for (const Write& write : writes) {
        const auto check = [&write](const Json& before, const char* expected) {
            SCOPED_TRACE(write.name + (" " + before.dump()));
            Json value = before;
            if (expected) {
                write.write(value);
                EXPECT_EQ(value.dump(), expected);
            } else {
                // Undo watches the value while the write fails. Apart from the value being
                // unchanged, no member may have been recorded as changed, so a write has to check
                // the kind of its target before it touches anything.
                Undo undo(value);
                EXPECT_THROW(write.write(value), std::logic_error);
                EXPECT_EQ(value, before);
                EXPECT_FALSE(undo.before({"a", "n"}).exists()) << "a member was taken for writing";
            }
        };
        // An absent value, null, false, 0, a text and both empty containers hold no parts, so a
        // write may turn any of them into the kind it needs.
        for (const Json& empty :
             {Json(), Json(nullptr), Json(false), Json(0), Json("old"), Json::list(), Json::object()})
            check(empty, write.toEmpty);
        check(object, write.toObject);
        check(list, write.toList);
    }
}

TEST(Json, ErasesAMemberByItsOwnName) {
    Json days{{"20440", 1}, {"20441", 2}, {"20442", 3}};
    // The argument refers to the name stored in the very member that is erased, so erase must not
    // read it again after that member is gone.
    days.erase(days.members()[0].first);
    EXPECT_EQ(days.dump(), R"({"20441":2,"20442":3})");
}

TEST(Json, PartsOfATemporaryValueStayValid) {
    const auto reply = [] { return Json::parse(R"({"data":{"list":[{"id":7}]}})"); };
    // reply() returns a temporary that ends with this line. A part taken from it has to come out
    // as a value of its own, whose life the reference then extends; a reference into the temporary
    // would dangle. In the dotted path, 0 is an index into the list.
    const Json &item = reply()["data"]["list"][0], &same = reply().at("data.list.0");
    EXPECT_EQ(item["id"], 7);
    EXPECT_EQ(same["id"], 7);
    for (const Json& each : reply()["data"]["list"]) EXPECT_EQ(each["id"], 7);
}

TEST(Json, ACopyDoesNotChangeWithItsOriginal) {
    Json record{{"user", {{"bag", {{"coins", 5}}}}}};
    Json& bag = record.ensure("user").ensure("bag");
    const Json before = record;
    // The reference was taken before the copy was made. If the copy merely shared its parts, this
    // write would show up in it.
    bag.set("coins", 6);
    EXPECT_EQ(before["user"]["bag"]["coins"], 5);
}

TEST(Json, ReferencesStayValidAfterACopy) {
    Json record{{"user", {{"bag", {{"coins", 5}}}}}};
    const Json& bag = record["user"]["bag"];
    {
        // Here it is the original that must keep its parts in place: a reference into it sees
        // later writes and outlives the copy, which ends with this block.
        const Json before = record;
        record.ensure("user").ensure("bag").set("coins", 6);
    }
    EXPECT_EQ(bag["coins"], 6);
}

TEST(Json, MovesPartsWithoutCopying) {
    Json inner{{"list", Json::list({1, 2})}};
    // The address serves as proof: it stays the same through both moves only if the list's
    // elements are handed over and not copied.
    const Json* item = &inner["list"][0];
    Json outer{{"first", {{"second", std::move(inner)}}}};
    EXPECT_EQ(&outer["first"]["second"]["list"][0], item);
    EXPECT_FALSE(inner.exists());
    // Taking a part out of a moved value hands over its contents, too.
    const Json list = std::move(outer)["first"]["second"]["list"];
    EXPECT_EQ(&list[0], item);
}

TEST(Json, CanBeReplacedByItsOwnPart) {
    Json value{{"a", {{"b", Json::list({"text"})}}}};
    // The right side lies inside the value that is being replaced, so the old contents may only be
    // deleted once the part has been taken over. The next line does the same with a move.
    value = value["a"];
    value = std::move(value.ensure("b"));
    EXPECT_EQ(value.dump(), R"(["text"])");
}

TEST(Json, ReferencesStayValidWhenPartsAreAdded) {
    Json record;
    Json& first = record.ensure("first");
    Json& list = record.ensure("list");
    list.push(Json{{"id", 1}}).push(Json{{"id", 2}});
    Json* second = list.find("id", 2);
    // A hundred additions to the object and to the list would move the elements of a plain vector.
    // The references and the pointer taken above must still lead to the same values.
    for (int i = 0; i < 100; ++i) {
        record.set(std::to_string(i), i);
        list.push(i);
    }
    first = "still here";
    second->set("read", true);
    EXPECT_EQ(record["first"].text(), "still here");
    EXPECT_TRUE(record["list"][1]["read"].flag());
    list.erase(second);
    // One record and the hundred numbers remain, and the number 0 has moved up to index 1.
    EXPECT_EQ(record["list"].size(), 101u);
    EXPECT_EQ(record["list"][1].integer(), 0);
}
