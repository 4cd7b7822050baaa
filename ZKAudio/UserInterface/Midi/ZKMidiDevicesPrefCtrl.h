#pragma once

#include "ZKUserInterface/Preferences/ZKObjectListPrefCtrl.h"

/// The user's MIDI controllers and control surfaces, and which of them are in use. A double click opens the window in
/// which one is set up.
class ZKMidiDevicesPrefCtrl : public ZKObjectListPrefCtrl {
    ZK_OBJECT(ZKMidiDevicesPrefCtrl, ZKObjectListPrefCtrl)
public:
    /// A kind that the user can add.
    void addDeviceClass(ZKString* classname, ZKString* title);

    void initObject() override;
    ZKSize getSizeForWidth(float width, float height) override { return {width, 226}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void handleNotification(ZKNotification* notification) override;

protected:
    Wording getWording() const override;
    ZKList* getObjects() override;
    ZKString* getTitleOfObject(ZKObject* object) override;
    bool isObjectMarked(ZKObject* object) override;
    ZKRef<ZKButton> createMark() override;
    ZKString* getMarkActionName() override;
    ZKList* getTitlesOfKinds() override { return _kindTitles; }
    ZKList* getFileClassnames() override;

    void createObject(int32_t kind) override;
    void addObject(ZKObject* object) override;
    void removeObject(ZKObject* object) override;
    void editObject(ZKObject* object) override;
    void markObject(ZKObject* object) override;

private:
    // Of the kinds, in the order in which they were added.
    ZKRef<ZKList> _deviceClasses;
    ZKRef<ZKList> _kindTitles;
};
