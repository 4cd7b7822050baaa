#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Stands in a UI document for a view of a class that the designer doesn't know, and shows its name. Whoever hears
/// "ZKUIDWillShowTitleForObjectNotification" may put another "title" into its user info.
class ZKUIDCustomView : public ZKView {
    ZK_OBJECT(ZKUIDCustomView, ZKView)
public:
    void drawRect(ZKRect rect) override;
};
