#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <map>
#include <optional>

/// Copies of unsaved documents, for a process that may be killed before their user has said what becomes of them.
class ZKProvisionalCopies {
public:
    /// To be called whenever something may have happened: the copies are renewed, and those of documents that are saved
    /// go. With new ones, each document that is edited gets one. True when something has changed.
    bool follow(ZKApplication* application, bool withNewOnes);
    void remove();
    /// For when the user can't be asked any more. Answers the copy, which is not removed any more, or null where none
    /// can be kept.
    ZKRef<ZKFilePath> keepForGood(ZKDocument* document);
    /// What the next start tells of them, should the process be killed.
    ZKList* createSentences() const;

private:
    using Version = std::optional<platform::FileVersion>; ///< nothing for no file

    struct Copy {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKString> sentence;
        std::optional<uint64_t> state; ///< of the document when it was written, nothing if that has failed
        double restEnd = 0;            ///< until then it may be older than the document
        Version version;               ///< as it was written
        bool isThere() const;
        bool wasTidiedAway() const;
        bool isPresent(ZKDocument* document) const;
        void write(ZKDocument* document);
        void remove() const;
    };
    void updateClock();

    std::map<ZKDocument*, Copy> _copies; ///< of documents that may have been closed
    bool _isFollowing = false;
    int32_t _clock = 0; ///< wakes the loop while there are some
};
