#pragma once

#include "ZKUserInterface/Preferences/ZKObjectListPrefCtrl.h"

class SXDetectSoundfileParameters;

/// The sets of parameters for the detection of notes. The user chooses one of them, or leaves it to the detection.
class SXDetectParametersPrefCtrl : public ZKObjectListPrefCtrl {
    ZK_OBJECT(SXDetectParametersPrefCtrl, ZKObjectListPrefCtrl)
public:
    ZKSize getSizeForWidth(float width, float height) override { return {width, 252}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void performAction(ZKAction* action) override;

protected:
    Wording getWording() const override;
    ZKList* getObjects() override;
    ZKString* getTitleOfObject(ZKObject* object) override;
    bool isObjectMarked(ZKObject* object) override;
    ZKRef<ZKButton> createMark() override;
    ZKString* getMarkActionName() override;
    ZKList* getFileClassnames() override;

    void createObject(int32_t kind) override;
    void addObject(ZKObject* object) override;
    void removeObject(ZKObject* object) override;
    void editObject(ZKObject* object) override;
    void markObject(ZKObject* object) override;

private:
    /// Null leaves it to the detection.
    void choose(SXDetectSoundfileParameters* set);

    ZKRef<ZKButton> _autodetectButton;
};
