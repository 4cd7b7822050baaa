#pragma once

#include "Common/UserInterface/Views/SXMelodyViewHost.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXArrangementDocument;
class SXMelody;
class SXZoroView;
class SXZoroViewControllerLogic;
class ZKToolBoxView;

/// Runs a window with a note view: its tools, the inspectors above it, and the actions that concern the window.
///
/// Subclasses make the window, its scroll view with the rulers, and the note view.
class SXZoroViewController : public ZKWindowController, public SXMelodyViewHost {
    ZK_OBJECT(SXZoroViewController, ZKWindowController)
public:
    void initObject() override;
    void releaseObjects() override;

    /// Null before the window is open.
    SXZoroView* getZoroView() const { return _zoroView; }
    SXArrangementDocument* getArrangementDocument() const;

    // -- The window

    /// To be called once the subclass has made it.
    void openWindow() override;
    void closeAndDetach() override;
    /// Makes this the current controller of the application.
    void windowDidBecomeMain() override;
    /// Said by the application when another one has become the current controller.
    virtual void resignCurrent();
    virtual void makeZoroViewFirstResponder();
    /// Null for a document without a file.
    virtual void setTitleWithDocumentName(ZKFilePath* path);
    /// The document has another phrase than the window shows: its file was read again.
    virtual void showPhraseOfDocument() {}

    // -- Tools and inspectors

    /// The box of tools and the strip beside it, which shows the inspector of the tool.
    virtual void createToolBarViews();
    virtual void setShowsToolBar(bool shows);
    /// Where the tool's inspector goes. Raises ZKNotImplementedException in a window without a tool bar.
    virtual ZKRect getInspectorFrame();
    /// At the right end of the tool bar.
    virtual float getToolBarReservedWidth() { return 0; }
    /// Shows what has changed in all controls of the window. Full also after an edit that concerns more than the
    /// selection.
    virtual void updateInspectors(bool full);
    /// Beside or over the notes.
    virtual bool isShowingScoreNotes() const { return false; }
    /// What edits the phrase as a whole. It is hidden while a detection is corrected.
    virtual void setShowsScoreViews(bool shows) {}

    // -- Views above the note view, by the names of their controllers' classes. The user's choice is remembered.

    virtual void setShowsViewController(ZKString* classname, bool shows);
    virtual bool isShowingViewController(ZKString* classname);
    /// Made at the first call. Null when there is no such class.
    virtual ZKViewController* getViewController(ZKString* classname);
    virtual ZKString* getShowsPreferenceKey(ZKString* classname);
    virtual void restoreShownViewControllers(ZKList* classnames);

    // -- Layout

    virtual void layoutViews();
    virtual void willLayoutViews() {}
    /// Whether the lower edge of what is seen stays in its place when the note view gets higher or lower.
    virtual bool keepsVisibleBottomOnLayout() { return true; }
    virtual bool flowsViewControllers() { return true; }
    virtual ZKRect getFrameForViewController(ZKViewController* viewController);
    void updateLayout() override { layoutViews(); }

    // -- As a responder

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // -- For the note view (see SXMelodyViewHost)

    SXArrangement* getArrangement() override;
    bool isNoteAdaptionToTempoActive() override;
    void setNoteAdaptionToTempoActive(bool isActive) override;
    void timeScaleDidChange() override;
    void selectionDidChange(bool forced) override { updateInspectors(forced); }
    ZKRect getInspectorRect() override { return getInspectorFrame(); }
    void showAuxiliaryViews(bool shows) override { setShowsScoreViews(shows); }
    void openDefinitionEditorForNote(SXMelodyNote* note) override;

protected:
    // -- For subclasses, while they make their window. Texts are translated with the table.

    /// Sizes are those of what lies below the menu bar. The user may have left the window in another place.
    void openDocumentWindow(ZKSize size, ZKPoint origin, ZKSize smallestSize);
    /// With scrollers and rulers, for the note view.
    ZKRef<ZKScrollView> createScrollView(float top, ZKRulerView* horizontalRuler, ZKRulerView* verticalRuler);
    void showZoroView(SXZoroView* view, ZKScrollView* scrollView);
    /// Once everything stands in the window. It came to the front before there was anything in it.
    void finishOpening();
    /// What the window's buttons and menus lead to.
    void createQuantizePullDown(ZKScrollView* scrollView, const char* table, bool hasAutostretch);
    /// In the corner of the rulers.
    ZKRef<ZKButton> createScoreNotesButton(ZKScrollView* scrollView, const char* table);
    /// Where the content begins: the menu bar lies above it.
    float getContentTop() const;

    ZKRef<SXZoroView> _zoroView; ///< set by the subclass
    ZKRef<ZKView> _toolBarView;
    ZKRef<ZKToolBoxView> _toolBoxView;
    ZKRef<SXZoroViewControllerLogic> _logic;

private:
    class LayoutChange;
    static const ZKActionTable<SXZoroViewController>& getActions();
    void leaveCurrentController();
    void layoutToolBar(float top);
    void layoutToolInspector();
    void toggleViewController(ZKString* classname);
    void toggleBeatSnap();
    void takeTempo(ZKAction* action);
    void toggleDefinitionCorrection();
    bool isDefinedElsewhere(SXMelody* melody);

    ZKListOf<ZKViewController> _shownViewControllers; ///< in the order in which they were shown
    ZKRef<ZKDictionary> _viewControllers;             ///< by their classes' names
    bool _showsToolBar = false;
    bool _hasLeft = false;
};
