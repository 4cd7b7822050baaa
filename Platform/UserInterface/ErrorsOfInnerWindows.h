#pragma once

namespace platform {

/// What becomes of mistakes that libraries with windows of their own, such as effects, make towards the desktop. By
/// themselves they end the process at once.
struct InnerWindowErrorHandler {
    /// Called on any thread. Everything goes on after it.
    void (*didFail)(const char* description);
    /// Called on the main thread in the middle of the library's work, which can't go on. The process ends after it.
    void (*didLoseDesktop)();
};

/// To be called again for each window: a library may have put something else in its place.
void handleErrorsOfInnerWindows(const InnerWindowErrorHandler& handler) noexcept;

} // namespace platform
