#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

class ZKAudioMixer;
class ZKAudioMixerMasterController;
class ZKAudioMixerTrack;
class ZKAudioMixerTrackController;
class ZKAudioPlugInDescription;
class ZKAudioProcessor;
class ZKAudioProcessorPanel;
class ZKModelObjectChangeKind;
template <class Object>
class ZKNotificationTable;

/// The mixer's window: a strip for each track, and the master strip beside them.
///
///     ZKAudioMixerController::getSharedController()->setMixer(mixer);
///     ZKAudioMixerController::getSharedController()->showMixer();
///
/// It is loaded when it is first shown, and follows the mixer from then on.
class ZKAudioMixerController : public ZKWindowController {
    ZK_OBJECT(ZKAudioMixerController, ZKWindowController)
public:
    /// The only one of the process, made when it is first asked for.
    static ZKAudioMixerController* getSharedController();
    /// Lets the classes of the window and of its model be found by their names.
    static void registerMixerClasses();

    /// Null when there is none to show.
    void setMixer(ZKAudioMixer* mixer);
    ZKAudioMixer* getMixer() const { return _mixer; }
    void showMixer();
    void showWindow() override { showMixer(); }

    /// Says what the user has just done, for the undo command.
    virtual void setUndoActionName(ZKString* name);
    /// Short, as "+3.5" for decibels, or "OFF".
    static ZKString* getTextOfGain(float gain);

    // -- Strips

    ZKAudioMixerTrackController* getTrackControllerAtIndex(int32_t index);
    ZKAudioMixerMasterController* getMasterControllerAtIndex(int32_t index);
    /// Null for a track that has no strip.
    ZKAudioMixerTrackController* getTrackControllerForTrack(ZKAudioMixerTrack* track);
    void scrollToTrack(ZKAudioMixerTrack* track);
    ZKSize getMargin() const { return _margin; }
    ZKSize getTrackStripSize();
    ZKRect getTrackStripFrameAtIndex(int32_t index);
    /// How far below the top of a strip its rows end.
    float getIOPosition();
    bool showsEqualizers() const { return _showsEqualizers; }
    bool showsInserts() const { return _showsInserts; }
    bool showsAuxs() const { return _showsAuxs; }
    /// Shows what the mixer has.
    void updateStrips();
    void updateMeters();
    void updateEqualizerComponents();

    // -- The windows of plug-ins

    // Null has none.
    void openProcessorPanel(ZKAudioProcessor* processor);
    void closeProcessorPanel(ZKAudioProcessor* processor);
    /// Those that were opened here.
    void closeAllProcessorPanels();

    // -- Menus, which all strips share

    ZKMenu* getInputMenu() const { return _inputMenu; }
    ZKMenu* getOutputMenu() const { return _outputMenu; }
    ZKMenu* getStereoOutputMenu() const { return _stereoOutputMenu; }
    ZKMenu* getEqualizerTypeMenu() const { return _equalizerTypeMenu; }
    ZKMenu* getFormatMenu() const { return _formatMenu; }
    /// For tracks of that format.
    ZKMenu* getInsertMenu(int32_t channelFormat) const;
    ZKMenu* getInstrumentMenu(int32_t channelFormat) const;
    ZKMenu* getAuxEffectMenu() const { return _auxEffectMenu; }
    void updateEffectMenus();
    void updateInstrumentMenus();

    using PlugInFilter = bool (*)(ZKAudioPlugInDescription* description);
    /// Submenus for dictionaries, and items for descriptions. Without a filter all are taken.
    static void addPlugInMenuItems(ZKMenu* menu, ZKDictionary* tree, ZKResponder* responder, PlugInFilter filter,
                                   ZKString* actionName);
    static void removeEmptySubmenus(ZKMenu* menu);
    static bool isMonoEffectPlugIn(ZKAudioPlugInDescription* description);
    static bool isStereoEffectPlugIn(ZKAudioPlugInDescription* description);
    static bool isAuxEffectPlugIn(ZKAudioPlugInDescription* description);
    static bool isMonoInstrumentPlugIn(ZKAudioPlugInDescription* description);
    static bool isStereoInstrumentPlugIn(ZKAudioPlugInDescription* description);

    // -- As a window controller

    void initObject() override;
    void releaseObjects() override;
    void breakResponderChain() override;
    void handleNotification(ZKNotification* notification) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void openWindow() override;
    ZKSize windowWillResize(ZKSize size) override;
    void updateLayout() override;
    void windowDidClose() override;

private:
    static void meterTimerFired(void* controller);

    static const ZKNotificationTable<ZKAudioMixerController>& getNotifications();
    void mixerDidChange(ZKModelObjectChangeKind* kind);
    /// Before they are drawn again.
    void updateStripsWhenIdle();
    /// They would change nothing any more.
    void closePanelsOfRemovedProcessors();
    void plugInsDidChange();
    void preferenceDidChange(ZKNotification* notification);
    void updateInputMenu();
    void updateOutputMenus();
    void updateEqualizerTypeMenu();
    void updateFormatMenu();
    void updatePlugInMenu(ZKRef<ZKMenu>& menu, ZKDictionary* tree, PlugInFilter filter, ZKString* actionName);
    ZKRef<ZKMenu> createConfigurationMenu();

    void updateTrackStrips();
    void addMasterStrip();
    float getFittingHeight();

    static const ZKActionTable<ZKAudioMixerController>& getActions();
    void forwardPlugInChoice(ZKAction* action);
    void toggleRows(bool& areShown, int32_t itemIndex, const char* titleWhenShown, const char* titleWhenHidden);
    void toggleEqualizers();
    void toggleInserts();
    void toggleAuxs();
    void showEqualizerGraph();
    void addTrack(int32_t type, const char* titleFormat, int32_t number);
    bool removeLastTrack(ZKList* tracks);
    void addGroupTrack();
    void deleteGroupTrack();
    void addInstrumentTrack();
    void deleteInstrumentTrack();
    /// Said to whoever lists the instruments.
    void postInstrumentsDidChange();

    ZKRef<ZKAudioMixer> _mixer;
    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKView> _stripsView;
    ZKRef<ZKView> _masterView;
    ZKRef<ZKPullDownButton> _configurePullDown;
    ZKListOf<ZKAudioMixerMasterController> _masterControllers;
    ZKListOf<ZKAudioMixerTrackController> _trackControllers; ///< at least one, which says how large a strip is
    ZKSize _margin{6, 6};

    ZKRef<ZKMenu> _stereoInsertMenu;
    ZKRef<ZKMenu> _monoInsertMenu;
    ZKRef<ZKMenu> _auxEffectMenu;
    ZKRef<ZKMenu> _outputMenu;
    ZKRef<ZKMenu> _stereoOutputMenu;
    ZKRef<ZKMenu> _inputMenu;
    ZKRef<ZKMenu> _equalizerTypeMenu;
    ZKRef<ZKMenu> _formatMenu;
    ZKRef<ZKMenu> _stereoInstrumentMenu;
    ZKRef<ZKMenu> _monoInstrumentMenu;

    bool _showsEqualizers = true;
    bool _showsInserts = true;
    bool _showsAuxs = true;
    ZKRef<ZKTimer> _meterTimer; ///< while the window is open
    ZKListOf<ZKAudioProcessorPanel> _processorPanels;
};
