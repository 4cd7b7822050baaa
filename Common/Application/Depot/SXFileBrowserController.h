#pragma once

#include "Common/Application/Depot/SXDepotLibraries.h"
#include "Common/Application/Depot/SXDepotPlaces.h"
#include "Common/Application/Depot/SXDepotPreview.h"
#include "Common/Application/Depot/SXVisitedFolders.h"
#include "Common/Application/Depot/SXVolumeWatch.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Tables/ZKBrowserDataSource.h"

class SXFileBrowserDataField;
class SXFileBrowserOverView;
class SXFileBrowserRootTableView;
class SXSoundFileBrowser;
template <class Object>
class ZKNotificationTable;

/// The Tune Depot, the window in which the user finds sounds and arrangements, listens to them, and opens them or drags
/// them into a song. At the left are the places where he begins: volumes, and folders of his own. A sound library opens
/// there like a folder.
///
/// There is one for the whole application, also while its window is closed.
class SXFileBrowserController : public ZKWindowController, public ZKBrowserDataSource {
    ZK_OBJECT(SXFileBrowserController, ZKWindowController)
public:
    /// Made when it is first asked for.
    static SXFileBrowserController* getSharedController();
    /// Null as long as nobody has asked for it.
    static SXFileBrowserController* getExistingController();

    void initObject() override;
    void releaseObjects() override;
    void openWindow() override;
    void showWindow() override;
    ZKSize windowWillResize(ZKSize size) override;
    void windowDidClose() override;
    void handleNotification(ZKNotification* notification) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // -- What is selected

    SXDepotPlaces* getPlaces() const { return _places; }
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
    /// The user's folder that is shown is no longer among the places.
    void removeCurrentUserRoot();
    void refreshVolumes();
    /// Another one may lie at the same place now.
    void volumeDidComeOrGo(ZKFilePath* volume);
    void rescanSelectedFolder();
    void forgetCachesAfterExport(ZKFilePath* folder);

    // -- Listening

    SXDepotPreview& getPreview() { return _preview; }
    /// As a fader's position.
    float getVolume() const;
    /// Null before the window is open.
    SXSoundFileBrowser* getBrowser() const { return _browser; }

    // -- How rows look

    /// Whether the column with the item's children shows what sounds look like.
    bool columnShowsOverviews(ZKObject* item);
    /// Whether that is their notes, where they have some.
    bool showsNotes() const;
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

    // -- As data source of the columns

    ZKList* browserChildrenOfItem(ZKBrowser* browser, ZKObject* item) override;
    ZKString* browserTitleOfItem(ZKBrowser* browser, ZKObject* item) override;
    bool browserIsItemExpandable(ZKBrowser* browser, ZKObject* item) override;
    bool browserWriteItemsToPasteboard(ZKBrowser* browser, ZKList* items, ZKPasteboard* pasteboard) override;
    float browserWidthOfColumnForItem(ZKBrowser* browser, ZKObject* item) override;
    void browserColumnWidthDidChange(ZKBrowser* browser, float width, ZKObject* item) override;
    float browserRowHeightForItem(ZKBrowser* browser, ZKObject* item) override;

private:
    static const ZKActionTable<SXFileBrowserController>& getActions();
    static const ZKNotificationTable<SXFileBrowserController>& getNotifications();

    // The window, part by part.
    void setUpBrowser(ZKRect frame);
    ZKRef<ZKScrollView> makeRootTable();
    void panesDidResize();
    void setUpActionMenu();
    void setUpControls();
    void setUpDirectionButton(ZKButton* button, ZKString* actionName);
    void drawDirections();
    void startObserving();
    void readPreferences();
    void writePreferences();
    void chooseInitialRoot();

    // Places and the way to them.
    void showRootOfSelectedRow();
    void reloadBrowser();
    ZKList* getItemsOnWayTo(ZKFilePath* path);
    void showPath(ZKFilePath* path);
    void selectPathInVolume(ZKFilePath* path, bool prefersInnermost);
    void reselect(ZKFilePath* path);
    void userDidSelect();
    void browserSelectionDidChange();

    // Where the user has been.
    void rememberVisit();
    void goToVisitedFolder(int32_t distance);

    // What actions do with the selected file.
    bool canEditDefinition();
    void openSelectedFile();
    void addSelectedFileToArrangement();
    void editSelectedFileDefinition();
    void updateSelectedSXDFile();
    void detectSelectedFolder();
    void changeDisplayMode(int32_t value);
    void analysisDidChange(ZKFilePath* path);
    void soundbankWasRegistered(ZKObject* soundbank);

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

    ZKRef<SXDepotPlaces> _places;
    SXDepotLibraries _libraries;
    SXDepotPreview _preview{*this};
    ZKRef<ZKFilePath> _rootPath; ///< one of the places
    ZKRef<ZKList> _selectedPaths;
    ZKRef<ZKDictionary> _columnWidths; ///< by posix path
    bool _isSelectingPath = false;
    bool _isReloading = false;
    SXVolumeWatch _volumeWatch;

    SXVisitedFolders _visitedFolders;
    bool _isReturning = false; ///< to one of them
};
