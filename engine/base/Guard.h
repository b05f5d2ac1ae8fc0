#pragma once
// Calls the game's code from the engine. If the code throws an exception, `guarded` logs and reports it, and the engine
// continues.

#include <exception>
#include <functional>
#include <string>

// Sets the function that is called for each failure, with the kind of call ("touch", "schedule" ...) and the error's
// text. The game reports both to its server.
void setFailureHandler(std::function<void(const std::string& where, const std::string& what)>);
void reportFailure(const char* where, const char* what);
int failures();  // number of failures since the start; for tests and the monkey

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
