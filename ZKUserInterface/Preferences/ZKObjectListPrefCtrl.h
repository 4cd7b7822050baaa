#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"

/// A page of the preferences with a list of things that the user has made, each with a mark and a title. The menu
/// "Options" adds, removes and edits them, and keeps single ones in files.
///
/// A subclass knows the things.
class ZKObjectListPrefCtrl : public ZKPreferenceController, public ZKTableViewDataSource {
    ZK_OBJECT(ZKObjectListPrefCtrl, ZKPreferenceController)
public:
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void performAction(ZKAction* action) override;

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;

protected:
    struct Wording {
        const char* table = nullptr; ///< of the translations
        const char* importFailure = nullptr;
        const char* exportFailure = nullptr; ///< with a place for the reason
    };
    virtual Wording getWording() const { return {}; }

    // -- The things

    virtual ZKList* getObjects() { return nullptr; }
    virtual ZKString* getTitleOfObject(ZKObject* object) { return nullptr; }
    virtual bool isObjectMarked(ZKObject* object) { return false; }
    /// The box in front of the titles, and what it sends.
    virtual ZKRef<ZKButton> createMark() { return nullptr; }
    virtual ZKString* getMarkActionName() { return nullptr; }

    /// What can be added. Without kinds there is one.
    virtual ZKList* getTitlesOfKinds() { return nullptr; }
    /// The classes that a file may hold: that of the things, and those of their parts.
    virtual ZKList* getFileClassnames() { return nullptr; }

    // -- What the user does with them

    virtual void createObject(int32_t kind) {}
    virtual void addObject(ZKObject* object) {}
    virtual void removeObject(ZKObject* object) {}
    virtual void editObject(ZKObject* object) {}
    virtual void markObject(ZKObject* object) {}

    /// Null without a selection.
    ZKObject* getSelectedObject();

private:
    void createTable(ZKRect frame);
    void createOptionsButton();
    void importObject();
    void exportObject(ZKObject* object);

    ZKRef<ZKTableView> _tableView;
    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKTableColumn> _titleColumn;
    ZKRef<ZKTableColumn> _markColumn;
    ZKRef<ZKPullDownButton> _optionsButton;
};
