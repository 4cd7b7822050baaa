/*
 * Runs a test program and collects what it prints. The constructor starts the process with a pipe
 * for each of its two outputs, and a thread per pipe gathers the text until take() joins it and
 * hands the text over. The destructor kills the process first, which lets the readers come to
 * their end.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProcess.h"

#include <array>
#include <utility>

namespace {

constexpr size_t longestText = 64 << 20; // a library that prints without an end does not fill the memory
constexpr platform::Milliseconds patience{1000};

std::string findTestProgram() {
    const std::string program = platform::modulePath();
    const std::string testProgram = program.substr(0, program.rfind('/') + 1) + "PlugInTest";
    const std::optional<platform::FileInfo> info = platform::fileInfo(testProgram);
    return info && !info->isFolder ? testProgram : program;
}

} // namespace

ZKAudioPlugInTestProcess::ZKAudioPlugInTestProcess(std::vector<std::string> arguments) {
    _process = platform::Process::start({.program = findTestProgram(),
                                         .arguments = std::move(arguments),
                                         .output = _output.getPipe(),
                                         .errors = _errors.getPipe()});
    _output.startReading();
    _errors.startReading();
}

ZKAudioPlugInTestProcess::~ZKAudioPlugInTestProcess() { terminate(); }

void ZKAudioPlugInTestProcess::Stream::startReading() {
    _reader = platform::Thread::start([this] { read(); });
}

void ZKAudioPlugInTestProcess::Stream::read() {
    std::array<char, 4096> bytes;
    // Goes on reading once the text is full, and drops the rest; otherwise the process would block
    // on a full pipe.
    while (const size_t length = _pipe.read(bytes.data(), bytes.size()).value_or(0))
        if (_text.size() < longestText)
            _text.append(bytes.data(), length);
}

// The text ends with the process, unless that has left something behind which may still print.
std::string ZKAudioPlugInTestProcess::Stream::take() {
    if (_reader && !_reader.join(patience)) {
        _pipe.stopReading();
        _reader.join();
    }
    // Clearing the thread lets take() be called again, as the destructor does; it then gives an
    // empty text.
    _reader = {};
    return std::exchange(_text, {});
}
