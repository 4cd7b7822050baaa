#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

class OVSoundbank;
class ZKFileArchive;

/// The soundbanks that the user has added, in the user's order. The preferences keep them under "registeredSoundbanks".
class OVSoundbankRegistry : public ZKObject {
    ZK_OBJECT(OVSoundbankRegistry, ZKObject)
public:
    /// The one of the process.
    static OVSoundbankRegistry* getSharedRegistry();

    /// OVSoundbank. Who changes the list calls `readStoredSoundbanks` before, and `soundbanksDidChange` then.
    ZKList* getSoundbanks() const { return _soundbanks; }
    /// Those that were added last, until somebody has shown them.
    ZKList* getNewSoundbanks() const { return _newSoundbanks; }
    void addSoundbank(OVSoundbank* soundbank);
    /// Takes over what another program has added, removed or put into order.
    void readStoredSoundbanks();
    /// Stores the list, and tells everybody else when there is time.
    void soundbanksDidChange(ZKObject* sender);

    /// Takes the soundbanks from the preferences, also those that older versions have stored, and mounts them; again on
    /// each "OVSoundbankConfigurationChangedNotification".
    void setUpSoundbanks();
    /// Lets phrases be read from every soundbank that can be opened.
    void mountSoundbanks();
    /// The same for those whose disk has come since or that another program has added, and tells everybody when there
    /// are any.
    void lookForSoundbanks();
    /// Of those that were not there before, or could not be read for a while: phrases may have sounds since that they
    /// have lacked.
    int32_t getMountCount() const;
    void writeSoundbankRegistry();

    /// Null when no soundbank that can be opened has the identifier.
    OVSoundbank* getSoundbankWithIdentifier(ZKString* identifier) const;
    /// Whether a soundbank with the identifier lies where it was registered. One that was moved can be added anew.
    bool isRegistered(ZKString* identifier) const;
    bool hasOpenableSoundbank() const;
    /// Tells the user that an analysis in a soundbank is from a newer version, whose notes may play otherwise here.
    void reportNewerSoundbank(ZKFilePath* sxdFilePath) const;

    void handleNotification(ZKNotification* notification) override;

private:
    static void convertLegacySoundbankRegistry();
    void leaveOutFormerPlaces();

    ZKListOf<OVSoundbank> _soundbanks;
    ZKListOf<OVSoundbank> _newSoundbanks;
    ZKListOf<ZKFileArchive> _mountedArchives;
    int32_t _mountCount = 0;
};
