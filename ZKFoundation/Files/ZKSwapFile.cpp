/*
 * Moves the bytes of registered data between memory and one file of this process. A record for
 * each data object tells where its bytes are, and the free places in the file are worked out from
 * these records alone. runSwapOutPass goes round the records one by one and writes out what is
 * unlocked; swapInData brings the bytes back and thereby frees their place. Data has to be
 * registered before either can work on it.
 */
#include "ZKFoundation/Files/ZKSwapFile.h"

#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>

ZK_DESCRIBE(ZKSwapFile);

namespace {

constexpr int32_t sizeWhileSwappedOut = 4;

}

// -- The one of this process

ZKSwapFile* ZKSwapFile::getDefaultSwapFile() {
    static ZKSwapFile* swapFile = createDefaultSwapFile(); // for the life of the process
    return swapFile;
}

ZKFilePath* ZKSwapFile::getDefaultSwapFilePath() {
    ZKFilePath* folder = ZKFilePath::getTemporaryDirectory();
    return folder ? folder->getPathToFileWithNameAndType("Corvane VM"_zk, "CRVM"_zk) : nullptr;
}

ZKSwapFile* ZKSwapFile::createDefaultSwapFile() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKFilePath* path =
        ZKCast<ZKFilePath>(preferences ? preferences->getObjectForKey("ZKDefaultSwapFilePath"_zk) : nullptr);
    if (!path)
        path = getDefaultSwapFilePath();

    ZKSwapFile* swapFile = ZKNew<ZKSwapFile>().detach();
    // The file of another process is in use: then this one takes the next free name. In some folders none will do.
    constexpr int32_t mostTries = 10;
    // The first try uses the path itself and up to nine siblings follow, which makes ten names.
    // After the tenth failure the path is null, which ends the loop and leads to the error below.
    for (int32_t tries = 1; path && !swapFile->openPrivately(path); ++tries)
        path = tries < mostTries ? path->getTemporarySiblingPath(0, true) : nullptr;
    if (!path)
        ZKError("Cannot create swap file.");
    return swapFile;
}

bool ZKSwapFile::openPrivately(ZKFilePath* path) {
    try {
        open(path, {.write = true,
                    .creation = platform::Creation::always,
                    .othersMayRead = false,
                    .othersMayWrite = false,
                    .isPrivate = true});
        return true;
    } catch (ZKException*) {
        return false;
    }
}

// -- Registered data

void ZKSwapFile::registerData(ZKData* data) {
    // Registering twice keeps the first record, and with it the place of bytes that are already in
    // the file.
    if (!findRecord(data))
        _records.push_back({.data = data});
    data->setRegistered(true);
}

void ZKSwapFile::unregisterData(ZKData* data) {
    // This also gives up the place in the file. Bytes that are still swapped out can't be brought
    // back afterwards, since swapInData needs the record.
    std::erase_if(_records, [data](const Record& record) { return record.data == data; });
    data->setRegistered(false);
}

ZKSwapFile::Record* ZKSwapFile::findRecord(ZKData* data) {
    const auto record = std::ranges::find(_records, data, &Record::data);
    // Points into the vector, so it holds only until a record is added or removed.
    return record == _records.end() ? nullptr : &*record;
}

// The first gap between the blocks in the file that is large enough, or the end.
int64_t ZKSwapFile::findPlace(int32_t length) const {
    std::vector<Record> swapped;
    std::ranges::copy_if(_records, std::back_inserter(swapped),
                         [](const Record& record) { return record.offset >= 0; });
    std::ranges::sort(swapped, {}, &Record::offset);
    int64_t place = 0;
    for (const Record& record : swapped) {
        // With blocks at 0 (100 bytes) and 150 (50 bytes), 40 bytes go to 100, where 50 are free.
        // For 60 the gap is too small, and they go to the end at 200.
        if (record.offset - place >= length)
            break;
        place = record.offset + record.length;
    }
    return place;
}

void ZKSwapFile::swapOutData(ZKData* data) {
    Record* record = findRecord(data);
    if (!record) {
        ZKError("ZKSwapFile: Cannot write unregistered data.");
        return;
    }
    ZKMemoryHandle* memory = data->getMemoryHandle();
    if (!memory || record->offset >= 0)
        return;
    if (ZKMemoryIsLocked(memory)) {
        ZKError("ZKSwapFile: Cannot write locked memory.");
        return;
    }
    const int32_t length = ZKMemoryGetSize(memory);
    const int64_t place = findPlace(length);
    // Written before the memory shrinks, so that a failed write loses nothing. The record changes
    // only after that, and until then the place counts as free.
    if (!writeBytesAtPosition(place, memory->data, length))
        return; // the data stays in memory
    record->offset = place;
    record->length = length;
    ZKMemorySetSize(memory, sizeWhileSwappedOut);
    data->markSwappedOut();
}

void ZKSwapFile::swapInData(ZKData* data) {
    Record* record = findRecord(data);
    if (!record || record->offset < 0) {
        ZKError("ZKSwapFile: Cannot read unregistered data.");
        return;
    }
    ZKMemoryHandle* memory = data->getMemoryHandle();
    if (ZKMemoryIsLocked(memory)) {
        ZKError("ZKSwapFile: Cannot read locked memory.");
        return;
    }
    ZKMemorySetSize(memory, record->length);
    // Goes in as the number of bytes wanted and comes back as the number read. If 300 of 1000
    // arrive, the last 700 are filled with zeros, and the data counts as swapped in all the same.
    int32_t length = record->length;
    if (!readBytesAtPosition(record->offset, memory->data, &length)) {
        ZKError("ZKSwapFile: Cannot read data from file.");
        std::fill_n(static_cast<uint8_t*>(memory->data) + length, record->length - length, uint8_t{0});
    }
    record->offset = -1;
    record->length = 0;
    data->markSwappedIn();
}

void ZKSwapFile::swapInDataAndLog(ZKData* data) {
    swapInData(data);
    ZKLog("SwapIn:  Read:       %i (%i bytes).", 1, data->getLength());
}

void ZKSwapFile::runSwapOutPass() {
    if (_records.empty())
        return;
    // Records may have gone since the last pass: with 3 left, a counter of 5 goes on at index 2.
    // The check for an empty list above keeps this from dividing by zero.
    _nextRecord %= _records.size();
    const Record& record = _records[_nextRecord++];
    ZKMemoryHandle* memory = record.data->getMemoryHandle();
    if (record.offset >= 0 || !memory || ZKMemoryIsLocked(memory))
        return;
    swapOutData(record.data);
    // The record is a reference, so it shows what swapOutData has done: a negative offset means
    // that the write failed.
    if (record.offset < 0)
        return;
    // A pass looks at one record, so that it never takes long.
    ZKLog("SwapOut: Registered: %i.", static_cast<int32_t>(_records.size()));
    ZKLog("         Swapped:    %i.", 0);
    ZKLog("         Locked:     %i.", 0);
    ZKLog("         Empty:      %i.", 0);
    ZKLog("         Written:    %i (%i bytes).", 1, record.data->getLength());
}
