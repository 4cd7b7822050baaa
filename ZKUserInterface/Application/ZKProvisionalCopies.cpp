#include "ZKUserInterface/Application/ZKProvisionalCopies.h"

#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

#include <algorithm>

namespace {

/// Another one after each step of the user.
uint64_t getState(ZKDocument* document) {
    ZKUndoManager* undoManager = document->getUndoManager();
    const ZKUndoStackFrame* lastStep = undoManager ? undoManager->getLastUndoFrame() : nullptr;
    return lastStep ? lastStep->getDocumentState() : 0;
}

} // namespace

bool ZKProvisionalCopies::follow(ZKApplication* application, bool withNewOnes) {
    if (std::exchange(_isFollowing, true))
        return false; // who writes may run the loop
    const ZKScopeExit end([this] { _isFollowing = false; });
    const ZKRef<ZKList> documents = ZKList::createWithList(application->getDocuments());
    bool hasChanged = std::erase_if(_copies, [&](const auto& entry) {
        const auto& [document, copy] = entry;
        const bool isTaken = copy.path && application->getDocumentForFilePath(copy.path); // the user goes on in it
        const bool isWanted = !isTaken && (withNewOnes || !copy.wasTidiedAway()) &&
                              documents->containsObjectIdenticalTo(document) && document->isDocumentEdited();
        if (!isWanted && !isTaken)
            copy.remove();
        return !isWanted;
    });
    for (ZKDocument* document : ZKEach<ZKDocument>(documents)) {
        if (!document->isDocumentEdited() || !(withNewOnes || _copies.contains(document)))
            continue;
        Copy& copy = _copies[document];
        const bool isRenewed = copy.state == getState(document) && !copy.wasTidiedAway();
        if (isRenewed || ZKEventLoop::getMainLoop().getTime() < copy.restEnd)
            continue;
        copy.write(document);
        hasChanged = true;
    }
    updateClock();
    return hasChanged;
}

// Some room may come on the disk, or a rest end, while the user does nothing.
void ZKProvisionalCopies::updateClock() {
    constexpr double interval = 1;
    ZKEventLoop& loop = ZKEventLoop::getMainLoop();
    if (!_copies.empty() && _clock == 0)
        _clock = loop.startTimer(interval, [] {});
    else if (_copies.empty() && _clock != 0)
        loop.stopTimer(std::exchange(_clock, 0));
}

void ZKProvisionalCopies::remove() {
    for (const auto& [document, copy] : _copies)
        copy.remove();
    _copies.clear();
    updateClock();
}

// Where there is no room for another one, the copy that is there may have everything.
ZKRef<ZKFilePath> ZKProvisionalCopies::keepForGood(ZKDocument* document) {
    const auto entry = _copies.extract(document);
    Copy copy = entry ? entry.mapped() : Copy();
    const bool wasPresent = copy.isPresent(document);
    copy.write(document); // also then: not all that changes a document is a step
    if (copy.state || wasPresent)
        return copy.path;
    const ZKRef<ZKFilePath> former = copy.isThere() ? copy.path : nullptr;
    if (ZKFilePath* other = former ? document->keepCopy() : nullptr) {
        copy.remove();
        return other;
    }
    ZKFilePath* temporary = document->keepTemporaryCopy(); // which may be gone after the next start
    return temporary ? ZKRef<ZKFilePath>(temporary) : former;
}

// Whoever goes on with a large song does not wait for its copy at each step. Where one can't be written, it is tried
// again.
void ZKProvisionalCopies::Copy::write(ZKDocument* document) {
    constexpr double restForWork = 10;
    constexpr double shortestRest = 1; // after a failure
    const ZKEventLoop& loop = ZKEventLoop::getMainLoop();
    const double start = loop.getTime();
    const uint64_t newState = getState(document); // first: the user may go on meanwhile
    bool isWritten = false;
    ZKCallWithoutRaising([&] {
        if (isThere()) {
            isWritten = document->writeCopyToFile(path);
            return;
        }
        path = document->keepCopy();
        isWritten = path;
        sentence = ZKTieToCopy(document->describeCopy(path), path);
    });
    version = ZKGetFileVersion(path);
    state = isWritten ? std::optional(newState) : std::nullopt;
    const double end = loop.getTime();
    restEnd = end + std::max(restForWork * (end - start), isWritten ? 0 : shortestRest);
}

// The user may have saved something under its name meanwhile, or gone on in the copy.
bool ZKProvisionalCopies::Copy::isThere() const { return version && ZKGetFileVersion(path) == version; }

/// One whose disk is away for a moment comes back with that.
bool ZKProvisionalCopies::Copy::wasTidiedAway() const { return path && !isThere() && ZKIsFolderOfCopyThere(path); }

/// Whether it has everything, also what has just happened and is no step yet.
bool ZKProvisionalCopies::Copy::isPresent(ZKDocument* document) const {
    ZKUndoManager* undoManager = document->getUndoManager();
    return isThere() && undoManager && !undoManager->hasUncommittedChanges() && state == getState(document);
}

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
