#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

/// Which document a command of a script means: the last one on a stack that begins with the one in front, and on which
/// the script puts what it opens, until it closes that. What was left out or closed by the user keeps its place there,
/// so that no command comes to a document of his own instead.
class ZKDocumentsOfScript {
public:
    /// What a command does with documents.
    enum Use {
        None,
        LetsEdit,  ///< the user edits and closes something that the command opens for him
        Opens,     ///< or makes a new one
        Begins,    ///< makes one for files, which go there whatever is in front
        Adds,      ///< a file
        HandsOver, ///< lets the user edit and close what the files were added to
        WorksOn,
        Saves,
        Closes
    };
    enum Answer { Perform, LeaveOut, End };

    /// To be called before each command. It is left out where it has nothing left to do, and ends the script where its
    /// document is gone.
    Answer prepareFor(Use use);
    /// The one that the present command means, or null.
    ZKDocument* getMeant() const { return _meant; }
    /// To be called when the script begins, and after each of its commands.
    void followCommand();
    /// To be called by a command in place of opening one, as that was made before.
    void leaveOut();
    /// To be called after the script has waited for the user.
    void noteClosed();

    /// For a script that the present command runs.
    ZKDocumentsOfScript lend();
    /// What the command has opened meanwhile remains the last.
    void takeBack(const ZKDocumentsOfScript& lent);

private:
    enum State {
        Open,
        LeftOut,
        Closed, ///< too early
        // The script goes on with the one before:
        Done,  ///< closed in its time
        Edited ///< by the user, who may also have closed it already
    };
    struct Place {
        State state = Open;
        bool isOwn = false;   ///< the script has opened it, or worked on it
        bool isBegun = false; ///< for files
        ZKRef<ZKDocument> document;
        ZKRef<ZKWindow> window; ///< the document may have others
    };
    static ZKWindow* findWindow(const Place& place);
    static bool isGone(const Place& place) { return place.state == Open && !findWindow(place); }
    bool hasUserEdited() const;
    Place* find(Use use);
    Answer answer(Use use, const Place* place) const;
    void add(Place place);
    /// Answers whether the command has closed any.
    bool takeOffClosed();

    std::vector<Place> _places;
    ZKRef<ZKDocument> _meant;
    Use _use = None;
    ZKRef<ZKWindow> _formerWindow; ///< in front before the command
};
