#pragma once

#include "ZKAudio/PlugIns/ZKAudioPlugInBinary.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInChannelFormat.h"
#include "ZKFoundation/Collections/ZKListOf.h"

class ZKAudioProcessor;

/// What a plug-in is. Its processors are made from it, and remember it: archives hold only its identifier.
class ZKAudioPlugInDescription : public ZKObject {
    ZK_OBJECT(ZKAudioPlugInDescription, ZKObject)
public:
    enum Type : int32_t { Effect, Instrument };
    enum ValidationState : int32_t {
        Untested,
        Missing, ///< the last search has not found its binary
        Failed,
        Valid,
    };

    // -- Known plug-ins, sorted by their titles. Main thread.

    /// Until somebody sets others, those that the last search has found, and our own. Nobody searches for them now: a
    /// song with an effect may be opened within a host.
    static ZKList* getKnownPlugIns();
    static void setKnownPlugIns(ZKList* descriptions);
    /// In the preferences, after a change.
    static void storeKnownPlugIns();
    static ZKList* getKnownEffects();
    static ZKList* getKnownInstruments();
    /// Looks only among the known plug-ins, and never searches for others. One that works comes before others.
    static ZKAudioPlugInDescription* getKnownPlugInWithIdentifier(ZKString* identifier);
    /// For menus, the known ones that are enabled: a dictionary of each kind, in it one of each maker, and in that the
    /// descriptions under their titles. All are sorted.
    static ZKDictionary* getEffectMenuDictionary();
    static ZKDictionary* getInstrumentMenuDictionary();

    // -- The search for plug-ins. What is new, or another version, is tested in a process of its own.

    /// Searches the folders, and stores what is known then. What has gone stays known as missing.
    static void rescanPlugIns();
    /// Tests the libraries once more, whether or not they have changed.
    static void retestPlugInBinaries(ZKList* binaries);
    /// Libraries that the application brings along, which are found wherever they lie.
    static void setAdditionalPlugInBinaries(ZKList* binaries);

    // -- Kinds of plug-ins, as their binaries have them

    static ZKString* getLocalizedKindName(int32_t kind);
    /// Of the kinds before RTAS.
    static ZKString* getEnabledPreferenceKey(int32_t kind);
    /// Our own are there unless the user has switched them off, all others when he has switched them on.
    static bool isKindEnabled(int32_t kind);
    /// Plug-ins of a kind that is switched off are not known any more.
    static void setKindEnabled(int32_t kind, bool isEnabled);

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    /// Plug-ins with the same identifier are the same.
    bool isEqual(ZKObject* other) override;
    uint32_t getHash() override;
    ZKString* getObjectDescription() override;

    void setBinary(ZKAudioPlugInBinary* binary) { _binary = binary; }
    ZKAudioPlugInBinary* getBinary() const { return _binary; }
    void setTitle(ZKString* title) { _title = title; }
    ZKString* getTitle() const { return _title; }
    void setIdentifier(ZKString* identifier) { _identifier = identifier; }
    virtual ZKString* getIdentifier() { return _identifier; }
    /// Null for one that names no maker.
    void setManufacturer(ZKString* manufacturer) { _manufacturer = manufacturer; }
    ZKString* getManufacturer() const { return _manufacturer; }
    void setKind(int32_t kind) { _kind = kind; }
    int32_t getKind() const { return _kind; }
    void setType(int32_t type) { _type = type; }
    int32_t getType() const { return _type; }
    void setValidationState(int32_t state) { _validationState = state; }
    int32_t getValidationState() const { return _validationState; }
    bool works() const { return _validationState == Untested || _validationState == Valid; }
    /// What the test of the binary has printed. Not stored.
    void setTestLog(ZKString* testLog) { _testLog = testLog; }
    ZKString* getTestLog() const { return _testLog; }
    /// Whatever is to be kept with the description.
    ZKDictionary* getUserDictionary() const { return _userDictionary; }
    /// Whether menus offer it.
    void setIsEnabled(bool isEnabled);
    bool isEnabled() const { return _isEnabled; }

    void addSupportedChannelFormat(int32_t input, int32_t output);
    bool supportsChannelFormats(int32_t input, int32_t output) const;

    /// Null when the plug-in does not work. The processor has this description.
    virtual ZKAudioProcessor* createProcessor();

    void initObject() override;

private:
    static void sortKnownPlugIns();
    bool isKnown();

    ZKRef<ZKAudioPlugInBinary> _binary;
    ZKRef<ZKString> _testLog;
    bool _isEnabled = false;
    ZKListOf<ZKAudioPlugInChannelFormat> _supportedChannelFormats;
    ZKRef<ZKString> _title;
    ZKRef<ZKString> _identifier;
    ZKRef<ZKString> _manufacturer;
    ZKRef<ZKDictionary> _userDictionary;
    int32_t _kind = ZKAudioPlugInBinary::VST;
    int32_t _type = Effect;
    int32_t _validationState = Untested;
};
