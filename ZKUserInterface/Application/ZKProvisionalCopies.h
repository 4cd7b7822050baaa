#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <map>
#include <optional>

/// Copies of unsaved documents, while their user is still to say what becomes of them and the process may be killed
/// before.
class ZKProvisionalCopies {
public:
    /// To be called whenever something may have happened: each document that is edited gets a copy, and those of others
    /// go. True when there are other ones than before.
    bool follow(ZKApplication* application);
    void remove();
    /// What the next start tells of them, should the process be killed.
    ZKList* createSentences() const;

private:
    struct Copy {
        ZKRef<ZKFilePath> path;
        ZKRef<ZKString> sentence;
        std::optional<uint64_t> state; ///< of the document, when it was written
        double restEnd = 0;            ///< until then it may be older than the document
        void write(ZKDocument* document);
        void remove() const;
    };
    std::map<ZKDocument*, Copy> _copies; ///< of documents that may have been closed
};
