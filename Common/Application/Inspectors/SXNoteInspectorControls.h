#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Views/ZKView.h"

// For the sources of inspectors: how they make controls of any class.

template <class Control>
ZKRef<Control> SXNoteInspector::addControl(ZKRect frame, ZKString* toolTip, const char* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setToolTip(toolTip);
    control->setActionName(ZKString::createStaticWithConstCString(actionName));
    control->setResponder(this);
    getView()->addSubview(control);
    return control;
}
