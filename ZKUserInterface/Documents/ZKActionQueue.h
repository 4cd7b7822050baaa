#pragma once

#include "ZKFoundation/Text/ZKString.h"
#include "ZKUserInterface/Documents/ZKDocumentsOfScript.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <functional>

/// Performs the actions of a script, a property list, as if the user had chosen them one after the other.
///
///     <key>actions</key>  <array> <dict> <key>action</key> <string>ZKSaveDocument</string> </dict> ... </array>
///
/// What else an entry holds goes into the user information of its action. What the entries of "defaults" hold goes into
/// that of every action of their name, unless it says otherwise. One queue runs at a time: a script that has opened
/// another one goes on when that has ended.
class ZKActionQueue : public ZKObject {
    ZK_OBJECT(ZKActionQueue, ZKObject)
public:
    /// Null when no script runs. It is retained, also while it waits.
    static ZKActionQueue* getRunningQueue();
    /// What belongs together: where a script runs again while it lives, for another document, it adds to its log. One
    /// that begins while a script waits for the user goes on with the logs of that one.
    class Batch {
    public:
        Batch();
        ~Batch();
        Batch(const Batch&) = delete;
        Batch& operator=(const Batch&) = delete;
    };

    /// The innermost script that isn't waiting: what happens now is its doing. Null where all wait, and the user acts.
    static ZKActionQueue* getActingQueue();
    /// Said by an action that comes to nothing, as its user cancels it or a file is refused: the next ones would change
    /// or close another document than the script means. Nothing happens where the user himself has chosen the action.
    static void endScriptOfAction(ZKString* reason);
    /// The one that the present action of a script means, or null.
    static ZKDocument* getDocumentOfAction();
    /// To be called for each one that is opened, or shown as it was open already.
    static void noteOpenedDocument(ZKDocument* document);
    /// Said by an action that leaves out the document it should bring, as that was made before: the next ones are meant
    /// for it, and not for what is in front.
    static void leaveOutDocumentOfAction();
    /// To be called where the user stays although a script has quit: nothing more happens by itself.
    static void endAll();

    /// Empty; its log lies beside the script.
    static ZKRef<ZKActionQueue> createForScript(ZKFilePath* path);
    /// Raises ScriptingException for a file that is no script.
    void readScript(ZKFilePath* path);
    /// Goes on until the end, or until an action waits for the user; who has waited calls it again.
    void run();
    void performNextAction();
    void stop();
    /// Ends before all is done, and tells why in the log. So do the scripts that have run this one, and count on it.
    /// The program ends with 1 then: it may have been started for the script, by somebody who goes on only after a
    /// success.
    void fail(ZKString* reason);
    /// Tells in the log what could not be done, and goes on. The program ends with 1, too.
    void logFailure(ZKString* reason);
    /// To be called when the program ends at once, by another hand than the script's.
    void failWithProgram();
    /// To be called whenever the program ends: the script that does it may have been run by others, which go on later.
    void failCallersWithProgram();
    /// Also while it waits.
    bool isRunning() const { return _state != Ended; }
    /// For the user, or for a script that it has run, and which waits for him.
    bool isWaiting() const { return _state == WaitsForUser || _state == WaitsForScript; }
    /// Whether more follows the current action than the end of the program.
    bool hasWorkLeft() const;
    ZKList* getActions() const;
    ZKAction* getCurrentAction() const;
    /// Whether it saves what the user edits now: before it opens, closes or lets him edit another document.
    bool isToSaveNext();
    /// What an application lets its scripts set. To be given when this one runs another, which may set it, too.
    void keepSettings(std::function<void()> takeBack) { _takeBackSettings = std::move(takeBack); }
    /// Said by an action that the next one must wait for.
    void markCurrentActionRunsModal();

    void setLogFilePath(ZKFilePath* path) { _logFilePath = path; }
    /// One line, formatted like ZKString::createWithFormat.
    template <class... Arguments>
    void log(const char* format, const Arguments&... arguments) {
        logText(ZKString::createWithFormat(format, arguments...));
    }
    /// The same into the log of the running script. Nothing happens without one.
    template <class... Arguments>
    static void logForScript(const char* format, const Arguments&... arguments) {
        if (ZKActionQueue* queue = getRunningQueue())
            queue->log(format, arguments...);
    }

private:
    enum State { Ended, Acts, WaitsForUser, WaitsForScript };

    void runNextAction();
    void logSkippedAction(const char* format);
    void failForClosedDocument();
    State getStateAfterAction() const;
    void continueCaller();
    void logText(ZKString* text);

    ZKRef<ZKActionQueue> _caller; ///< in the midst of the action that has run this one
    ZKRef<ZKList> _actions;
    int32_t _currentIndex = -1;
    State _state = Ended;
    ZKDocumentsOfScript _documents;
    bool _hasLoggedSkippedAction = false;
    bool _hasUserAnswered = false; ///< and may still be there
    std::function<void()> _takeBackSettings;
    ZKRef<ZKFilePath> _logFilePath;
};
