#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

class OVSoundbank;

/// The soundbanks that the user has added, in the user's order. The preferences keep them under "registeredSoundbanks".
class OVSoundbankRegistry : public ZKObject {
    ZK_OBJECT(OVSoundbankRegistry, ZKObject)
public:
    /// The one of the process.
    static OVSoundbankRegistry* getSharedRegistry();

    /// OVSoundbank. Who changes the list then calls `writeSoundbankRegistry`.
    ZKList* getSoundbanks() const { return _soundbanks; }
    /// Those whose agreement was accepted since the process began.
    ZKList* getAcceptedSoundbanks() const { return _acceptedSoundbanks; }

    /// Takes the soundbanks from the preferences, also those that older versions have stored, and mounts them; again on
    /// each "OVSoundbankConfigurationChangedNotification".
    void setUpSoundbanks();
    /// Lets phrases be read from every soundbank that can be opened.
    void mountSoundbanks();
    void writeSoundbankRegistry();

    /// Null when no soundbank that can be opened has the identifier.
    OVSoundbank* getSoundbankWithIdentifier(ZKString* identifier) const;
    bool hasOpenableSoundbank() const;
    /// Tells the user that an analysis in a soundbank is from a newer version, whose notes may play otherwise here.
    void reportNewerSoundbank(ZKFilePath* sxdFilePath) const;

    void handleNotification(ZKNotification* notification) override;

private:
    static void convertLegacySoundbankRegistry();

    ZKListOf<OVSoundbank> _soundbanks;
    ZKListOf<OVSoundbank> _acceptedSoundbanks;
};
