#pragma once
// What is answered on the web.

#include <memory>
#include <string>

struct WebReply {
    int status = 200;
    std::string body, type = "application/json";
    std::shared_ptr<const std::string> file = {};  // in place of the body: what many get is there once
    const std::string& bytes() const { return file ? *file : body; }
};
