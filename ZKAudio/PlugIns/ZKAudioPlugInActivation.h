#pragma once

#include "Platform/SharedObjects.h"
#include "ZKFoundation/ZKForward.h"

class ZKAudioPlugInDescription;

/// Keeps a plug-in's name in the preferences while the plug-in is put to work. If the program does not survive that,
/// its next start finds the name there.
class ZKAudioPlugInActivation {
public:
    enum Occasion {
        UserChoice,  ///< one that crashes is switched off; the user may switch it on again
        OpeningSong, ///< one that crashes counts as failed until it is tested again, and songs do without it
    };

    /// Null where no plug-in is involved.
    explicit ZKAudioPlugInActivation(ZKAudioPlugInDescription* description, Occasion occasion = UserChoice);
    ~ZKAudioPlugInActivation();
    ZKAudioPlugInActivation(const ZKAudioPlugInActivation&) = delete;
    ZKAudioPlugInActivation& operator=(const ZKAudioPlugInActivation&) = delete;

    /// For a plug-in that has crashed as its song began to play: it would do so each time.
    static void blame(ZKAudioPlugInDescription* description);
    /// Called before a song is opened. Answers the titles of those that are out of work now and were not before.
    static ZKList* disableCrashedPlugIns();

private:
    ZKString* const _preferenceKey; ///< null for a plug-in that is known to work
    platform::SharedBlock _sign;    ///< tells other programs of ours that the plug-in has not crashed yet
};
