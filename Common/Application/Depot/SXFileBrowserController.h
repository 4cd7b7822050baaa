#pragma once

#include "Common/Application/Depot/SXVisitedFolders.h"
#include "Common/Application/Depot/SXVolumeWatch.h"
#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

class SXArrangementPlayer;
class SXFileBrowserDataField;
class SXFileBrowserOverView;
class SXFileBrowserRootTableView;
class SXSoundFileBrowser;
class ZKFileArchive;
class ZKSoundFile;
template <class Object>
class ZKNotificationTable;

/// The Tune Depot, the window in which the user finds sounds and arrangements, listens to them, and opens them or drags
/// them into a song. At the left are the places where he begins: volumes, and folders of his own. A sound library opens
/// there like a folder.
///
/// There is one for the whole application, also while its window is closed.
class SXFileBrowserController : public ZKWindowController,
                                public ZKBrowserDataSource,
                                public ZKTableViewDataSource,
                                public ZKTableViewDelegate {
    ZK_OBJECT(SXFileBrowserController, ZKWindowController)
public:
    using ZKResponder::selectionDidChange;
    using ZKTableViewDelegate::selectionDidChange;

    /// Made when it is first asked for.
    static SXFileBrowserController* getSharedController();
    /// Null as long as nobody has asked for it.
    static SXFileBrowserController* getExistingController();

    void initObject() override;
    void releaseObjects() override;
    void openWindow() override;
    ZKSize windowWillResize(ZKSize size) override;
    void windowDidClose() override;
    void handleNotification(ZKNotification* notification) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // -- Places to begin: the volumes, and then the user's

    ZKList* getAllRootPaths();
    ZKFilePath* getRootPath() const { return _rootPath; }
    int32_t getVolumeCount() const;
    void refreshSystemRootPaths();
    /// Takes over what installers have announced, too.
    void loadUserRootPaths();
    void saveUserRootPaths();
    /// The one that is shown, when it is the user's.
    void removeCurrentUserRoot();
    /// When a volume has come or gone.
    void refreshVolumes();

    // -- Sound libraries

    /// What is in it. Null for any other file, and for one that can't be opened.
    ZKFileArchive* getArchiveForSoundbankFile(ZKFilePath* path);
    /// Whether the column with the item's children does.
    bool columnShowsOverviews(ZKObject* item);

    // -- What is selected

    /// Null unless there is just one.
    ZKFilePath* getSingleSelectedPath();
    void selectRootPath(ZKFilePath* root);
    /// Opens the folders on the way from the root to it.
    void selectPath(ZKFilePath* path);
    /// Shows the root that the user has chosen.
    void applyRootPath();
    /// That many folders above the one in which the selection lies.
    void selectSuperpath(int32_t levels);
    void updatePathPullDown();
    /// Shows a file or a folder wherever it is.
    void selectFolderOfPath(ZKFilePath* path);
    void rescanSelectedFolder();
    void forgetCachesAfterExport(ZKFilePath* folder);

    // -- How rows look

    void setShowsOverview(bool showsOverview);
    void syncPopUps();
    /// Draws all rows.
    SXFileBrowserDataField* getPrototypeCell() const { return _prototypeCell; }
    /// At the right edge of the window, for the last column.
    ZKScroller* getScroller() const { return _scroller; }
    float getBrowserRowHeight() const { return _browserRowHeight; }
    /// Rows then get their height at once.
    bool isChangingSelection() const { return _isSelectingPath || _isReloading; }
    void setLastColumnWidth(float width) { _lastColumnWidth = width; }

    // -- Listening. Who plays is the file player of the mixer that is heard.

    enum PlayMode : int32_t {
        PlaysOnce = 0,
        Loops = 1,
        PlaysFolder = 2, ///< goes on with the sounds that follow
    };
    /// The user's part of the selected sound, in seconds or pixels.
    struct SelectedRange {
        SXSoundFileOverView::Range time{-1, 0}; ///< begins at -1 when there is none
        SXSoundFileOverView::Range pixels{-1, 0};
        bool showsNotes = false;
    };
    /// Null without a mixer.
    SXArrangementPlayer* getPreviewPlayer();
    /// Plays it, or stops it when it is heard already. The sender may be the row.
    void playRequested(ZKFilePath* path, ZKObject* sender);
    void setPlayMode(int32_t mode);
    void stopPreview();
    /// Paths of the sounds in the folder of the selected one, or null.
    ZKList* getSequenceForSelection();
    void playTimerFired();
    void overviewDidSelect(SXSoundFileOverView* overView);
    void resetSelectedRange() { _selectedRange = {}; }
    const SelectedRange& getSelectedRange() const { return _selectedRange; }
    /// Whether it is being heard, be it a sound or an arrangement.
    bool isPlayingPath(ZKFilePath* path);

    // -- As data source and delegate

    ZKList* browserChildrenOfItem(ZKBrowser* browser, ZKObject* item) override;
    ZKString* browserTitleOfItem(ZKBrowser* browser, ZKObject* item) override;
    bool browserIsItemExpandable(ZKBrowser* browser, ZKObject* item) override;
    bool browserWriteItemsToPasteboard(ZKBrowser* browser, ZKList* items, ZKPasteboard* pasteboard) override;
    float browserWidthOfColumnForItem(ZKBrowser* browser, ZKObject* item) override;
    void browserColumnWidthDidChange(ZKBrowser* browser, float width, ZKObject* item) override;
    float browserRowHeightForItem(ZKBrowser* browser, ZKObject* item) override;
    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;

private:
    struct NamedAction;
    static const NamedAction* findAction(ZKString* name);
    static const ZKNotificationTable<SXFileBrowserController>& getNotifications();

    // The window, part by part.
    void setUpBrowser(ZKRect frame);
    ZKRef<ZKScrollView> makeRootTable();
    void panesDidResize();
    void setUpActionMenu();
    void setUpControls();
    void setUpDirectionButton(ZKButton* button, bool pointsLeft, ZKString* actionName);
    void startObserving();
    void readPreferences();
    void writePreferences();
    void chooseInitialRoot();

    // Places and the way to them.
    void showRootOfSelectedRow();
    void reloadRootTable();
    void reloadBrowser();
    ZKList* getItemsOnWayTo(ZKFilePath* path);
    void showPath(ZKFilePath* path);
    void selectPathInVolume(ZKFilePath* path, bool prefersInnermost);
    void reselect(ZKFilePath* path);
    void browserSelectionDidChange();

    // Where the user has been.
    void rememberVisit();
    void goToVisitedFolder(int32_t distance);

    // What actions do with the selected file.
    bool canEditDefinition();
    static bool hasNotes(ZKFilePath* path);
    void openSelectedFile();
    void addSelectedFileToArrangement();
    void editSelectedFileDefinition();
    void updateSelectedSXDFile();
    void detectSelectedFolder();
    void changeDisplayMode(int32_t value);
    void changeVolume();
    void analysisDidChange(ZKFilePath* path);

    // Sound libraries.
    void soundbankWasRegistered(ZKObject* soundbank);

    // Listening.
    void playArrangement(SXArrangementPlayer* player, ZKFilePath* path, ZKObject* sender);
    void playSound(SXArrangementPlayer* player, ZKSoundFile* sound, ZKFilePath* path);
    SXSoundFileOverView::Range getRangeToPlay(ZKSoundFile* sound, ZKFilePath* path);
    ZKFilePath* getPlayedPath(SXArrangementPlayer* player);
    void stopPlayer();
    void startPlayTimer();
    void stopPlayTimer();
    void playerDidChooseNextSound();

    // What the UI document holds. Only the first two must be there.
    ZKRef<SXSoundFileBrowser> _browser;
    ZKRef<ZKPullDownButton> _actionPullDown;
    ZKRef<ZKPopUpButton> _showPopUp;
    ZKRef<ZKPopUpButton> _playPopUp;
    ZKRef<ZKSlider> _volumeSlider;
    ZKRef<ZKPullDownButton> _recentPullDown;
    ZKRef<ZKPullDownButton> _pathPullDown;
    ZKRef<ZKButton> _backwardButton;
    ZKRef<ZKButton> _forewardButton;

    ZKRef<ZKSplitView> _splitView;
    ZKRef<SXFileBrowserRootTableView> _rootTableView;
    ZKRef<ZKScroller> _scroller;
    ZKRef<SXFileBrowserDataField> _prototypeCell;
    ZKRef<SXFileBrowserOverView> _prototypeOverView;
    float _browserRowHeight = 18;
    float _lastColumnWidth = 300;
    bool _showsOverview = false;

    ZKRef<ZKList> _systemRootPaths;
    ZKRef<ZKList> _userRootPaths;
    ZKRef<ZKFilePath> _rootPath; ///< of one of the two lists
    ZKRef<ZKList> _selectedPaths;
    ZKRef<ZKDictionary> _columnWidths; ///< by posix path
    ZKRef<ZKList> _failedSoundbankFiles;
    ZKRef<ZKDictionary> _soundbankArchives; ///< by the library's path
    bool _isSelectingPath = false;
    bool _isReloading = false;
    SXVolumeWatch _volumeWatch;

    SXVisitedFolders _visitedFolders;
    bool _isReturning = false; ///< to one of them

    SelectedRange _selectedRange;
    int32_t _playMode = PlaysOnce;
    ZKRef<ZKTimer> _playTimer; ///< lets the play cursor move
};
