#pragma once

#include "Host/HostPlugIn.h"
#include "Platform/EndRequests.h"
#include "Platform/SharedObjects.h"

#include <cstddef>
#include <string>
#include <vector>

class HostInstance;
struct PlayOptions;

/// The instrument's editor in a window of the host, to be played with. What was done there is kept for the next time,
/// but for a second one that is open at the same time.
class EditorSession {
public:
    EditorSession(const HostPlugIn& plugIn, std::string sessionFile);

    /// "Editor", and "Editor 2" while another one is open.
    std::string getName() const;

    /// Until the window is closed, or the program is to end. The state is for the first time. Without loudspeakers the
    /// sound goes into the file. Raises HostException without a desktop, and when nothing can go into the file.
    void run(const PlayOptions& options, const std::vector<std::byte>& firstState, const std::string& soundFile,
             platform::EndRequests& endRequests);

private:
    void restore(HostInstance& instance, const std::vector<std::byte>& firstState);
    void keepMeanwhile(HostInstance& instance);
    void keep(HostInstance& instance, const std::string& otherFolder);
    bool write(const std::vector<std::byte>& state);
    bool setUnreadableSessionAside();

    const HostPlugIn& _plugIn;
    std::string _sessionFile;
    int32_t _number = 0; ///< from 1, among those that are open
    platform::SharedBlock _claim;
    std::vector<std::byte> _keptState; ///< that is in the file
    bool _isUnreadable = false;        ///< what is in the file, perhaps by a newer version
};
