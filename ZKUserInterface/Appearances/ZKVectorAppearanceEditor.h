#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class ZKVectorAppearance;

/// Lets the user change the colours and lengths of a vector appearance and save it as a folder. Its controls come from
/// the UI document of its name, whose display group holds the appearance.
class ZKVectorAppearanceEditor : public ZKViewController {
    ZK_OBJECT(ZKVectorAppearanceEditor, ZKViewController)
public:
    /// Raises ZKNotImplementedException: there is no window for it yet.
    void editAppearance(ZKVectorAppearance* appearance);
    void loadView() override;
    void saveAs(ZKAction* action);

private:
    ZKRef<ZKDisplayGroup> _displayGroup;
};
