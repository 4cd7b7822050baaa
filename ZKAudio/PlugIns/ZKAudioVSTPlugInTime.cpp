/*
 * Tells effects where the song is. Once a buffer, followSong notes tempo, time signature, beat and
 * system time in _song, with 0 for what isn't known. It has to run before the effects ask, or
 * getTimeInfo answers with what the last buffer noted. getTimeInfo turns the notes into a VST
 * record and flags the values that are known. Cycle and play state are not noted but read from the
 * time manager at each request.
 */
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/Time/ZKTransport.h"

// Where the song is, for effects that follow it.

namespace {

constexpr double usualTempo = 120;

void addCycle(VstTimeInfo& info, ZKAudioTimeManager* timeManager) {
    const auto setup = timeManager->readSetup();
    if (!setup->cycleStart || !setup->cycleEnd)
        return;
    const double start = ZKFindBeat(setup->cycleStart, timeManager).value_or(0);
    const double end = ZKFindBeat(setup->cycleEnd, timeManager).value_or(0);
    // One end without a beat leaves out the whole cycle, and the flag is set only once both
    // positions are in.
    if (start == 0 || end == 0)
        return;
    info.cycleStartPos = start;
    info.cycleEndPos = end;
    info.flags |= kVstCyclePosValid;
}

} // namespace

// Time stamp and time environment are the audio thread's. It notes what they say, once a buffer.
void ZKAudioVSTPlugIn::followSong() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioTimeEnvironment* environment = timeManager->getTimeEnvironment();
    _song.tempo = environment && environment->isTempoValid() ? environment->getTempo() : 0;
    int32_t numerator = 0, denominator = 0;
    if (environment && environment->isTimeSignatureValid())
        environment->getTimeSignature(&numerator, &denominator);
    _song.numerator = numerator;
    _song.denominator = denominator;

    ZKAudioTimeStamp* timeStamp = timeManager->getTimeStamp();
    const double beat = ZKFindBeat(timeStamp, timeManager).value_or(0);
    if (timeStamp && !timeStamp->isBeatValid() && timeStamp->isSongTimeValid())
        timeStamp->setBeat(beat); // the next one need not convert it again
    _song.beat = beat;
    _song.systemTime = timeStamp && timeStamp->isSystemTimeValid() ? timeStamp->getSystemTime() : 0;
}

// The record stays as it is until the same thread asks again.
VstTimeInfo* ZKAudioVSTPlugIn::getTimeInfo(ZKAudioVSTPlugIn* plugIn) {
    // Without a plug-in there is still an answer: the usual tempo of 120, with no position and no
    // time signature.
    static const Song noSong;
    thread_local VstTimeInfo info;
    const Song& song = plugIn ? plugIn->_song : noSong;
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();

    // The whole record is written anew, so no value or flag of the last answer is left. The tempo
    // is flagged in any case, since the usual one fills a gap.
    info = {.sampleRate = plugIn ? plugIn->getSampleRate() : 0, .tempo = song.tempo, .flags = kVstTempoValid};
    if (info.tempo == 0)
        info.tempo = usualTempo;
    if (song.numerator != 0) {
        info.timeSigNumerator = song.numerator;
        info.timeSigDenominator = song.denominator;
        info.flags |= kVstTimeSigValid;
    }
    if (song.beat != 0) {
        info.ppqPos = song.beat;
        info.flags |= kVstPpqPosValid;
    }
    if (song.systemTime != 0) {
        info.nanoSeconds = song.systemTime * 1e9;
        info.flags |= kVstNanosValid;
    }
    addCycle(info, timeManager);
    if (timeManager->isPlaying())
        info.flags |= kVstTransportPlaying | (timeManager->getCycleMode() == 1 ? kVstTransportCycleActive : 0);
    return &info;
}
