#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"

/// Lets the user choose a file or a folder.
class ZKFilePathPrefCtrl : public ZKPreferenceController {
    ZK_OBJECT(ZKFilePathPrefCtrl, ZKPreferenceController)
public:
    /// Whether he can take the choice back.
    void setResettable(bool isResettable) { _isResettable = isResettable; }
    /// Without types he chooses a folder.
    void setFileTypes(ZKList* fileTypes) { _fileTypes = fileTypes; }
    void setUsesSavePanel(bool usesSavePanel) { _usesSavePanel = usesSavePanel; }

    ZKSize getSizeForWidth(float width, float height) override { return {width, 34}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override;
    void performAction(ZKAction* action) override;

private:
    ZKFilePath* choosePath();

    ZKRef<ZKButton> _setButton;
    ZKRef<ZKTextField> _pathField;
    bool _isResettable = true;
    ZKRef<ZKList> _fileTypes;
    bool _usesSavePanel = false;
};
