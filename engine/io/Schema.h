#pragma once
// Converts protocol-buffer messages to JSON and back. The schema is a text that is read at run time. In JSON, fields
// have the names of the schema, enumerations are numbers, 64-bit numbers are texts, and bytes are base64. Fields that a
// message doesn't contain are absent.

#include <memory>
#include <string>
#include <string_view>

#include "engine/io/Json.h"

class Schema {
public:
    // Returns null if the text is malformed.
    static std::shared_ptr<Schema> parse(std::string_view text, std::string* error = nullptr);
    ~Schema();
    Json enums() const;  // {"MsgId": {"NAME": 1, ...}, ...}, in the order of the schema
    Json decode(const std::string& message, std::string_view bytes) const;  // absent if the message is malformed
    // Returns false if the schema has no such message, or if `value` doesn't fit it.
    bool encode(const std::string& message, const Json& value, std::string& bytes) const;

private:
    struct Body;
    std::unique_ptr<Body> body_;
    Schema();
};
