#pragma once

#include "ZKAudio/UserInterface/ZKSoundFileBrowser.h"

class OVAuxVoice;
class OVProcessorController;
class SXArrangement;
class SXMelody;
class ZKControlMatrix;
class ZTToneScale;
template <class Object>
class ZKNotificationTable;

/// The soundbanks with their folders and phrases. The user hears a phrase here, in the key, the scale and the tempo in
/// which it would come to a key of the instrument.
///
/// The panel that it belongs to is its data source, and has the instrument that plays.
class OVBrowser : public ZKSoundFileBrowser {
    ZK_OBJECT(OVBrowser, ZKSoundFileBrowser)
public:
    /// What rows show of a phrase.
    enum DisplayMode : int32_t { Titles = 0, Waveforms = 1, Notes = 2 };
    enum PlayMode : int32_t {
        OneShot = 0, ///< for as long as the button is held
        Cycle = 1,   ///< until it is pressed again
        Folder = 2,  ///< goes on with the phrases below
    };

    void releaseObjects() override;
    void awakeFromCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;

    /// Not retained. It says null before it goes, or breaks the responder chain.
    void setProcessorController(OVProcessorController* controller);

    // -- Phrases

    /// Of a sound file or a section's folder, as the user wants to hear it. Null for one that holds no phrase.
    SXArrangement* loadPhrase(ZKFilePath* path);
    /// Brings it to the chosen key and scale, and to the instrument's tempo.
    void adaptPhrase(SXArrangement* phrase);
    static void takeTempo(SXArrangement* phrase, double hostTempo);
    /// The same for what sounds just now. To be called when the tempo has changed.
    void refreshAudition();
    /// Goes on with the folder. To be called when a phrase has come to its end.
    void auditionDidEnd();
    /// Whether the phrase that sounds was made of it.
    bool isAuditioned(ZKObject* item);

    // -- Items

    /// Shows it in the columns. The identifier, which may be null, is that of its soundbank.
    void revealPhrase(ZKFilePath* path, ZKString* soundbankIdentifier);
    /// The one below it in the last column, or null.
    ZKFilePath* getNextItem(ZKFilePath* path);
    void setDisplayMode(int32_t mode);
    int32_t getDisplayMode() const { return _displayMode; }

    // -- Actions

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void takeScaleAutosync(ZKAction* action);
    void takeScaleMode(ZKAction* action);
    void takeScale(ZKAction* action);
    void takeKey(ZKAction* action);

    // -- As a browser

    ZKControl* getDataFieldPrototype() override;
    void willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) override;
    void addColumnForItem(ZKObject* item) override;
    void tile() override;
    void drawRect(ZKRect rect) override;
    void drawSubviewsInRect(ZKRect rect) override;
    void passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque) override;
    void breakResponderChain() override;

private:
    /// Null without a panel or an instrument.
    OVAuxVoice* getAuditionVoice() const;
    ZTToneScale* getChosenScale() const;
    /// From C on.
    int32_t getChosenKey() const;
    /// Or transposed otherwise.
    bool isMappingToScale() const;
    void takeKeyAndScale(SXArrangement* phrase, ZTToneScale* originalScale);
    void moveNotes(SXMelody* melody, ZTToneScale* scale, int32_t transposition);
    static const ZKNotificationTable<OVBrowser>& getNotifications();
    void playButtonWasPressed(ZKNotification* notification);
    bool ownsCell(ZKObject* sender);
    void play(ZKFilePath* path);
    void playButtonWasReleased();
    void redrawPhrases();

    // Outlets.
    ZKRef<ZKPopUpButton> _toneScalePopUp;
    ZKRef<ZKControl> _toneKeyField;
    ZKRef<ZKControlMatrix> _scaleSyncMatrix;
    ZKRef<ZKPopUpButton> _scaleSyncPopUp;
    ZKRef<ZKSwitchButton> _scaleSyncButton;
    ZKRef<ZKPopUpButton> _playModePopUp;
    OVProcessorController* _processorController = nullptr;

    int32_t _playMode = OneShot;
    int32_t _displayMode = Notes;
};
