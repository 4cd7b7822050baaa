#include "tools/Play/EditorSession.h"

#include "Host/HostException.h"
#include "Host/HostInstance.h"
#include "Host/HostPlayer.h"
#include "Host/HostWindow.h"
#include "Platform/Platform.h"
#include "tools/Play/PlayOptions.h"

#include <fstream>
#include <iostream>
#include <iterator>

void EditorSession::run(const PlayOptions& options, const std::vector<std::byte>& firstState,
                        const std::string& soundFile, platform::EndRequests& endRequests) const {
    const PlugInType* type = _plugIn.findType(2);
    if (!type)
        throw HostException("The plug-in has no stereo instrument.");
    // Whoever comes while another editor is open would overwrite what is done there.
    platform::SharedBlock claim = platform::SharedBlock::open("Editor of " + _sessionFile, 1);
    const bool keepsSession = !claim || claim.isNew();
    if (!keepsSession) {
        claim = {}; // or a third one would keep nothing either when the first is closed
        std::cout << "Another editor is open, and keeps what is done there. What you do here is not kept.\n"
                  << std::flush;
    }
    HostInstance instance(*type, options.sampleRate);
    restore(instance, firstState);
    HostWindow window(instance, "Vaspen Instrument");
    {
        const HostPlayer player(instance, static_cast<int32_t>(options.sampleRate), options.bufferSize, soundFile);
        if (!player.hasLoudspeakers())
            std::cout << "This machine has no loudspeakers. What you play goes to " << soundFile << '\n' << std::flush;
        while (window.runOnce(platform::Milliseconds(20)) && !endRequests.take()) {
        }
    }
    if (keepsSession)
        keep(instance);
}

void EditorSession::restore(HostInstance& instance, const std::vector<std::byte>& firstState) const {
    std::ifstream file(_sessionFile, std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
    if (bytes.empty() || !instance.setState(std::as_bytes(std::span(bytes))))
        instance.setState(firstState);
}

void EditorSession::keep(HostInstance& instance) const {
    const std::vector<std::byte> state = instance.getState();
    if (state.empty())
        throw HostException("What you did in the editor cannot be kept: the plug-in gives no state.");
    if (!platform::writeFileAtomically(_sessionFile, state.data(), state.size()))
        throw HostException(_sessionFile + ": " + platform::errorText(platform::lastError()));
}
