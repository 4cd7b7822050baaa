/*
 * Tells of the notes of a sound file from the MIDI data in its analysis file, or from data that
 * the pool makes, and keeps recent answers in a cache. getSxdInfo() looks into the cache, then
 * getMidiData() finds the data and the parser turns it into a dictionary, from which the functions
 * at the end read. The cache and the list of recently used keys must hold the same keys. A file
 * without MIDI data takes a longer way, which may ask the user, rewrite the file or show progress.
 */
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"

#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSoundKey.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXSxdInfoParser.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cmath>
#include <cstring>

ZK_DESCRIBE(SXMidiFileFromSxdReader);

namespace {

ZKString* getShowProgressName() { return "SXMidiFileFromSxdReaderShowProgressPanel"_zk; }
ZKString* getHideProgressName() { return "SXMidiFileFromSxdReaderHideProgressPanel"_zk; }

/// Null when the analysis file has no such entry, and when there is no file.
ZKData* readEntry(ZKFilePath* soundFilePath, ZKString* key) {
    ZKFilePath* sxdFilePath = SXSourceWavePool::getSharedPool()->getSXDFilePath(soundFilePath);
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    return sxdFilePath && unarchiver->hasChunk(sxdFilePath, key) ? unarchiver->getDataForChunk(key, sxdFilePath)
                                                                 : nullptr;
}

/// Asks the user at the first old file. The answer is a setting from then on.
bool shouldUpdateOldFiles() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return false;
    // Just the presence of this key counts: it holds false after the answer, and while it is there
    // the question doesn't come again.
    if (!preferences->getObjectForKey("SXAskForSXDUpdating"_zk)) {
        ZKList* buttons = ZKList::createWithObjects(ZKLocalizedString("Always Update", "Midi"),
                                                    ZKLocalizedString("Don't Update", "Midi"));
        const int32_t button = SXModelServices::get()->ask(
            ZKLocalizedString("Tune Depot", "Midi"),
            ZKLocalizedString("There are some sound files with older SXD files. For faster note display in the Tune "
                              "Depot, Sonoptic can update older files automatically. Updated SXD files cannot be used "
                              "with older versions of Sonoptic. (This option can be changed in Preferences)",
                              "Midi"),
            buttons);
        // Button 0 is the first of the list, the one that updates. Any other result means no.
        SXSettings::updatesAnalysesInDepot.set(button == 0);
        preferences->setObjectForKey(ZKNumber::createWithBool(false), "SXAskForSXDUpdating"_zk);
    }
    return SXSettings::updatesAnalysesInDepot.get();
}

} // namespace

SXMidiFileFromSxdReader* SXMidiFileFromSxdReader::getSharedReader() {
    // The detached reference is not released here, so the one reader lives as long as the program.
    static SXMidiFileFromSxdReader* const reader = ZKNew<SXMidiFileFromSxdReader>().detach();
    return reader;
}

void SXMidiFileFromSxdReader::initObject() {
    Inherited::initObject();
    _cache = ZKNew<ZKDictionary>();
    _recentlyUsed = ZKNew<ZKList>();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    // The reader listens to its own notifications: showProgressUntilIdle() posts them and
    // handleNotification() acts on them.
    center->addObserver(this, getShowProgressName(), this);
    center->addObserver(this, getHideProgressName(), this);
}

// -- The cache

ZKDictionary* SXMidiFileFromSxdReader::getSxdInfo(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier) {
    constexpr int32_t largestCount = 100;
    if (!soundFilePath)
        return nullptr;
    ZKString* key = ZKString::createWithUTF8String(SXGetSoundKey(soundFilePath));
    if (auto* info = _cache->getObjectForKey<ZKDictionary>(key)) {
        // The end of the list is the key used last. The list's own string is looked up first, as
        // the key made above is another object that is merely equal to it.
        _recentlyUsed->moveObjectToEnd(_recentlyUsed->getObjectAtIndex(_recentlyUsed->getIndexOfObject(key)));
        return info;
    }
    ZKDictionary* info = createSxdInfo(soundFilePath, fileArchiveIdentifier);
    // An answer without notes isn't kept, so the next request looks again and can find an analysis
    // that was written in the meantime.
    if (!hasNotes(info))
        return info;
    _cache->setObjectForKey(info, key);
    _recentlyUsed->addObject(key);
    // The 101st key drives out the first, which has been unused for longest. The cache entry goes
    // first, while the list still holds its key.
    if (_recentlyUsed->getCount() > largestCount) {
        _cache->removeObjectForKey(_recentlyUsed->getFirstObject());
        _recentlyUsed->removeObjectAtIndex(0);
    }
    return info;
}

void SXMidiFileFromSxdReader::forgetSxdInfo(ZKFilePath* soundFilePath) {
    ZKString* key = ZKString::createWithUTF8String(SXGetSoundKey(soundFilePath));
    // As both hold the same keys, the list tells whether there is anything to remove from the
    // cache.
    if (_recentlyUsed->removeObjectIfPresent(key))
        _cache->removeObjectForKey(key);
}

void SXMidiFileFromSxdReader::forgetAllSxdInfos() {
    _cache->removeAllObjects();
    _recentlyUsed->removeAllObjects();
}

// -- Reading

ZKDictionary* SXMidiFileFromSxdReader::createSxdInfo(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier) {
    double timeOffset = 0;
    ZKData* midiData = getMidiData(soundFilePath, fileArchiveIdentifier, &timeOffset);
    ZKDictionary* info = midiData ? SXSxdInfoParser().parse(midiData, timeOffset) : nullptr;
    // No data and data that the parser can't use end alike, in a dictionary that says there are no
    // notes, so that the caller doesn't get null for them.
    return info ? info
                : ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithBool(false), "hasNotes"_zk, nullptr);
}

ZKData* SXMidiFileFromSxdReader::getMidiData(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier,
                                             double* timeOffset) {
    if (!ZKCanLookInto(soundFilePath->getDirectory()))
        return nullptr;
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // An analysis that isn't written yet goes before the file. Its time offset comes from the pool
    // too, and the stored one is not read.
    if (pool->hasUnwrittenAnalysis(soundFilePath))
        return pool->createMIDIFileData(fileArchiveIdentifier, soundFilePath, timeOffset);
    ZKFilePath* sxdFilePath = pool->getSXDFilePath(soundFilePath);
    if (!sxdFilePath || !sxdFilePath->isFile())
        return nullptr;
    ZKData* midiData = readEntry(soundFilePath, "MIDI"_zk);
    if (!midiData)
        midiData = readMidiDataOfOldFile(soundFilePath, fileArchiveIdentifier, timeOffset);

    double storedOffset = 0;
    // Read after the MIDI data, as an old file may have been rewritten just now and have this
    // entry since. A usable value replaces the offset that the pool may have set on the way;
    // otherwise that one stays.
    ZKData* offsetData = readEntry(soundFilePath, "MITO"_zk);
    // Fewer than 8 bytes would make the copy below read past the end.
    if (offsetData && offsetData->getLength() >= static_cast<int32_t>(sizeof storedOffset)) {
        // The bytes need not be aligned for a double, so they are copied. The temporary lock lasts
        // to the end of the statement, and so through the copy.
        std::memcpy(&storedOffset, ZKLockedBytes(offsetData).data(), sizeof storedOffset);
        ZKSwapBytes64(&storedOffset);
        // Bytes that make an infinity or no number at all leave the offset as it was.
        if (std::isfinite(storedOffset))
            *timeOffset = storedOffset;
    }
    return midiData;
}

/// Early analysis files hold no MIDI file. They get one, or it is made from the analysis each time. Whoever only looks
/// at a folder is not asked about a damaged file in it.
ZKData* SXMidiFileFromSxdReader::readMidiDataOfOldFile(ZKFilePath* soundFilePath, ZKString* fileArchiveIdentifier,
                                                       double* timeOffset) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    bool isDetected = false;
    // This first look tells whether the file holds a detection. Without one, the user isn't asked
    // and nothing is rewritten.
    pool->lookIntoDocument([&] { pool->readSXDInfo(fileArchiveIdentifier, soundFilePath, &isDetected, nullptr); });
    if (!isDetected)
        return nullptr;
    const bool updates = shouldUpdateOldFiles();
    if (!updates)
        showProgressUntilIdle();
    ZKData* midiData = nullptr;
    pool->lookIntoDocument([&] {
        // Rewriting must come before the entry is read below, as it is what puts the entry there.
        // The time offset isn't set on this branch: getMidiData() reads it from the file
        // afterwards.
        if (updates)
            pool->rewriteSXDFile(soundFilePath);
        midiData = updates ? readEntry(soundFilePath, "MIDI"_zk)
                           : pool->createMIDIFileData(fileArchiveIdentifier, soundFilePath, timeOffset);
    });
    return midiData;
}

// -- Progress: it is shown while one action of the user opens one old file after the other

void SXMidiFileFromSxdReader::showProgressUntilIdle() {
    // Keeps beginProgress() and endProgress() in pairs: further old files change nothing until the
    // progress is hidden again.
    if (_isShowingProgress)
        return;
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->postNotification(getShowProgressName(), this, nullptr, ZKPostNow);
    // Hiding waits until the program is idle, which is after the last file of a run, and requests
    // of the same name become one.
    center->postNotification(getHideProgressName(), this, nullptr, ZKPostWhenIdle, ZKNotificationCoalescingOnName);
}

void SXMidiFileFromSxdReader::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(getShowProgressName())) {
        _isShowingProgress = true;
        SXModelServices::get()->beginProgress(ZKLocalizedString("Opening old SXDs", "Midi"));
    } else if (notification->getName()->isEqual(getHideProgressName())) {
        _isShowingProgress = false;
        SXModelServices::get()->endProgress();
    } else {
        Inherited::handleNotification(notification);
    }
}

// -- What a dictionary tells

bool SXMidiFileFromSxdReader::hasNotes(ZKDictionary* info) {
    // A missing dictionary, a missing entry and a false one all count as no notes.
    const auto* hasNotes = info ? info->getObjectForKey<ZKNumber>("hasNotes"_zk) : nullptr;
    return hasNotes && hasNotes->getBoolValue();
}

double SXMidiFileFromSxdReader::getTimeOffset(ZKDictionary* info) {
    // The test must come first: the dictionary for a sound without notes has no time offset, and
    // the number is used without a test for null.
    return hasNotes(info) ? info->getObjectForKey<ZKNumber>("timeOffset"_zk)->getDoubleValue() : 0;
}

double SXMidiFileFromSxdReader::getTempoAtTime(ZKDictionary* info, double beat) {
    if (!hasNotes(info))
        return 120;
    SXTempoWalk walk(info->getObjectForKey<ZKList>("tempoChanges"_zk));
    // Called for its effect, not its result: it moves the walk to the beat, and getTempo() then
    // answers for that place.
    walk.getTimeAtBeat(beat);
    return walk.getTempo();
}

double SXMidiFileFromSxdReader::getTimeAtBeat(ZKDictionary* info, double beat) {
    if (!hasNotes(info))
        return beat;
    // A beat that lies before the start of the sound, say at -0.5, gives 0.
    return std::max(SXTempoWalk(info->getObjectForKey<ZKList>("tempoChanges"_zk)).getTimeAtBeat(beat), 0.0);
}
