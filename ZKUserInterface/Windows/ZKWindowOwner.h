#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What a window's controller asks of the document that it belongs to. Every document is a responder too.
class ZKWindowOwner {
public:
    /// May ask the user whether to save first.
    virtual bool shouldCloseWindowController(ZKViewController* controller) = 0;
    virtual void removeWindowController(ZKViewController* controller) = 0;
    virtual void windowControllerDidClose(ZKViewController* controller) = 0;
    virtual void activateUndoManager() = 0;
    virtual void deactivateUndoManager() = 0;
    virtual ZKEditingContext* getEditingContext() = 0;

protected:
    ~ZKWindowOwner() = default;
};
