#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// The documents that a script works on: the one in front when it begins, then whatever its actions bring there, and
/// also what it has left out, until it would be closed. What it leaves to the user, who closes it, is none of them: it
/// goes on with the one before.
class ZKDocumentsOfScript {
public:
    /// What an action does with documents. To finish one is to save or to close it.
    enum Use { None, Opens, WorksOn, Finishes };

    /// To be called before each action. The script's own are those that it has opened or worked on.
    void prepareFor(Use use);
    /// To be called when the script begins, and after each of its actions.
    void followActions();
    /// Brings the last one to the front again. To be called after the user could go to others.
    void comeBack();
    /// Of a script that this one has run and waited for. What this one has opened meanwhile remains the last.
    void takeOver(const ZKDocumentsOfScript& others);
    /// To be called in place of an action that would bring another one to the front: the next ones are meant for that.
    void leaveOut();
    /// To be called in place of an action that would close that one.
    void closeLeftOut();
    /// The next document that comes to the front is one of the script's own, too.
    void mayOpenMore() { _isOpening = true; }
    /// To be called where the script lets the user edit something, which he closes himself.
    void userEdits();
    void willClose();
    bool isLeftOut() const { return !_places.empty() && !_places.back().window; }
    /// Whether the user has closed the last one: what is in front is his.
    bool isLost() const { return _isLost; }
    /// Whether to save and to close are meant for what the user has closed already, as the last one is only his.
    bool isFinished() const { return _hasUserEdited && (_places.empty() || !_places.back().isOwn); }

    /// Whether the script has closed its own document, though it may have meant what the user had closed already: what
    /// is in front is his.
    bool hasClosedTooMuch() const { return _hasClosedBeforeEdit && (_places.empty() || !_places.back().isOwn); }

private:
    struct Place {
        ZKRef<ZKWindow> window;     ///< null where it was left out
        ZKRef<ZKDocument> document; ///< it may have other windows
        bool isOwn = false;
        bool isBelowEdit = false; ///< it was there when the user was to edit something
    };
    static ZKWindow* findWindow(const Place& place);

    std::vector<Place> _places;  ///< the present one last
    ZKRef<ZKWindow> _lastWindow; ///< that was in front when the script last looked
    bool _isOpening = false;
    bool _isLost = false;
    bool _hasUserEdited = false;
    bool _hasClosedBeforeEdit = false;
};
