#include "ZKUserInterface/Application/ZKProvisionalCopies.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

namespace {

/// Another one after each step of the user.
uint64_t getState(ZKDocument* document) {
    ZKUndoManager* undoManager = document->getUndoManager();
    const ZKUndoStackFrame* lastStep = undoManager ? undoManager->getLastUndoFrame() : nullptr;
    return lastStep ? lastStep->getDocumentState() : 0;
}

} // namespace

bool ZKProvisionalCopies::follow(ZKApplication* application, bool (*canKeepCopyNow)(ZKDocument*)) {
    const ZKRef<ZKList> documents = ZKList::createWithList(application->getDocuments());
    bool hasChanged = std::erase_if(_copies, [&](const auto& entry) {
        const auto& [document, copy] = entry;
        const bool isWanted = documents->containsObjectIdenticalTo(document) && document->isDocumentEdited();
        if (!isWanted)
            copy.remove();
        return !isWanted;
    });
    for (ZKDocument* document : ZKEach<ZKDocument>(documents)) {
        if (!document->isDocumentEdited() || !canKeepCopyNow(document))
            continue;
        Copy& copy = _copies[document];
        if (copy.state == getState(document) || ZKEventLoop::getMainLoop().getTime() < copy.restEnd)
            continue;
        copy.write(document);
        hasChanged = true;
    }
    return hasChanged;
}

void ZKProvisionalCopies::remove() {
    for (const auto& [document, copy] : _copies)
        copy.remove();
    _copies.clear();
}

// Whoever goes on with a large song does not wait for its copy at each step.
void ZKProvisionalCopies::Copy::write(ZKDocument* document) {
    constexpr double restForWork = 10;
    const ZKEventLoop& loop = ZKEventLoop::getMainLoop();
    const double start = loop.getTime();
    state = getState(document); // first: who writes may run the loop
    ZKCallWithoutRaising([&] {
        if (isThere()) {
            document->writeCopyToFile(path);
            return;
        }
        path = document->keepCopy(); // it stays without one where that fails
        sentence = ZKTieToCopy(document->describeCopy(path), path);
    });
    version = findVersion();
    const double end = loop.getTime();
    restEnd = end + restForWork * (end - start);
}

ZKProvisionalCopies::Version ZKProvisionalCopies::Copy::findVersion() const {
    return path ? platform::fileVersion(path->getPosixPath()->getUTF8String()) : std::nullopt;
}

// The user may have saved something under its name meanwhile, or gone on in the copy.
bool ZKProvisionalCopies::Copy::isThere() const { return version && findVersion() == version; }

void ZKProvisionalCopies::Copy::remove() const {
    if (isThere())
        path->deleteFile();
}

ZKList* ZKProvisionalCopies::createSentences() const {
    ZKRef<ZKList> sentences = ZKNew<ZKList>();
    for (const auto& [document, copy] : _copies)
        if (copy.sentence)
            sentences->addObject(copy.sentence);
    return sentences.autorelease();
}
