#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

/// A controller whose view has a window of its own. It does nothing more than a view controller, but can be told from
/// one.
class ZKWindowController : public ZKViewController {
    ZK_OBJECT(ZKWindowController, ZKViewController)
};
