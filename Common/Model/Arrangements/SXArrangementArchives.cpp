/*
 * Writes an arrangement to an archive and rebuilds it from one. Encoding and decoding pass through
 * the same sequence of values, and the stored version decides which of them an older archive
 * holds. Reading goes in stages: the raw values are taken first, then checked while the tracks get
 * their arrangement, and last comes what is derived and not stored. The path of the document in
 * hand is shared by all arrangements, so it is set before a read and cleared after it.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Processing/ZKAudioFilePlayer.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <cmath>

// Phrases as documents and soundbanks store them.

namespace {

constexpr int32_t archiveVersion = 10;

// Null unless a path has been set. Encoding writes it as the first object, and decoding hands it
// to the pool beside the path that was saved.
ZKRef<ZKString> currentArchivePath;

ZKString* getRangeAroundSoundKey() { return "PlayRangeIsAroundSound"_zk; }

} // namespace

// -- Where phrases come from

void SXArrangement::setCurrentArchivePath(ZKString* path) {
    currentArchivePath = path;
    // The pool got its paths from initWithCoder, so they go together with the path they belong to.
    if (!path)
        SXSourceWavePool::getSharedPool()->setDocumentPaths(nullptr, nullptr);
}

ZKString* SXArrangement::getCurrentArchivePath() { return currentArchivePath; }

SXArrangement* SXArrangement::createWithContentsOfFile(ZKFilePath* path) {
    // Runs on each way out, also when nothing could be read, so that no path of this file is left
    // for the next one.
    const ZKScopeExit endOfReading([] {
        setCurrentArchivePath(nullptr);
        SXSourceWave::setCurrentReadPath(nullptr);
    });
    setCurrentArchivePath(path->getPosixPath());
    SXSourceWave::setCurrentReadPath(path);
    SXArrangement* arrangement = nullptr;
    const auto read = [&] {
        try {
            arrangement = ZKCast<SXArrangement>(ZKNew<ZKUnarchiver>()->decodeObjectForChunk("DATA"_zk, path));
        } catch (ZKException* exception) {
            exception->log();
        }
    };
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // The result is tested right after this call, and the closures refer to locals of this method,
    // so the reading has to be over when it returns. A ZKException ends inside read: it is logged,
    // and the arrangement stays null.
    pool->lookIntoDocument([&] { pool->getReadingQuestions().read(read); });
    if (!arrangement)
        return nullptr;
    arrangement->createUndoManager();
    for (SXTrack* track : arrangement->_tracks)
        track->rebuildPlayChain();
    return arrangement;
}

// -- The record

void SXArrangement::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->setVersionForClassname("SXArrangement"_zk, archiveVersion);
    // The order from here on is the format. A new value goes to the end with a higher
    // archiveVersion, as the current track did, which is read only from version 10 on.
    coder->encodeObject(currentArchivePath);
    coder->encodeObject(_tracks);
    coder->encodeObject(_toneScale);
    coder->encodeObject(_timeTrack);
    coder->encodeDouble(getArrPlayTempo());
    coder->encodeFloat(getArrPitch());
    coder->encodeFloat(getArrFormant());
    coder->encodeFloat(getArrPortamentoTime());
    coder->encodeDouble(_arrCurrentPos);
    coder->encodeDouble(_arrPlayRangeStartPos);
    coder->encodeDouble(_arrPlayRangeEndPos);
    coder->encodeBool(_arrLoopMode);
    coder->encodeObject(_audioMixer);
    // The pool writes into _userInfo, so this has to come before the dictionary is encoded.
    SXSourceWavePool::getSharedPool()->storeSoundsOfDocument(_userInfo, getSourceWaves());
    // Reading asks only whether the key is there, not for its value, so false is stored by taking
    // the key out.
    if (_playRangeIsAroundSound)
        _userInfo->setObjectForKey(ZKNumber::createWithBool(true), getRangeAroundSoundKey());
    else
        _userInfo->removeObjectForKey(getRangeAroundSoundKey());
    coder->encodeObject(_userInfo);
    coder->encodeObject(_currentTrack);
}

void SXArrangement::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    const int32_t version = coder->getVersionForClassname("SXArrangement"_zk);
    // Tempo and positions are floats before version 7 and doubles since. Pitch, formant and
    // portamento time are floats in each version and don't go through here.
    const auto decodeNumber = [&] { return version < 7 ? double{coder->decodeFloat()} : coder->decodeDouble(); };
    if (version > 8) {
        const ZKRef<ZKString> savedPath = coder->decodeObjectOfKind<ZKString>();
        SXSourceWavePool::getSharedPool()->setDocumentPaths(savedPath, currentArchivePath);
    }
    _tracks = coder->decodeObjectOfKind<ZKList>();
    // The scale held until now lets go of this arrangement before it is replaced; the time track
    // below is treated alike.
    _toneScale->_setSuperobject(nullptr);
    _toneScale = coder->decodeObjectOfKind<ZTToneScale>();
    _timeTrack->_setArrangement(nullptr);
    _timeTrack = coder->decodeObjectOfKind<SXTimeTrack>();
    _playParameters->playTempo = decodeNumber();
    // Archives before version 6 hold one more float here. It is read and dropped, or each later
    // value would be taken from the wrong place.
    if (version < 6)
        coder->decodeFloat();
    _playParameters->pitch = coder->decodeFloat();
    _playParameters->formant = coder->decodeFloat();
    if (version >= 8)
        _playParameters->portamentoTime = coder->decodeFloat();
    _arrCurrentPos = decodeNumber();
    // Version 1 has no start of the range, so the range begins at the current position.
    _arrPlayRangeStartPos = version >= 2 ? decodeNumber() : _arrCurrentPos;
    _arrPlayRangeEndPos = decodeNumber();
    _arrLoopMode = coder->decodeBool();
    if (version > 3)
        _audioMixer = coder->decodeObjectOfKind<ZKAudioMixer>();
    if (version > 4)
        _userInfo = coder->decodeObjectOfKind<ZKDictionary>();
    if (version > 9)
        _currentTrack = coder->decodeObjectOfKind<SXTrack>();
    // Archives up to version 4 have no dictionary, and the later steps use it without asking.
    if (!_userInfo)
        _userInfo = ZKNew<ZKDictionary>();
}

void SXArrangement::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    SXSourceWavePool::getSharedPool()->checkSoundsOfDocument(coder, _userInfo);
    const auto areFinite = [](auto... values) { return (std::isfinite(values) && ...); };
    // One NaN or infinite number is enough to reject the phrase. The tracks are adopted only after
    // this test has passed.
    const bool isWhole = _toneScale && _timeTrack &&
                         areFinite(getArrPlayTempo(), getArrPitch(), getArrFormant(), getArrPortamentoTime(),
                                   _arrCurrentPos, _arrPlayRangeStartPos, _arrPlayRangeEndPos);
    if (!isWhole || !adoptDecodedTracks())
        coder->setFailureReason("Damaged data: a phrase lacks some of its members."_zk);
}

// False when a track stands in two places.
bool SXArrangement::adoptDecodedTracks() {
    for (SXTrack* track : _tracks) {
        // An adopted track already has an arrangement, so in a list A, B, A the third entry fails.
        if (track->getArrangement())
            return false;
        track->_setArrangement(this);
    }
    // Has to follow the loop: a current track that isn't in the list has not been given this
    // arrangement and is dropped.
    if (_currentTrack && _currentTrack->getArrangement() != this)
        _currentTrack = nullptr;
    return true;
}

void SXArrangement::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    adoptTimeTrack();
    // The range is stored in time only. Its quanta depend on the time track, which is adopted
    // first.
    _arrPlayRangeStartQuanta = _timeTrack->getQuantaForTime(_arrPlayRangeStartPos);
    _arrPlayRangeEndQuanta = _timeTrack->getQuantaForTime(_arrPlayRangeEndPos);
    _playRangeIsAroundSound = _userInfo->containsKey(getRangeAroundSoundKey());
    _toneScale->_setSuperobject(this);
    if (_audioMixer) {
        if (!_audioMixer->getSuperobject())
            _audioMixer->setSuperobject(this);
        _audioMixer->setFilePlayer(newFilePlayer());
    }
    postDidChange(this);
}
