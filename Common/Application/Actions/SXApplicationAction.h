#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <span>
#include <string_view>

class SXSonopticApplication;

/// What the application does when an action of that name has gone through all responders.
struct SXApplicationAction {
    std::string_view name;
    /// Null for what views do, or whoever has registered the action.
    void (*perform)(SXSonopticApplication& application, ZKAction& action) = nullptr;
    /// Null for an action that is enabled as ZKApplication says.
    bool (*isEnabled)(SXSonopticApplication& application) = nullptr;

    static bool always(SXSonopticApplication&) { return true; }
    static void doNothing(SXSonopticApplication&, ZKAction&) {}
    /// Does what an operation of the application does.
    template <auto operation>
    static void call(SXSonopticApplication& application, ZKAction&) {
        (application.*operation)();
    }
    /// The same for one that asks the action for more.
    template <auto operation>
    static void callWithAction(SXSonopticApplication& application, ZKAction& action) {
        (application.*operation)(&action);
    }

    /// Null for a name that the application does not know.
    static const SXApplicationAction* find(ZKString* name);
};

// One table for each subject.

using SXApplicationActions = std::span<const SXApplicationAction>;

SXApplicationActions SXGetSettingActions();
SXApplicationActions SXGetMidiInputActions();
SXApplicationActions SXGetPlayActions();
SXApplicationActions SXGetSynchronisationActions();
SXApplicationActions SXGetTempoRecordingActions();
SXApplicationActions SXGetNoteActions();
SXApplicationActions SXGetTimeTrackActions();
SXApplicationActions SXGetTrackActions();
SXApplicationActions SXGetDetectionActions();
SXApplicationActions SXGetPanelActions();
SXApplicationActions SXGetHelpActions();
SXApplicationActions SXGetDocumentActions();
SXApplicationActions SXGetViewActions();
