#pragma once

#include "ZKFoundation/ZKFoundation.h"

#include <optional>
#include <vector>

class SXArrangementDocument;
class ZKApplication;

/// The recordings that no song has in its file yet. Whoever loses his song is told where they are.
class SXUnsavedTakes {
public:
    /// Names those that are running, and writes what the main thread has not come to write: that is still in memory.
    static void keepRunning(ZKApplication* application, ZKList* sentences);

    /// To be called whenever something may have happened. True when there are other ones than before.
    bool follow(ZKApplication* application);
    /// What the next start tells of them, should the program be killed.
    ZKList* createSentences() const;

private:
    enum class State { Running, Unsaved, Undone };
    struct Take {
        const SXArrangementDocument* song; ///< which may have been closed
        ZKRef<ZKFilePath> path;
        State state;
        bool operator==(const Take&) const = default;
    };
    static std::vector<Take> findRunning(ZKApplication* application);
    /// Of one that has ended. Nothing once it is saved or discarded.
    static std::optional<State> findState(const Take& take, ZKApplication* application);

    std::vector<Take> _takes;
};
