#pragma once

#include "Common/Application/Application/SXUnsavedTakes.h"
#include "Platform/EndRequests.h"
#include "Platform/Threads.h"
#include "ZKAudio/UserInterface/ZKAudioEffectPanels.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <optional>
#include <string>
#include <vector>

class SXSonopticApplication;

/// The editing application as a program of its own, from its launch to its end:
///
///     SXProgram program;
///     program.open(files);
///     program.run();
///
/// It lasts until the user quits, which ends the process, or has closed the last window. When the system asks it to
/// end, the user is asked as if he had chosen to quit; when it asks again before he has answered, or the desktop goes,
/// unsaved documents are kept in copies. From then on there are some until he has saved them, in case the program is
/// killed.
class SXProgram {
public:
    SXProgram();
    ~SXProgram();
    SXProgram(const SXProgram&) = delete;
    SXProgram& operator=(const SXProgram&) = delete;

    /// Sound files and documents. Where none opens, the user begins with an empty document.
    void open(const std::vector<std::string>& files);
    void run();
    /// Waits for what comes, for no longer than that. False once there is no window left.
    bool runOnce(double longestWait);

    SXSonopticApplication* getApplication() const { return _application; }

private:
    bool canKeepCopies() const;
    void followUnsaved();
    void tellNextStartIfKilled();
    void noteEndRequests();
    void answerEndRequests();
    void endWithoutUser();
    void setUpResources();
    void setUpLook();
    void requireResources();

    platform::EndRequests _endRequests;
    std::optional<double> _endRequestTime; ///< since when the user is still to answer
    ZKAudioEffectPanels _effectPanels;
    ZKRef<SXSonopticApplication> _application;
    SXUnsavedTakes _unsavedTakes;
    platform::Thread _mainThreadWatcher; ///< saves what can be saved when the main thread crashes
};
