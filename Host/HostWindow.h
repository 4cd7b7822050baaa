#pragma once

#include "Platform/UserInterface/WindowSystem.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

class HostInstance;

/// A window of the host with the editor of a plug-in in it. While nothing else happens, the plug-in gets its idle
/// calls.
class HostWindow final : private platform::WindowHandler {
public:
    /// Raises HostException when the plug-in has no editor, or there is no desktop.
    HostWindow(HostInstance& instance, const std::string& title);
    ~HostWindow() override;
    HostWindow(const HostWindow&) = delete;
    HostWindow& operator=(const HostWindow&) = delete;

    /// Waits for what the user does, for no longer than that, and lets the plug-in live. False once the window was
    /// closed.
    bool runOnce(platform::Milliseconds longestWait);
    /// As the user does it. May be called by the plug-in's own loop, too.
    void close();
    platform::Window& getWindow() { return *_window; }
    /// Keys that were pressed over the editor and meant nothing to it.
    std::vector<platform::Key> takeKeys() { return std::exchange(_keys, {}); }

private:
    bool handleInput(const platform::InputEvent& event) override;
    void windowDidResize() override;
    void windowShouldClose() override { close(); }

    HostInstance& _instance;
    std::unique_ptr<platform::Window> _window;
    std::vector<platform::Key> _keys;
    bool _isClosed = false;
    const std::shared_ptr<void> _life = std::make_shared<char>();
};
