#pragma once
// A JSON value. It is lenient, because replies come from other programs: a number may be a text, a list may be `{}`,
// and an object may be missing or `false`. Reading never throws: a missing value is returned as absent. Absent, null,
// false, 0 and "" are all different.
// A copy copies all parts, so pass large values by reference, or move them.
//
//     Json reply = Json::parse(text);
//     if (!reply.exists()) ...                       // the text is not valid JSON
//     int64_t gold = reply["data"]["gold"].integer();
//     for (const Json& item : reply["data"]["prop"]) ...
//     Json request = {{"id", 7}, {"list", Json::list({1, 2})}};
//
// To write into a record, use `ensure`. It returns a member, and creates the member if it is missing:
//
//     Json& user = account.ensure("user");
//     user.set("nickname", name).addTo("logins", 1);
//     account.ensure("skins").ensure("owned").push(id);
//     if (Json* mail = account.ensure("mails").find("key", key)) mail->set("read", true);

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
    Json& operator=(const Json& other) { return *this = Json(other); }  // `other` may be a part of this value
    Json& operator=(Json&& other) noexcept {                            // leaves `other` absent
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
    Json(std::initializer_list<Named> members);  // creates an object; the values are moved into it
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
    // Returns an absent value if the text is not valid JSON, or has more than 200 levels. `badLine` is then the line of
    // the error.
    static Json parse(std::string_view text, int* badLine = nullptr);

    Kind kind() const { return kind_; }
    bool exists() const { return kind_ != Kind::absent; }
    bool isNull() const { return kind_ == Kind::null; }
    bool isText() const { return kind_ == Kind::text; }
    bool isNumber() const { return kind_ == Kind::integer || kind_ == Kind::decimal; }
    bool isBool() const { return kind_ == Kind::boolean; }
    bool isObject() const { return kind_ == Kind::object; }
    // `{}` may be an empty list.
    bool isList() const { return kind_ == Kind::list || (kind_ == Kind::object && size() == 0); }
    // False for absent, null and false.
    bool isSet() const { return kind_ > Kind::null && !(kind_ == Kind::boolean && !number_.integer); }

    // Return the value as the type that the caller needs, or `otherwise` if it can't be converted. A number may also be
    // written as a text.
    double number(double otherwise = 0) const;
    int64_t integer(int64_t otherwise = 0) const;        // without the fraction; limited to the range of int64_t
    std::string text(std::string otherwise = "") const;  // numbers become their decimal text
    bool flag(bool otherwise = false) const;             // true for `true` and numbers other than 0, also as texts

    size_t size() const;  // number of items or members; 0 for other values
    bool empty() const { return size() == 0; }
    const Json& operator[](std::string_view key) const&;
    const Json& operator[](const char* key) const& { return (*this)[std::string_view(key)]; }
    const Json& operator[](int index) const&;      // from 0
    const Json& at(std::string_view path) const&;  // "data.list.0.id"
    // On a temporary value, such as a function's result, these move the part out and return it.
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
    bool contains(const Json& item) const;  // true if this list contains an equal item

    // The functions below write. `set`, `addTo` and `ensure` need an object, and `push` needs a list. They replace any
    // other value, but throw and change nothing if that would delete items or members. References to a part stay valid
    // until it is erased, also if other parts are added.
    Json& set(std::string_view key, Json value) &;  // returns *this
    Json set(std::string_view key, Json value) && { return std::move(set(key, std::move(value))); }
    // Adds to a number. The result is limited to the range of int64_t. Returns *this.
    Json& addTo(std::string_view key, int64_t more);
    Json& ensure(std::string_view key);  // returns the member; creates it if it is missing
    Json& push(Json item);
    Json& item(int index);  // throws if there is no such item
    // Returns the first item whose member `key` has this value; null if there is none.
    Json* find(std::string_view key, const Json& value);
    void erase(std::string_view key);
    void erase(int index);
    void erase(const Json* item);  // erases an item that `find` has returned

    // Iterate over the items of a list, or over the values of an object, in the order in which they were added.
    template <class T>
    class Each;
    using Iterator = Each<Json>;
    Iterator begin() const;
    Iterator end() const;
    class Members;
    Members members() const&;  // the members of an object with their names; none for other values
    Members members() const&& = delete;

    std::string dump(int indent = -1) const;  // an empty list is written as {}
    bool operator==(const Json& other) const;

private:
    friend class Undo;
    struct Body;
    Body& body();  // of a list or object; creates it if it is missing
    static Json moved(const Json& part);
    void sortMembers(const std::vector<std::string>& names);  // references to members stay valid

    Kind kind_ = Kind::absent;
    bool watched_ = false;  // whether an Undo must learn of writes; belongs to this place, not to the value
    union {
        int64_t integer = 0;
        double decimal;
    } number_ = {};
    std::shared_ptr<Body> body_;  // copies of a text share it, since it never changes
};

// A member of an object that is written in braces.
struct Json::Named {
    Named(std::string n, Json v) : name(std::move(n)), value(std::move(v)) {}
    std::string name;
    mutable Json value;  // an initializer list is const, but its values are moved out
};

// Iterates over values (`T` is Json) or over members with their names (`T` is Member).
template <class T>
class Json::Each {
public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;

    Each() = default;
    Each(const Json* container, size_t index) : container_(container), index_(index) {}
    const T& operator*() const;
    const T* operator->() const { return &**this; }
    Each& operator++() {
        ++index_;
        return *this;
    }
    Each operator++(int) { return {container_, index_++}; }
    bool operator==(const Each& o) const { return index_ == o.index_; }

private:
    const Json* container_ = nullptr;
    size_t index_ = 0;
};

template <>
const Json& Json::Each<Json>::operator*() const;
template <>
const Json::Member& Json::Each<Json::Member>::operator*() const;

class Json::Members {
public:
    explicit Members(const Json& container) : container_(container) {}
    Each<Member> begin() const { return {&container_, 0}; }
    Each<Member> end() const { return {&container_, size()}; }
    size_t size() const { return container_.isObject() ? container_.size() : 0; }
    const Member& operator[](size_t index) const { return *Each<Member>(&container_, index); }

private:
    const Json& container_;
};

inline Json::Members Json::members() const& { return Members(*this); }
