/*
 * Finds a tool's action in its user info, and keeps subtools that are tools of the same type with
 * an image, tool tip and user info of their own.
 */
#include "ZKUserInterface/Controls/ZKToolBoxTool.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

ZK_DESCRIBE(ZKToolBoxTool);

ZKAction* ZKToolBoxTool::getAction() const {
    return _userInfo ? _userInfo->getObjectForKey<ZKAction>("action"_zk) : nullptr;
}

void ZKToolBoxTool::addSubtool(ZKImage* image, ZKString* toolTip, ZKDictionary* userInfo) {
    const ZKRef<ZKToolBoxTool> tool = ZKNew<ZKToolBoxTool>();
    tool->setImage(image);
    tool->setToolTip(toolTip);
    tool->setUserInfo(userInfo);
    _subtools.add(tool);
}

ZKToolBoxTool* ZKToolBoxTool::getSubtoolAtIndex(int32_t index) const {
    // An index of -1, which stands for no subtool elsewhere, must be caught before this call.
    ZKAssert(index >= 0);
    ZKAssert(index < _subtools->getCount());
    return _subtools[index];
}
