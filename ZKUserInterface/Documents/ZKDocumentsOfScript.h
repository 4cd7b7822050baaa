#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// The documents that a script works on: the one in front when it begins, then whatever its actions bring there. What
/// it leaves to the user, who closes it, is none of them: it goes on with the one before.
class ZKDocumentsOfScript {
public:
    /// To be called when the script begins, and after each of its actions.
    void followActions();
    /// Brings the last one to the front again. To be called after the user could go to others.
    void comeBack();
    /// Of a script that this one has run and waited for. What this one has opened meanwhile remains the last.
    void takeOver(const ZKDocumentsOfScript& others);
    /// To be called in place of an action that would bring another one to the front: the next ones are meant for that.
    void leaveOut();
    /// Whether the last one was left out, and in front is what was open then.
    bool isLeftOut() const { return _isLeftOut; }
    /// Whether the user has closed the last one, or it was left out: what is in front is his.
    bool isLost() const { return _isLost || _isLeftOut; }

private:
    struct Place {
        ZKRef<ZKWindow> window;
        ZKRef<ZKDocument> document; ///< it may have other windows
    };
    static ZKWindow* findWindow(const Place& place);

    std::vector<Place> _places;  ///< the present one last
    ZKRef<ZKWindow> _lastWindow; ///< that was in front when the script last looked
    bool _isLost = false;
    bool _isLeftOut = false;
    ZKRef<ZKList> _windowsBeside; ///< that were open when one was left out
};
