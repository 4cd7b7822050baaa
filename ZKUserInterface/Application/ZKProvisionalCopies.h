#pragma once

#include "Platform/FileVersion.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <map>
#include <optional>

/// Copies of unsaved documents, for a process that may be killed before their user has said what becomes of them.
class ZKProvisionalCopies {
public:
    /// To be called whenever something may have happened: each document that is edited gets a copy as soon as it can,
    /// and those of others go. True when there are other ones than before.
    bool follow(ZKApplication* application, bool (*canKeepCopyNow)(ZKDocument*));
    void remove();
    /// What the next start tells of them, should the process be killed.
    ZKList* createSentences() const;

private:
    using Version = std::optional<platform::FileVersion>; ///< nothing for no file

    struct Copy {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKString> sentence;
        std::optional<uint64_t> state; ///< of the document, when it was written
        double restEnd = 0;            ///< until then it may be older than the document
        Version version;               ///< as it was written
        Version findVersion() const;
        bool isThere() const;
        void write(ZKDocument* document);
        void remove() const;
    };
    std::map<ZKDocument*, Copy> _copies; ///< of documents that may have been closed
};
