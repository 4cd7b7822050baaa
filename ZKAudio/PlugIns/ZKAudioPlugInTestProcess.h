#pragma once

#include "Platform/Processes.h"
#include "Platform/Threads.h"

#include <string>
#include <vector>

/// A second process that loads a library which may crash or hang, and tells in its output what it has found there.
class ZKAudioPlugInTestProcess {
public:
    /// Stands in the output between what the library has printed and the plug-ins, an archived list of descriptions.
    static constexpr const char* VstPlugInTestMarker = "{E6E3E535-892F-40cc-A733-606E675B2D91}";

    /// The arguments tell what is to be tested. "PlugInTest" beside this program does it, or else this program itself.
    explicit ZKAudioPlugInTestProcess(std::vector<std::string> arguments);
    ~ZKAudioPlugInTestProcess();
    ZKAudioPlugInTestProcess(const ZKAudioPlugInTestProcess&) = delete;

    bool isRunning() { return _process.isRunning(); }
    /// Ends it, whatever it does.
    void terminate() { _process.kill(); }
    /// Whether it has ended by itself, and has found no fault.
    bool hasSucceeded() { return _process.exitCode() == 0; }

    /// What it has printed. For a process that has ended.
    std::string takeOutput() { return _output.take(); }
    std::string takeErrors() { return _errors.take(); }

private:
    /// Read on a thread of its own, so that the process never waits for a reader.
    class Stream {
    public:
        ~Stream() { take(); }
        platform::Pipe* getPipe() { return &_pipe; }
        void startReading();
        std::string take();

    private:
        void read();

        platform::Pipe _pipe;
        platform::Thread _reader;
        std::string _text;
    };

    Stream _output;
    Stream _errors;
    platform::Process _process;
};
