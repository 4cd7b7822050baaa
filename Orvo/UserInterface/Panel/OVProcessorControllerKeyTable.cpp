// The key table shows and changes the program: phrases are dropped on keys, and keys on other keys.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhraseFiles.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Panel/OVPhraseFolder.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

#include <algorithm>

namespace {

// Answers the key table as its data source and delegate, and turns drags and drops into changes of
// the program. Each row stands for one key, whose mapping is read and changed directly; a key
// without a mapping shows only its number. A drag puts references to the mapping and its phrase on
// the pasteboard, and the types found there later decide between moving and copying. validateDrop
// only judges and highlights, then acceptDrop makes the same tests again and passes on to
// dropPhrase, dropFolder or dropFile. Those that succeed end in showDroppedKey, which reloads the
// table and selects the key.
bool isColumn(ZKTableColumn* column, const char* identifier) {
    return column && column->getIdentifier() && column->getIdentifier()->isEqualToCString(identifier);
}

bool offers(ZKPasteboard* pasteboard, ZKString* type) {
    return pasteboard->getTypes() && pasteboard->getTypes()->containsObject(type);
}

/// The left one of "3-4", or of the pair with that number; -1 for anything else.
int32_t findOutputChannel(ZKObject* value) {
    // Pair 1 gives channel 2, which the table shows as "3-4". Clamping first keeps the doubling
    // from overflowing, yet leaves wrong numbers wrong: -5 becomes -2, which setObjectValue
    // refuses.
    if (auto* pair = ZKCast<ZKNumber>(value))
        return 2 * std::clamp(pair->getIntValue(), -1, OVKeyMapping::lastOutputChannel);
    auto* text = ZKCast<ZKString>(value);
    // "3-4" is split at the hyphen, and its "3" becomes channel 2, since channels count from zero.
    auto* first = text ? text->getComponentsSeparatedByString("-"_zk)->getFirstObject<ZKString>() : nullptr;
    return first ? first->getIntValue() - 1 : -1;
}

/// Our browser names a path, in one of the soundbanks or on the disk; other programs bring files.
ZKFilePath* getDroppedPath(ZKPasteboard* pasteboard) {
    ZKObject* object = pasteboard->getObjectForType("ZKPosixPathPboardType"_zk);
    auto* path = ZKCast<ZKFilePath>(object);
    // The pasteboard may hold a path object or just its text, and both are brought to text,
    // because an archive looks up its files by POSIX path.
    ZKString* posixPath = path ? path->getPosixPath() : ZKCast<ZKString>(object);
    if (!posixPath)
        return nullptr;
    auto* identifier = ZKCast<ZKString>(pasteboard->getObjectForType("archiveIdentifier"_zk));
    if (!identifier)
        return path ? path : ZKFilePath::createWithPosixPath(posixPath);
    // The path is one inside the archive with this identifier. If that archive isn't found the
    // result is null, and the drop is refused instead of looking for the path on the disk.
    ZKFileArchive* archive = SXSourceWavePool::getSharedPool()->findRelocatedArchive(identifier);
    return archive ? archive->getFilePathForPosixPath(posixPath) : nullptr;
}

} // namespace

// -- Rows

int32_t OVProcessorController::getNumberOfRows(ZKTableView*) { return highestKey - lowestKey + 1; }

ZKObject* OVProcessorController::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn* column) {
    // Comes before the mapping is asked for, because keys without one show their number, too.
    if (isColumn(column, "K"))
        return ZKString::createWithFormat("%i", getKeyOfRow(row));
    const OVKeyMapping* mapping = getKeyMappingOfRow(row);
    if (!mapping)
        return ""_zk;
    // The reverse of findOutputChannel: channel 2 is shown as "3-4".
    if (isColumn(column, "IO"))
        return ZKString::createWithFormat("%i-%i", mapping->getOutputChannel() + 1, mapping->getOutputChannel() + 2);
    return mapping->getName() ? mapping->getName() : ""_zk;
}

void OVProcessorController::setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row,
                                           ZKTableColumn* column) {
    OVKeyMapping* mapping = getKeyMappingOfRow(row);
    if (!mapping || isColumn(column, "K"))
        return;
    auto* text = ZKCast<ZKString>(value);
    // Every column other than "K" and "IO" is taken for the name. A value that is no text changes
    // nothing.
    if (!isColumn(column, "IO")) {
        if (text)
            mapping->setName(ZKString::createWithString(text));
        return;
    }
    const int32_t channel = findOutputChannel(value);
    // Only the left channel of a pair is accepted, so the number must be even: "4-5" gives channel
    // 3 and is refused.
    if (channel >= 0 && channel <= OVKeyMapping::lastOutputChannel && channel % 2 == 0)
        mapping->setOutputChannel(channel);
    // Reloaded after a refusal as well, so that the cell shows the pair the mapping really has.
    tableView->reloadData();
}

// Keys without a phrase have neither a name nor outputs to choose from.

void OVProcessorController::willDisplayCell(ZKTableView*, int32_t row, ZKTableColumn*, ZKControl* cell) {
    // Cells of other columns fail this cast and stay as they are.
    auto* outputs = ZKCast<ZKTablePopUpDataField>(cell);
    if (!outputs)
        return;
    outputs->setShowsArrows(getKeyMappingOfRow(row));
    outputs->setFont(ZKAppearance::getCurrentAppearance()->getSystemFont());
}

bool OVProcessorController::shouldEditCell(ZKTableView*, int32_t row, ZKTableColumn*) {
    return getKeyMappingOfRow(row);
}

bool OVProcessorController::shouldTrackCell(ZKTableView*, int32_t row, ZKTableColumn*) {
    return getKeyMappingOfRow(row);
}

// -- Dragging a key away: Ctrl moves it, Alt copies it

bool OVProcessorController::writeRowsToPasteboard(ZKTableView* tableView, ZKPasteboard* pasteboard) {
    OVKeyMapping* mapping = getKeyMappingOfRow(tableView->getSelectedRow());
    const int32_t keys = ZKEvent::getCurrentEvent() ? ZKEvent::getCurrentEvent()->getKeyFlags() : 0;
    // Without a modifier key, or without a current event, no drag starts. The phrase is needed
    // because a reference to it goes on the pasteboard below.
    if (!mapping || !mapping->getPhrase() || !(keys & (ZKEvent::CommandKey | ZKEvent::AltKey)))
        return false;
    pasteboard->clearContents();
    // Alt wins if both keys are held. The text "dummy" is never read; validateDrop only asks
    // whether its type is there. The other type carries the mapping that dropPhrase is to remove
    // from its old key.
    if (keys & ZKEvent::AltKey)
        pasteboard->setObjectForType("dummy"_zk, "OVArrangementCopyPboardType"_zk);
    else
        pasteboard->setObjectReferenceForType(mapping, "OVRemovedKeyMappingReferencePboardType"_zk);
    pasteboard->setObjectReferenceForType(mapping, "OVKeyMappingReferencePboardType"_zk);
    pasteboard->setObjectReferenceForType(mapping->getPhrase(), "OVArrangementPboardType"_zk);
    return true;
}

// -- Dropping on a key

int32_t OVProcessorController::validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    if (!getProgram())
        return ZKDraggingInfo::None;
    auto* keyTable = ZKCast<OVKeyboardTableView>(tableView);
    const auto highlight = [&](int32_t count) {
        // Higher keys stand in smaller rows, so a folder extends upwards from the row under the
        // mouse: three phrases on row 10 take rows 8 to 10.
        if (keyTable)
            keyTable->highlightRows(row - count + 1, count);
    };
    tableView->selectRow(row);
    highlight(1);
    // Tested before paths, in the same order as in acceptDrop, so that what is shown while
    // dragging agrees with what the drop does.
    if (offers(pasteboard, "OVArrangementPboardType"_zk))
        return offers(pasteboard, "OVArrangementCopyPboardType"_zk) ? ZKDraggingInfo::Copy : ZKDraggingInfo::Generic;
    ZKFilePath* path = offers(pasteboard, "ZKPosixPathPboardType"_zk) ? getDroppedPath(pasteboard) : nullptr;
    if (!path || SXSourceWavePool::isOutsideFileArchive(path))
        return ZKDraggingInfo::None;
    if (!path->isDirectory())
        return path->isFile() ? ZKDraggingInfo::Generic : ZKDraggingInfo::None;
    // This counts files, not phrases. A file that yields no phrase takes no key, so fewer keys may
    // be filled than are highlighted.
    const int32_t count = OVGetPhraseFiles(path)->getCount();
    if (count == 0)
        return ZKDraggingInfo::None;
    highlight(count);
    return ZKDraggingInfo::Generic;
}

bool OVProcessorController::acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) {
    if (!getProgram() || !isRow(row))
        return false;
    // Keeps the controller alive until the scope exit below has run. It must be declared first,
    // since locals are destroyed in reverse order.
    const ZKRef<OVProcessorController> self = this;
    // Runs on every return from here on, whether the drop succeeds or not: it takes the highlight
    // away and shows the pressed keys again.
    const ZKScopeExit end([&, tableView = ZKRef<ZKTableView>(tableView)] {
        if (auto* keyTable = ZKCast<OVKeyboardTableView>(tableView))
            keyTable->highlightRows(0, 0);
        showPressedKeys();
    });
    const int32_t key = getKeyOfRow(row);
    if (offers(pasteboard, "OVArrangementPboardType"_zk))
        return dropPhrase(pasteboard, key);
    ZKFilePath* path = offers(pasteboard, "ZKPosixPathPboardType"_zk) ? getDroppedPath(pasteboard) : nullptr;
    if (!path || SXSourceWavePool::isOutsideFileArchive(path))
        return false;
    return path->isDirectory() ? dropFolder(path, key) : path->isFile() && dropFile(path, key);
}

// The common end of drops, loadKey and chooseDefaultProgram. It comes after the program has been
// changed, so that the reloaded table and the selection meet the new mapping.
void OVProcessorController::showDroppedKey(int32_t key) {
    if (_keyTableView)
        _keyTableView->reloadData();
    selectKey(key);
}

// A key that is held keeps its phrase, so that moving it becomes copying it.
bool OVProcessorController::dropPhrase(ZKPasteboard* pasteboard, int32_t key) {
    const ZKRef<SXArrangement> phrase =
        ZKCast<SXArrangement>(pasteboard->getObjectReferenceForType("OVArrangementPboardType"_zk));
    const ZKRef<OVKeyMapping> source =
        ZKCast<OVKeyMapping>(pasteboard->getObjectReferenceForType("OVKeyMappingReferencePboardType"_zk));
    const ZKRef<OVKeyMapping> moved =
        ZKCast<OVKeyMapping>(pasteboard->getObjectReferenceForType("OVRemovedKeyMappingReferencePboardType"_zk));
    // A key dropped on itself is refused before anything is replaced. A phrase that comes without
    // a mapping passes.
    if (!phrase || (source && source == getProgram()->getKeyMapping(key)))
        return false;
    // With a source the whole mapping is copied, settings included; otherwise only the phrase is
    // put on the key. If the copy fails, neither key has changed yet.
    const ZKRef<OVKeyMapping> copy = source ? OVNewCopyOfKeyMapping(source) : nullptr;
    if (source && !copy)
        return false;
    if (copy)
        getProgram()->setKeyMapping(copy, key);
    else
        putPhrase(phrase, key);
    // The old key is removed only after the new one is in place. The mapping may belong to another
    // instrument, whose observers must be told. This panel needs no notice, as showDroppedKey
    // refreshes it.
    if (const ZKRef<OVInstrument> owner = moved ? moved->getInstrument() : nullptr;
        owner && !owner->isKeyDown(moved->getKey())) {
        moved->getProgram()->removeKeyMapping(moved);
        if (owner != getInstrument())
            owner->notifyParameterObservers(OVInstrument::KeyWasReplaced, true);
    }
    showDroppedKey(key);
    return true;
}

// Each takes the next key, unless there is no phrase in it.
void OVProcessorController::assignPhrases(ZKList* files, int32_t key) {
    for (ZKFilePath* file : ZKEach<ZKFilePath>(files)) {
        // Files that would go beyond the last key are left out.
        if (key >= OVProgram::keyCount)
            break;
        // Temporary objects of one file are released before the next is loaded, instead of piling
        // up over a large folder.
        const ZKPoolScope pool;
        // The key advances only after a phrase was loaded: of three files whose second yields
        // nothing, the third goes on key + 1. Without a browser nothing is assigned.
        if (SXArrangement* phrase = _browser ? _browser->loadPhrase(file) : nullptr)
            putPhrase(phrase, key++);
    }
}

// It was made for the tempo that the song had then. Where that changes all the time, the key takes both from one
// moment.
void OVProcessorController::putPhrase(SXArrangement* phrase, int32_t key) {
    const double hostTempo = getInstrument()->getHostTempo();
    OVBrowser::takeTempo(phrase, hostTempo);
    getProgram()->setPhraseForKey(phrase, key, hostTempo);
}

// The phrases go from the key under the mouse upwards in sorted order. They are loaded through the
// browser and take the host's tempo in putPhrase.
bool OVProcessorController::dropFolder(ZKFilePath* folder, int32_t key) {
    assignPhrases(OVGetSortedPhraseFiles(folder), key);
    showDroppedKey(key);
    return true;
}

// Reads the phrase directly, without the browser, and sets it without passing a host tempo. If
// there is no phrase in the file, the drop is refused and the key keeps what it had.
bool OVProcessorController::dropFile(ZKFilePath* file, int32_t key) {
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(file);
    if (!phrase)
        return false;
    getProgram()->setPhraseForKey(phrase, key);
    showDroppedKey(key);
    return true;
}
