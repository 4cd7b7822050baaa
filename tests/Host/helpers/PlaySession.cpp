#include "Host/HostPlugIn.h"
#include "tests/Host/SampleNotes.h"

#include <fstream>
#include <iterator>

// A process of its own that plays what another one has stored: PlaySession PLUG-IN STATE SOUND. It is a host that opens
// the plug-in itself, when it likes.

namespace {

int32_t (*openPlugIn)() = nullptr;

} // namespace

extern "C" void SetPlugInOpenAndCloseProcs(int32_t (*open)(), int32_t (*)());
extern "C" void SetPlugInOpenAndCloseProcs(int32_t (*open)(), int32_t (*)()) { openPlugIn = open; }

int main(int, char** arguments) {
    const HostPlugIn plugIn(arguments[1]);
    if (!openPlugIn || openPlugIn() != 0)
        return 1;
    std::ifstream file(arguments[2], std::ios::binary);
    const std::string state{std::istreambuf_iterator(file), {}};
    HostInstance instance(*plugIn.findType(2), 44100);
    if (!instance.setState(std::as_bytes(std::span(state))))
        return 2;
    const std::vector<float> sound = playNotes(instance);
    std::ofstream(arguments[3], std::ios::binary)
        .write(reinterpret_cast<const char*>(sound.data()), static_cast<std::streamsize>(sound.size() * sizeof(float)));
    return 0;
}
