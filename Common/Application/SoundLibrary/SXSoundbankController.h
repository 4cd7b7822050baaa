#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

class SXSoundbank;

/// The window with the user's sound libraries. He adds one by dropping its file there.
class SXSoundbankController : public ZKViewController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(SXSoundbankController, ZKViewController)
public:
    static SXSoundbankController* getSharedController();

    /// Does nothing for a file that is no library.
    void addSoundbank(ZKFilePath* path);
    /// In the list, which it comes into when it is new.
    void showSoundbankAtPath(ZKFilePath* path);
    /// For a library that the user opens elsewhere: one of the list that is gone from its place has its file there from
    /// now on, another one is shown there unless the user has the list before him.
    void openSoundbankFile(ZKFilePath* path);

    // What its buttons do with the selected library.
    void openProductWebSite(ZKAction* action);
    void openSoundbankInTuneDepot(ZKAction* action);

    void loadView() override;
    void openWindow() override;
    void showWindow() override;
    void windowDidClose() override;
    void breakResponderChain() override;
    bool validateAction(ZKString* actionName) override;

    int32_t dragEntered(ZKDraggingInfo* info) override;
    int32_t dragUpdated(ZKDraggingInfo* info) override;
    void dragExited(ZKDraggingInfo* info) override;
    bool prepareDrop(ZKDraggingInfo* info) override;
    bool performDrop(ZKDraggingInfo* info) override;

    bool displayGroupShouldRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;
    void displayGroupDidRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;

private:
    SXSoundbank* getSelectedSoundbank();
    void showCatalogue();
    static void refresh(void* controller);

    ZKRef<ZKDisplayGroup> _displayGroup;
    ZKRef<ZKTimer> _refreshTimer; ///< while the window is open
};
