/*
 * Runs the instrument's editor in a window, from the restored state to the last save. Of the
 * editors that share a session file, only the one numbered 1 writes to it, every few seconds and
 * once more after the window's loop has ended. A session that cannot be read is moved aside before
 * anything replaces it, and a last save that fails looks for another place.
 */
#include "tools/Play/EditorSession.h"

#include "Host/HostException.h"
#include "Host/HostInstance.h"
#include "Host/HostPlayer.h"
#include "Host/HostWindow.h"
#include "Platform/FreePath.h"
#include "Platform/Platform.h"
#include "tools/Play/PhraseProgram.h"
#include "tools/Play/PlayOptions.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

namespace {

constexpr double secondsBetweenCopies = 5;

/// Each a little below the one before, so that both are seen.
void placeBesideOthers(platform::Window& window, int32_t number) {
    // Editor 2 is moved by 40 pixels in both directions, and editor 3 by 80.
    constexpr int32_t distance = 40;
    platform::PixelRect frame = window.frame();
    frame.x += distance * (number - 1);
    frame.y += distance * (number - 1);
    window.setFrame(frame);
}

} // namespace

// Whoever comes while another editor is open would overwrite what is done there, and its sound.
EditorSession::EditorSession(const HostPlugIn& plugIn, std::string sessionFile)
    : _plugIn(plugIn), _sessionFile(std::move(sessionFile)) {
    // Takes the lowest number that nobody holds: with editors 1 and 3 open, this becomes 2. The
    // block stays in _claim, and so the number is taken as long as this session lives. The loop
    // also ends when no block can be opened.
    do
        _claim = platform::SharedBlock::open("Editor " + std::to_string(++_number) + " of " + _sessionFile, 1);
    while (_claim && !_claim.isNew());
}

std::string EditorSession::getName() const { return _number == 1 ? "Editor" : "Editor " + std::to_string(_number); }

void EditorSession::run(const PlayOptions& options, const std::vector<std::byte>& firstState,
                        const std::string& soundFile, platform::EndRequests& endRequests) {
    const PlugInType* type = _plugIn.findType(2);
    if (!type)
        throw HostException("The plug-in has no stereo instrument.");
    const bool keepsSession = _number == 1;
    if (!keepsSession)
        std::cout << "Another editor is open, and keeps what is done there. What you do here is not kept.\n"
                  << std::flush;
    HostInstance instance(*type, options.sampleRate);
    restore(instance, firstState);
    HostWindow window(instance, "Vaspen Instrument");
    if (_number > 1)
        placeBesideOthers(window.getWindow(), _number);
    {
        // The player has a scope of its own, and is gone before keep asks for the last state.
        const HostPlayer player(instance, static_cast<int32_t>(options.sampleRate), options.bufferSize, soundFile);
        if (!player.hasLoudspeakers())
            std::cout << "This machine has no loudspeakers. What you play goes to " << soundFile << '\n' << std::flush;
        const auto runOnce = [&](platform::Milliseconds longestWait) {
            // A request to end closes the window instead of leaving run, so that the state is
            // still kept below.
            if (endRequests.take())
                window.close();
            return window.runOnce(longestWait);
        };
        // Holds a copy of runOnce, because the instance outlives this scope and is asked for its
        // state after it.
        instance.setLoop([runOnce] { runOnce(platform::Milliseconds(0)); }); // while the editor waits for an answer
        double lastTime = platform::monotonicSeconds();
        // The short wait lets requests to end and the time of the next copy be noticed while
        // nothing happens in the window.
        while (runOnce(platform::Milliseconds(20)))
            if (keepsSession && platform::monotonicSeconds() - lastTime > secondsBetweenCopies) {
                keepMeanwhile(instance);
                // Taken after the writing, so that a slow disk does not shorten the pause before
                // the next copy.
                lastTime = platform::monotonicSeconds();
            }
    }
    if (keepsSession)
        keep(instance, std::filesystem::path(soundFile).parent_path());
}

void EditorSession::restore(HostInstance& instance, const std::vector<std::byte>& firstState) {
    std::ifstream file(_sessionFile, std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
    // The first state serves when the file is missing or empty, and when the plug-in refuses its
    // bytes.
    if (bytes.empty() || !instance.setState(std::as_bytes(std::span(bytes))))
        instance.setState(firstState);
    if (bytes.empty())
        return;
    // What the plug-in gives back is compared later, not the bytes of the file: those of an older
    // format would differ though nobody had changed anything. Without a file this stays empty, and
    // the first copy is written in any case.
    _keptState = instance.getState(); // though its bytes may be older
    _isUnreadable = !PhraseProgram::isReadableSessionState(std::as_bytes(std::span(bytes)));
}

// The editor may crash. What can't be written now is told of at the end, when it is tried again.
void EditorSession::keepMeanwhile(HostInstance& instance) {
    std::vector<std::byte> state = instance.getState();
    // _keptState changes only when the writing succeeded, so a copy that failed is tried again
    // after the next pause.
    if (!state.empty() && state != _keptState && write(state))
        _keptState = std::move(state);
}

bool EditorSession::write(const std::vector<std::byte>& state) {
    // An unreadable file stays in its place until something is done in the editor. After that it
    // must have been moved away before the new state may take its name; if that fails, nothing is
    // written.
    if (_isUnreadable && state == _keptState)
        return true; // nothing was done
    return (!_isUnreadable || setUnreadableSessionAside()) &&
           platform::writeFileAtomically(_sessionFile, state.data(), state.size());
}

bool EditorSession::setUnreadableSessionAside() {
    const std::string folder = std::filesystem::path(_sessionFile).parent_path();
    const std::string path = platform::freePath(folder + "/Editor (unreadable)", ".session");
    if (!platform::moveFile(_sessionFile, path))
        return false;
    // From here on the session file is this editor's own, and later copies replace it directly.
    _isUnreadable = false;
    std::cout << "What was kept of the editor before, and can't be read, is in " << path << ".\n" << std::flush;
    return true;
}

// The window is gone, and with it any other way to save: a full disk may not cost what was done.
void EditorSession::keep(HostInstance& instance, const std::string& otherFolder) {
    const std::vector<std::byte> state = instance.getState();
    if (state.empty())
        throw HostException("What you did in the editor cannot be kept: the plug-in gives no state.");
    if (write(state))
        return;
    const auto writeCopy = [&](const std::string& path) {
        return platform::writeFileAtomically(path, state.data(), state.size());
    };
    // Read before the next attempts, whose own errors would take the place of this one.
    const std::string reason = _sessionFile + ": " + platform::errorText(platform::lastError());
    std::string copy = platform::freePath(otherFolder + "/Editor", ".session"); // an older one may wait for its user
    if (!writeCopy(copy)) {
        const std::string folder = platform::makeTemporaryFolder();
        copy = folder + "/Editor.session";
        // Even a copy that succeeds ends in an exception, since the user has to learn where it is.
        if (folder.empty() || !writeCopy(copy))
            throw HostException(reason);
    }
    throw HostException(reason + "\nWhat you did in the editor is in " + copy +
                        " instead. To go on with it, move it to " + _sessionFile + ".");
}
