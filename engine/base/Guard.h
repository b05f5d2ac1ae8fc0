#pragma once
// Calls a handler, for example for a touch or a reply. If it throws an exception, that is logged and reported, and the
// caller continues.

#include <exception>
#include <functional>
#include <string>

// Sets a function that is called after each failure, with the kind of call ("touch", "schedule" ...) and the error's
// text.
void setFailureHandler(std::function<void(const std::string& where, const std::string& what)>);
void reportFailure(const char* where, const char* what);
int failureCount();  // since the start, for tests

// Returns false if `call` threw an exception.
template <class F>
bool guarded(const char* where, F&& call) {
    try {
        call();
        return true;
    } catch (const std::exception& e) {
        reportFailure(where, e.what());
    } catch (...) {
        reportFailure(where, "unknown");
    }
    return false;
}
