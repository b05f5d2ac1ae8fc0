#pragma once
// Converts protocol-buffer messages to JSON and back, by a schema that is read at run time. Fields keep their schema
// names. Enumerations are written as numbers, 64-bit numbers as texts, and bytes as base64. Missing fields are absent.

#include <memory>
#include <string>
#include <string_view>

#include "engine/io/Json.h"

class Schema {
public:
    // Null if the text is malformed.
    static std::shared_ptr<Schema> parse(std::string_view text, std::string* error = nullptr);
    ~Schema();
    Json enums() const;  // {"MsgId": {"NAME": 1, ...}, ...}, in the order of the schema
    Json decode(const std::string& message, std::string_view bytes) const;  // absent if malformed
    // Returns false if `value` doesn't fit the message.
    bool encode(const std::string& message, const Json& value, std::string& bytes) const;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
    Schema();
};
