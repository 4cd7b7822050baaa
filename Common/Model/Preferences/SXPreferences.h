#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class SXDetectSoundfileParameters;

/// What the program does about the user's preferences beside keeping them: it writes those that are missing, and lets
/// the engine follow them. The values themselves are in ZKPreferences.
///
/// A product that does it in its own way installs its subclass at launch.
class SXPreferences : public ZKObject {
    ZK_OBJECT(SXPreferences, ZKObject)
public:
    /// The one of the process.
    static SXPreferences* getSharedPreferences();
    /// Only the first one is kept.
    static void install(SXPreferences* preferences);

    // -- What is missing in the preferences

    /// Where windows stand, and what they show at first.
    virtual void registerDefaults();
    /// The sets of parameters that the user finds when he first looks for them.
    virtual void registerDetectionDefaults();

    // -- What the engine takes from them

    /// How much of a sound is kept in memory.
    virtual void applyAudioCacheDuration();
    /// How everything is played.
    void loadFlags();

    // -- Files

    /// Where recordings go while their arrangement has no file; null until the user has chosen a folder.
    static ZKFilePath* getRecordingDirectory();

    // -- MIDI ports that the user has chosen for something: null for none, and an empty list for one that isn't there.

    static ZKList* getMidiInputPortsForKey(ZKString* key);
    static ZKList* getMidiOutputPortsForKey(ZKString* key);

    // -- How sounds are detected. The user chooses one of the sets, or leaves it to the detection: null.

    /// SXDetectSoundfileParameters.
    void setDetectionParameterSets(ZKList* sets);
    SXDetectSoundfileParameters* getSelectedDetectionParameterSet();
    void selectDetectionParameterSet(SXDetectSoundfileParameters* set);
};
