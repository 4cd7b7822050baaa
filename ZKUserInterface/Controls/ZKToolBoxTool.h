#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// One tool of a tool box. It may stand for several, its subtools, which drop down below it.
class ZKToolBoxTool : public ZKObject {
    ZK_OBJECT(ZKToolBoxTool, ZKObject)
public:
    void setImage(ZKImage* image) { _image = image; }
    ZKImage* getImage() const { return _image; }
    void setToolTip(ZKString* toolTip) { _toolTip = toolTip; }
    ZKString* getToolTip() const { return _toolTip; }
    /// Holds the ZKAction that the tool sends under "action".
    void setUserInfo(ZKDictionary* userInfo) { _userInfo = userInfo; }
    ZKDictionary* getUserInfo() const { return _userInfo; }
    /// Null for a tool that only can be chosen.
    ZKAction* getAction() const;
    /// Who changes it posts "ZKToolBoxToolChangedStateNotification".
    void setEnabled(bool isEnabled) { _isEnabled = isEnabled; }
    bool isEnabled() const { return _isEnabled; }

    void addSubtool(ZKImage* image, ZKString* toolTip, ZKDictionary* userInfo);
    int32_t getSubtoolCount() const { return _subtools.getCount(); }
    ZKToolBoxTool* getSubtoolAtIndex(int32_t index) const;

private:
    ZKRef<ZKImage> _image;
    ZKListOf<ZKToolBoxTool> _subtools;
    ZKRef<ZKDictionary> _userInfo;
    ZKRef<ZKString> _toolTip;
    bool _isEnabled = true;
};
