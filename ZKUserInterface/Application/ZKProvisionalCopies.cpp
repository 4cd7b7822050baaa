#include "ZKUserInterface/Application/ZKProvisionalCopies.h"

#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKKeptCopies.h"
#include "ZKUserInterface/Documents/ZKDocument.h"

bool ZKProvisionalCopies::follow(ZKApplication* application) {
    const ZKRef<ZKList> documents = ZKList::createWithList(application->getDocuments());
    bool hasChanged = std::erase_if(_copies, [&](const auto& entry) {
        const auto& [document, copy] = entry;
        const bool isWanted = documents->containsObjectIdenticalTo(document) && document->isDocumentEdited();
        if (!isWanted)
            copy.remove();
        return !isWanted;
    });
    for (ZKDocument* document : ZKEach<ZKDocument>(documents)) {
        if (!document->isDocumentEdited() || _copies.contains(document))
            continue;
        Copy& copy = _copies[document]; // it stays without one where that fails
        ZKCallWithoutRaising([&] {
            copy.path = document->keepCopy();
            copy.sentence = ZKTieToCopy(document->describeCopy(copy.path), copy.path);
        });
        hasChanged = true;
    }
    return hasChanged;
}

void ZKProvisionalCopies::remove() {
    for (const auto& [document, copy] : _copies)
        copy.remove();
    _copies.clear();
}

void ZKProvisionalCopies::Copy::remove() const {
    if (path)
        path->deleteFile();
}

ZKList* ZKProvisionalCopies::createSentences() const {
    ZKRef<ZKList> sentences = ZKNew<ZKList>();
    for (const auto& [document, copy] : _copies)
        if (copy.sentence)
            sentences->addObject(copy.sentence);
    return sentences.autorelease();
}
