#pragma once
// Protocol-buffer messages described by a schema text that is read at run time, seen as JSON: fields under their schema names,
// enumerations as numbers, 64-bit numbers as texts, bytes in base64. Fields that a message does not carry are absent.

#include <memory>
#include <string>
#include <string_view>

#include "engine/io/Json.h"

class Schema {
public:
    static std::shared_ptr<Schema> parse(std::string_view text, std::string* error = nullptr);  // null when malformed
    ~Schema();
    Json enums() const;  // {"MsgId": {"NAME": 1, ...}, ...}, in the order of the schema
    Json decode(const std::string& message, std::string_view bytes) const;  // absent when it does not decode
    bool encode(const std::string& message, const Json& value, std::string& bytes) const;

private:
    struct Body;
    std::unique_ptr<Body> body_;
    Schema();
};
