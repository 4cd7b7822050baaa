#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>
#include <vector>

/// What a command of a script does with documents.
enum class ZKUseOfDocuments : uint8_t {
    None,
    LetsEdit,  ///< the user edits and closes a recording that the command opens for him
    Opens,     ///< or makes a new one
    Begins,    ///< makes one for files, which go there whatever is in front
    Adds,      ///< a file
    HandsOver, ///< lets the user edit and close what the files were added to
    WorksOn,
    Saves,
    Closes,
    ClosesWindow ///< of a document that may have others
};

/// Which document a command of a script means.
///
/// What the script opens lies on top of a stack until the script closes it, also where it was left out, as it was made
/// before, or handed to the user. A command means the top one, and a file the last one that was begun for files; it is
/// skipped where that was left out or handed over, and ends the script where the user has closed it. Once the script
/// has opened one, or the user has edited a recording, to save and to close are only for what the script has opened, or
/// had worked on before.
class ZKDocumentsOfScript {
public:
    using Use = ZKUseOfDocuments;
    enum class Answer { Perform, Skip, SkipAsHandedOver, SkipAsOfUser, End };

    /// To be called before each command.
    Answer prepareFor(Use use);
    /// Whether what is saved next is one of its own, and not what the user edits.
    bool hasOwnToSave();
    /// The one that the present command means, or null.
    ZKDocument* getMeant() const { return _meant; }
    /// To be called when the script begins, and after each of its commands.
    void followCommand();
    /// To be called for each one that the present command opens, or shows as it was open already.
    void noteOpened(ZKDocument* document);
    /// To be called by a command in place of opening one, as that was made before.
    void leaveOut();
    /// To be called after the script has waited for the user.
    void noteClosedByUser() { noteClosed(State::Lost); }

    /// For a script that the present command runs.
    ZKDocumentsOfScript lend();
    /// What the command has opened meanwhile remains the last.
    void takeBack(const ZKDocumentsOfScript& lent);

private:
    enum class State {
        Open,
        LeftOut,    ///< until the script closes it as a whole
        HandedOver, ///< the same
        Lost,       ///< closed too early
        Closed      ///< by the script. It stays where it was for files: the next ones are for none of the user's.
    };
    struct Place {
        State state = State::Open;
        bool isOwn = false;      ///< the script has opened it, or worked on it
        bool isBorrowed = false; ///< worked on only once the script had opened others
        bool isForFiles = false;
        bool isOlderThanEdit = false; ///< the user has edited a recording since
        ZKRef<ZKDocument> document;   ///< while it is open
    };
    Place* findMeant(Use use);
    Answer answer(Use use, const Place* place) const;
    void turnTo(Place& place);
    void noteEdit();
    /// Answers whether there is any.
    bool noteClosed(State state);
    void takeOffClosed();
    void add(Place place);

    std::vector<Place> _places;
    bool _hasUserEdited = false; ///< a recording
    bool _hasOpened = false;     ///< a document of its own, or handed one over
    ZKRef<ZKDocument> _meant;
    Use _use = Use::None;
    ZKRef<ZKWindow> _formerWindow; ///< in front before the command
};
