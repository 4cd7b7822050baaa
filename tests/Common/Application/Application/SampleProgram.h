#pragma once

#include "Common/Application/Application/SXProgram.h"
#include "Common/Application/Application/SXSonopticApplication.h"
#include "Platform/Sound/SoundOutput.h"
#include "ZKAudio/ZKAudio.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKUserInterface/Alerts.h"

#include <memory>

/// A desktop whose user goes on while the program works: he does something whenever it looks for input, and not only
/// when it waits.
class SampleDesktop : public platform::MemoryWindowSystem {
public:
    void wheneverLookedFor(std::function<void()> act) { _act = std::move(act); }
    bool processInput(platform::Milliseconds timeout) override {
        if (timeout == platform::Milliseconds(0) && !hasStepsLeft() && _act)
            _act();
        return MemoryWindowSystem::processInput(timeout);
    }

private:
    std::function<void()> _act;
};

/// The editing application as a user starts it, on a desktop in memory, with loudspeakers that are off. His settings
/// are in a folder of the test's own, unless another one is given.
class SampleProgram {
public:
    explicit SampleProgram(const std::string& settingsFolder = {});
    ~SampleProgram();
    SampleProgram(const SampleProgram&) = delete;
    SampleProgram& operator=(const SampleProgram&) = delete;

    /// Settings may be made before.
    SXSonopticApplication* launch();
    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }
    void passTime(double seconds);
    static void set(const char* key, ZKObject* value);
    /// What the user finds in the preferences, as a text.
    static std::string getSetting(const char* key);
    /// Such as "File/Open Recent".
    static ZKMenuItem* findMenuItem(std::string_view path);

    TestFolder folder;
    SampleDesktop desktop;
    ZKPoolScope pool;
    std::unique_ptr<SXProgram> program;
    SampleFileChooser chooser;
};
