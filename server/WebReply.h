#pragma once
// An HTTP reply.

#include <memory>
#include <string>

struct WebReply {
    int status = 200;
    std::string body, type = "application/json";
    std::shared_ptr<const std::string> file = {};  // sent instead of `body`; several replies can share it
    const std::string& bytes() const { return file ? *file : body; }
};
