#pragma once
// Every call from the engine into the game goes through `guarded`: what it throws ends that call alone.

#include <exception>
#include <functional>
#include <string>

// Hears of each failure: the call's kind ("touch", "schedule" ...) and what was thrown. The game
// reports it to its server.
void setFailureHandler(std::function<void(const std::string& where, const std::string& what)>);
void reportFailure(const char* where, const char* what);
int failures();  // how many since start; the checks ask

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
