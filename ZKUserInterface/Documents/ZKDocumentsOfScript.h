#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// The documents that a script works on: the one in front when it begins, then whatever its actions bring there. Where
/// the user has closed the last one while the script waited for him, it goes on with the one before.
class ZKDocumentsOfScript {
public:
    /// To be called when the script begins, and after each of its actions.
    void followActions();
    /// Brings the last one to the front again. To be called after the user could go to others.
    void comeBack();
    /// Of a script that this one has run and waited for. What this one has opened meanwhile remains the last.
    void takeOver(const ZKDocumentsOfScript& others);
    /// Whether the user has closed all that there were: what is in front is his.
    bool areClosed() const;

private:
    struct Place {
        ZKRef<ZKWindow> window;
        ZKRef<ZKDocument> document; ///< it may have other windows; or null
    };
    static ZKWindow* findWindow(const Place& place);
    void forgetClosed();

    std::vector<Place> _places;  ///< the present one last
    ZKRef<ZKWindow> _mainWindow; ///< when the script last looked
};
