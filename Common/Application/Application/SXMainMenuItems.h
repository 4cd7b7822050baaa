#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include "ZKFoundation/Runtime/ZKRef.h"

/// The items of the menu bar whose titles, check marks or submenus change later. Each is null until the menu bar is
/// built.
struct SXMainMenuItems {
    ZKRef<ZKMenuItem> openRecent;
    ZKRef<ZKMenuItem> undo;
    ZKRef<ZKMenuItem> redo;
    ZKRef<ZKMenuItem> undoHistory;
    ZKRef<ZKMenuItem> compoundNotes;
    ZKRef<ZKMenuItem> variableTempoEditing;
    ZKRef<ZKMenuItem> toneScaleChangesAllNotes;
    ZKRef<ZKMenuItem> correctDetection;

    ZKRef<ZKMenuItem> autoscrolling;
    ZKRef<ZKMenuItem> alwaysShowPitchCurve;
    ZKRef<ZKMenuItem> alwaysShowSeparations;
    ZKRef<ZKMenuItem> playAlgorithmParameters;
    ZKRef<ZKMenuItem> midiParameters; ///< in the "View" menu
    ZKRef<ZKMenuItem> midiParametersInMidiMenu;
    ZKRef<ZKMenuItem> pitchedNotation;
    ZKRef<ZKMenuItem> scoreNotes;
    ZKRef<ZKMenu> smpteTypes;
    ZKRef<ZKMenuItem> ignoreHours;

    ZKRef<ZKMenuItem> scrollToMarker;
    ZKRef<ZKMenuItem> zoomToMarker;
    ZKRef<ZKMenuItem> deleteMarker;

    ZKRef<ZKMenu> midi;
    ZKRef<ZKMenu> portamentoTimes;
    ZKRef<ZKMenuItem> midiEditsPolyTracks;

    ZKRef<ZKMenuItem> windowSeparator; ///< the windows stand after it
    ZKRef<ZKMenuItem> tutorials;

    // Where the tempo is recorded from: at most one of them is checked.
    ZKRef<ZKMenuItem> tempoFromClock;
    ZKRef<ZKMenuItem> tempoFromClockWithStretch;
    ZKRef<ZKMenuItem> tempoFromHost;
    ZKRef<ZKMenuItem> tempoFromHostWithStretch;
    ZKRef<ZKMenuItem> tempoFromTapping;
};
