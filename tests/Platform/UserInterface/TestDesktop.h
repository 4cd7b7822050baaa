/*
 * Starts an X server in memory for one test, connects the tested window system to it and runs
 * other programs beside it. DISPLAY leads both the window system and the programs started later to
 * this server, so it is set before either. The window system's events are worked off by hand,
 * through run and settle.
 */
#pragma once

#include "Platform/Processes.h"
#include "Platform/UserInterface/linux/XWindowSystem.h"

#include <cstdlib>

/// An X server of the test's own, without a screen, and a hand on its pointer and keyboard.
class TestDesktop {
public:
    explicit TestDesktop(const std::string& screen = "1280x800x24", std::vector<std::string> options = {}) {
        platform::Pipe output;
        // With -displayfd the server picks a free number and writes it to its output once it is
        // ready, so reading the line below also waits for it. With -terminate it ends when its
        // last client leaves.
        options.insert(options.end(), {"-displayfd", "1", "-screen", "0", screen, "-nolisten", "tcp", "-terminate"});
        _server = platform::Process::start({.program = "Xvfb", .arguments = std::move(options), .output = &output});
        std::string number;
        for (char digit; output.read(&digit, 1) == 1 && digit != '\n';)
            number += digit;
        setenv("DISPLAY", (":" + number).c_str(), 1);
        system = std::make_unique<platform::XWindowSystem>();
    }
    ~TestDesktop() {
        // The connection is closed while the server is still there to hear it.
        system.reset();
        _server.kill();
        while (_server.isRunning())
            platform::sleepFor(platform::Milliseconds(1));
    }

    bool isOpen() const { return system->isOpen(); }

    /// Runs another program beside our windows until it ends. Answers what it wrote.
    std::string run(const std::string& program, std::vector<std::string> arguments, const std::string& input = {}) {
        platform::Pipe in, out;
        platform::Process process = platform::Process::start(
            {.program = program, .arguments = std::move(arguments), .input = &in, .output = &out});
        in.write(input.data(), input.size());
        // A program that reads its input to the end would otherwise wait forever.
        in.closeWritingEnd();
        // The program may need answers from our windows before it can end.
        while (process.isRunning())
            system->processInput(platform::Milliseconds(5));
        settle();
        // Read after the program has ended, and cut off at 4096 bytes.
        char text[4096];
        return {text, out.read(text, sizeof text).value_or(0)};
    }

    /// Until nothing more comes.
    void settle() {
        while (system->processInput(platform::Milliseconds(30))) {
        }
    }

    std::unique_ptr<platform::XWindowSystem> system;

private:
    platform::Process _server;
};
