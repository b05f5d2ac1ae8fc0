#pragma once
// A JSON value. It is lenient, since replies come from outside: a number may be a text, a list may be `{}`, an object may
// be missing or `false`. Reading never throws; a missing value reads as absent. Absent, null, false, 0 and "" all differ.
// A copy shares nothing with its original. It costs time for each part, so pass large values by reference, or move them.
//
//     Json reply = Json::parse(text);
//     if (!reply.exists()) ...                       // did not decode
//     int64_t gold = reply["data"]["gold"].integer();
//     for (const Json& item : reply["data"]["prop"]) ...
//     Json request = {{"id", 7}, {"list", Json::list({1, 2})}};
//
// A record is written through `put`, which leads to a member and makes it when it is missing:
//
//     Json& user = account.put("user");
//     user.set("nickname", name).add("logins", 1);
//     account.put("skins").put("owned").push(id);
//     if (Json* mail = account.put("mails").find("key", key)) mail->set("read", true);

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

class Json {
public:
    enum class Kind : uint8_t { absent, null, boolean, integer, decimal, text, list, object };
    using Member = std::pair<std::string, Json>;

    Json() = default;  // absent
    Json(const Json& other);
    Json(Json&& other) noexcept { *this = std::move(other); }
    Json& operator=(const Json& other) { return *this = Json(other); }  // `customValue` may be a part of this value
    Json& operator=(Json&& other) noexcept {                            // leaves `customValue` absent
        kind_ = std::exchange(other.kind_, Kind::absent);
        number_ = other.number_;
        body_ = std::move(other.body_);
        return *this;
    }
    Json(std::nullptr_t) : kind_(Kind::null) {}
    Json(bool v) : kind_(Kind::boolean), number_{.integer = v} {}
    Json(int v) : Json(int64_t(v)) {}
    Json(unsigned v) : Json(int64_t(v)) {}
    Json(long v) : kind_(Kind::integer), number_{.integer = v} {}
    Json(long long v) : kind_(Kind::integer), number_{.integer = v} {}
    Json(unsigned long v);
    Json(unsigned long long v);
    Json(double v);  // a whole number is written without a fraction
    Json(const char* v) : Json(std::string(v)) {}
    Json(std::string_view v) : Json(std::string(v)) {}
    Json(std::string v);
    struct Named;
    Json(std::initializer_list<Named> members);  // an object; the values in braces move into it
    template <class T>
    Json(std::vector<T> items) : Json(list()) {
        for (auto&& item : items) push(T(std::move(item)));
    }
    template <class T, size_t N>
    requires(!std::is_same_v<T, char>) Json(const T (&items)[N]) : Json(list()) {
        for (const T& item : items) push(item);
    }

    static Json object() { return Json(std::initializer_list<Named>{}); }
    static Json list(std::initializer_list<Json> items = {});
    // Absent when it does not decode, from `badLine` on, or is nested beyond all use.
    static Json parse(std::string_view text, int* badLine = nullptr);

    Kind kind() const { return kind_; }
    bool exists() const { return kind_ != Kind::absent; }
    bool isNull() const { return kind_ == Kind::null; }
    bool isText() const { return kind_ == Kind::text; }
    bool isNumber() const { return kind_ == Kind::integer || kind_ == Kind::decimal; }
    bool isBool() const { return kind_ == Kind::boolean; }
    bool isObject() const { return kind_ == Kind::object; }
    bool isList() const { return kind_ == Kind::list || (kind_ == Kind::object && size() == 0); }  // `{}` may be one
    // Not absent, null or false.
    bool isSet() const { return kind_ > Kind::null && !(kind_ == Kind::boolean && !number_.integer); }

    // The value as the caller needs it, or `otherwise` when there is none of the kind. Numbers may stand in texts.
    double number(double otherwise = 0) const;
    int64_t integer(int64_t otherwise = 0) const;        // cut off at the point, held inside the range
    std::string text(std::string otherwise = "") const;  // numbers become their decimal text
    bool flag(bool otherwise = false) const;             // true, or a number other than 0 (also as text)

    size_t size() const;  // of a list or object
    bool empty() const { return size() == 0; }
    const Json& operator[](std::string_view key) const&;
    const Json& operator[](const char* key) const& { return (*this)[std::string_view(key)]; }
    const Json& operator[](int index) const&;      // from 0
    const Json& at(std::string_view path) const&;  // "data.list.0.id"
    // Of a temporary value, such as a function's result: the part itself, moved out of it.
    template <class Key>
    Json operator[](const Key& key) && {
        return moved((*this)[key]);
    }
    template <class Key>
    Json operator[](const Key& key) const&& {
        return (*this)[key];
    }
    Json at(std::string_view path) && { return moved(at(path)); }
    Json at(std::string_view path) const&& { return at(path); }
    bool has(std::string_view key) const { return (*this)[key].exists(); }
    bool contains(const Json& item) const;  // of a list

    // Writing. An absent value becomes an object or a list by being written to. What `put`, `item` and `find` return
    // stays good, whatever is added beside it, until it is taken away.
    Json& set(std::string_view key, Json value) &;  // returns *this
    Json set(std::string_view key, Json value) && { return std::move(set(key, std::move(value))); }
    Json& addTo(std::string_view key, int64_t more);  // to a number, held inside the range; returns *this
    Json& ensure(std::string_view key);               // the member itself, made when missing
    Json& push(Json item);
    Json& item(int index);                             // the item itself; must exist
    Json* find(std::string_view key, const Json& is);  // the first item with this member; null when there is none
    void erase(std::string_view key);
    void erase(int index);
    void erase(const Json* item);  // that `find` has returned

    // Lists: the items. Objects: the values, in the order of their writing.
    template <class T>
    class Each;
    using Iterator = Each<Json>;
    Iterator begin() const;
    Iterator end() const;
    class Members;
    Members members() const&;  // of an object, with their names; empty for all else. Good while this value is
    Members members() const&& = delete;

    std::string dump(int indent = -1) const;  // an empty list is written as {}
    bool operator==(const Json& other) const;

private:
    struct Body;
    Body& body();  // of a list or object; made when missing
    static Json moved(const Json& part);

    Kind kind_ = Kind::absent;
    union {
        int64_t integer = 0;
        double decimal;
    } number_ = {};
    std::shared_ptr<Body> body_;  // copies share a text's, which is never changed
};

// A member of an object in braces.
struct Json::Named {
    Named(std::string n, Json v) : name(std::move(n)), value(std::move(v)) {}
    std::string name;
    mutable Json value;  // what stands in braces is const, and still moves into its object
};

// Goes through the values (`T` is Json) or the members with their names (Member).
template <class T>
class Json::Each {
public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;

    Each() = default;
    Each(const Json* of, size_t at) : of_(of), at_(at) {}
    const T& operator*() const;
    const T* operator->() const { return &**this; }
    Each& operator++() { return ++at_, *this; }
    Each operator++(int) { return {of_, at_++}; }
    bool operator==(const Each& o) const { return at_ == o.at_; }

private:
    const Json* of_ = nullptr;
    size_t at_ = 0;
};

template <>
const Json& Json::Each<Json>::operator*() const;
template <>
const Json::Member& Json::Each<Json::Member>::operator*() const;

class Json::Members {
public:
    explicit Members(const Json& of) : of_(of) {}
    Each<Member> begin() const { return {&of_, 0}; }
    Each<Member> end() const { return {&of_, size()}; }
    size_t size() const { return of_.isObject() ? of_.size() : 0; }
    const Member& operator[](size_t index) const { return *Each<Member>(&of_, index); }

private:
    const Json& of_;
};

inline Json::Members Json::members() const& { return Members(*this); }
