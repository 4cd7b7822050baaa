/*
 * Keeps the program, parameter values, tempo and saved state of the instrument in step on the
 * editing side. A state is unarchived to a program, which is given its tempo and its processors
 * before it is published in place of the old one; saving puts the parameter values and a chosen
 * tempo into the program's dictionary and archives the whole. Idle calls look for missing sounds,
 * pass on the tempo and clear away what was retired. A state that cannot be read is kept and
 * handed back unchanged while the program has no key mappings.
 */
#include "Orvo/Engine/OVInstrument.h"

#include "Orvo/Engine/OVArchives.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVEditorNote.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "ZKAudio/Processing/ZKAudioProcessorEvent.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cmath>

// The editing side of the instrument. What the audio thread does stands in a source of its own.

ZK_DESCRIBE(OVInstrument);

namespace {

constexpr int32_t eightPairs = 16;

ZKString* getParameterValuesKey() { return "indexedParameters"_zk; }
ZKString* getTempoKey() { return "hostTempo"_zk; }
ZKString* getLastHostTempoKey() { return "lastHostTempo"_zk; }

bool isTempo(double tempo) { return std::isfinite(tempo) && tempo > 0; }

// A number that is no usable tempo, such as 0, a negative or an infinite one, counts as if it were
// absent.
std::optional<double> readTempo(ZKDictionary* dictionary, ZKString* key) {
    const auto* tempo = dictionary->getObjectForKey<ZKNumber>(key);
    return tempo && isTempo(tempo->getDoubleValue()) ? std::optional(tempo->getDoubleValue()) : std::nullopt;
}

} // namespace

void OVInstrument::initObject() {
    Inherited::initObject();
    _auditionVoice = ZKNew<OVAuxVoice>();
    _auditionVoice->setInstrument(this);
    setProgram(ZKNew<OVProgram>());
}

void OVInstrument::releaseObjects() {
    for (ZKPolyMidiInstrumentVoice* voice : getVoices()) // they hold what they play
        voice->kill();
    _auditionVoice->kill();
    if (OVProgram* program = getProgram())
        program->releaseResources();
    Inherited::releaseObjects();
}

void OVInstrument::prepare() {
    Inherited::prepare();
    getProgram()->prepareKeyMappingProcessors();
    // The audition voice gets its rate, buffer size and format before it runs.
    _auditionVoice->setSampleRate(getSampleRate());
    _auditionVoice->setBufferSize(getBufferSize());
    _auditionVoice->setOutputChannelFormat(getOutputChannelFormat());
    _auditionVoice->run();
}

void OVInstrument::unprepare() {
    _auditionVoice->stop();
    Inherited::unprepare();
}

// -- What it is

bool OVInstrument::supportsChannelFormats(int32_t input, int32_t output) {
    const int32_t outputCount = ZKAudioGetChannelCount(output);
    return ZKAudioGetChannelCount(input) == 0 && (outputCount == 1 || outputCount == 2 || outputCount == eightPairs);
}

ZKString* OVInstrument::getName() { return "VaspenInstrument"_zk; }

ZKString* OVInstrument::getEditorControllerClassName() { return "OVProcessorController"_zk; }

ZKList* OVInstrument::getOutputChannelGroups() {
    if (getOutputChannelCount() != eightPairs)
        return Inherited::getOutputChannelGroups();
    ZKList* groups = ZKNew<ZKList>().autorelease();
    // Channels 1, 3 ... 15 give eight stereo groups, from 1-2 to 15-16.
    for (int32_t channel = 1; channel < eightPairs; channel += 2)
        groups->addObject(ZKDictionary::createWithObjectsAndKeys(
            ZKString::createWithFormat("Vaspen %i-%i", channel, channel + 1), "name"_zk,
            ZKNumber::createWithInt(ZKAudioStereo), "channelFormat"_zk));
    return groups;
}

// -- Parameters

int32_t OVInstrument::getParameterCount() { return OVProgram::parameterCount; }

void OVInstrument::setParameterValue(float value, int32_t index) {
    if (index < 0 || index >= getParameterCount())
        return;
    // NaN would pass through the clamp, so what is not finite becomes 0 first; 1.5 becomes 1.
    _parameterValues[static_cast<size_t>(index)] = std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0;
    Inherited::setParameterValue(value, index);
}

float OVInstrument::getParameterValue(int32_t index) {
    return index >= 0 && index < getParameterCount() ? _parameterValues[static_cast<size_t>(index)].load() : 0;
}

ZKString* OVInstrument::getParameterName(int32_t index) {
    return ZKString::createWithFormat("Vaspen Parameter %i", index + 1);
}

// -- The program

void OVInstrument::setProgram(OVProgram* program) {
    ZKAssert(program);
    // A new program makes both kept states obsolete. Whoever wants to keep one has to set it after
    // this call.
    _unreadableState = _storedState = nullptr;
    if (OVProgram* old = getProgram(); old && old != program)
        old->releaseResources();
    // Found while the members still hold the tempos of the old program, since these serve as
    // fallbacks.
    const Tempo tempo = findTempoForProgram(program);
    program->setInstrument(this);
    program->prepareKeyMappingProcessors();
    program->setTempoForKeyMappings(tempo.host);
    // The same program may be set again; then it is neither released above nor published anew.
    if (program != getProgram())
        _program.set(program);
    _hostTempo = tempo.host; // not before: what is held plays at that of the old program
    _lastHostTempo = tempo.lastHost;
    // Reads the mode from getProgram(), so the new program must be in place.
    applyVoiceMode();
    notifyParameterObservers(ProgramWasReplaced, true);
}

// A program without autosync takes its stored tempo, or else the present one. With autosync, 90
// stored beside a host tempo of 120 gives 90 and 120, so that isTempoChosen() still sees a choice.
// If one of the two is absent, both become the last tempo of the host.
OVInstrument::Tempo OVInstrument::findTempoForProgram(OVProgram* program) const {
    const std::optional<double> tempo = readTempo(program->getDictionary(), getTempoKey());
    const std::optional<double> lastHostTempo = readTempo(program->getDictionary(), getLastHostTempoKey());
    if (!program->isAutosyncTempo())
        return {tempo.value_or(_hostTempo), _lastHostTempo};
    if (tempo && lastHostTempo)
        return {*tempo, *lastHostTempo};     // a host with another one replaces both
    return {_lastHostTempo, _lastHostTempo}; // another one was chosen for the old program
}

// Solo lets a new note replace the old one. Modes other than Solo and Multi are logged and then
// play like Multi.
void OVInstrument::applyVoiceMode() {
    const int32_t voiceMode = getProgram()->getVoiceMode();
    if (voiceMode == OVProgram::Solo)
        return setNoteOnMode(ReplacesNotes);
    if (voiceMode != OVProgram::Multi)
        ZKLog("Voice mode %i is not implemented yet: notes have voices of their own.", voiceMode);
    setNoteOnMode(AddsNote);
}

bool OVInstrument::sendEditorNote(int32_t key, int32_t velocity) {
    if (_isRenderingOffline)
        return false;
    // Only a press prepares the mapping, and does so before the note is queued.
    if (OVKeyMapping* mapping = velocity > 0 ? getProgram()->getKeyMapping(key) : nullptr)
        mapping->prepareForEditor();
    enqueueEvent(ZKAudioProcessorEvent::createWithMidiEvent(OVEditorNote::create(key, velocity), 0));
    return true;
}

void OVInstrument::setHostTempo(double tempo) {
    if (!isTempo(tempo))
        return;
    _hostTempo = tempo;
    getProgram()->setTempoForKeyMappings(tempo);
}

/// Once for each key that is pressed, however long it is held: their disk may be slow.
void OVInstrument::lookForMissingSounds() {
    // Read once, so that the note compared is also the note looked up.
    const int32_t note = _lastNote;
    if (std::exchange(_searchedNote, note) == note)
        return;
    const OVKeyMapping* key = getProgram()->getKeyMapping(note);
    if (key && key->hasMissingSounds())
        OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks();
}

void OVInstrument::updateWhileIdle() {
    // Comes first, so that a soundbank mounted by this search shows in the count below during the
    // same call.
    lookForMissingSounds();
    if (OVSoundbankRegistry::getSharedRegistry()->getMountCount() != _knownMountCount)
        reviveSilentKeys();
    if (!_isRenderingOffline) // a file gets its times by the song, and not by when the host is idle
        getProgram()->setTempoForKeyMappings(_hostTempo);
    getProgram()->purgeRetiredKeyMappings();
    _program.collect();
    OVPhrasePlayer::collect();
}

// For offline rendering, when updateWhileIdle() leaves the times alone. The host's tempo is
// followed first, then given to the key mappings.
void OVInstrument::timeNotesForFile() {
    followHostTempo();
    getProgram()->setTempoForKeyMappings(_hostTempo);
}

void OVInstrument::reviveSilentKeys() {
    // Noted before the keys are revived: a soundbank mounted meanwhile changes the count again and
    // is seen at the next idle call.
    _knownMountCount = OVSoundbankRegistry::getSharedRegistry()->getMountCount();
    if (getProgram()->reviveSilentKeys())
        notifyParameterObservers(KeyWasReplaced, true);
}

// Without autosync the tempo always counts as chosen. With it, 90 beside a host tempo of 120 is a
// choice, unless the instrument is on its way back to the host's tempo; 120 beside 120 is none.
bool OVInstrument::isTempoChosen() const noexcept {
    return !(*readProgram())->isAutosyncTempo() || (_hostTempo != _lastHostTempo && !_returnsToHostTempo);
}

// A key held by both host and editor stays down until both have let go. The index is not checked,
// so the key must be within the program's range.
bool OVInstrument::isKeyDown(int32_t key) const {
    const auto& isHeldBy = _keyIsHeldBy[static_cast<size_t>(key)];
    return isHeldBy[Host] || isHeldBy[Editor];
}

bool OVInstrument::isAnyKeyDown() const {
    for (int32_t key = 0; key < OVProgram::keyCount; ++key)
        if (isKeyDown(key))
            return true;
    return false;
}

// -- State

ZKData* OVInstrument::getParameterState() {
    // Saving again must not replace data that could not be read with an empty program. Once there
    // are key mappings, the program itself is saved.
    if (_unreadableState && !getProgram()->hasKeyMappings())
        return _unreadableState;
    try {
        // If archiving raises, the assignment does not happen and the state stored before is
        // returned, which is null if there was none.
        _storedState = archiveProgram();
    } catch (ZKException* exception) {
        exception->log();
    }
    // A further reference is autoreleased, so the caller's data do not depend on the member, which
    // the next save replaces.
    return ZKRef<ZKData>(_storedState).autorelease();
}

// Parameter values and tempo travel in the program's own dictionary, where takeState() and
// findTempoForProgram() find them again.
ZKData* OVInstrument::archiveProgram() {
    const ZKRef<ZKList> values = ZKNew<ZKList>();
    for (const std::atomic<float>& value : _parameterValues)
        values->addObject(ZKNumber::createWithFloat(value));
    ZKDictionary* dictionary = getProgram()->getDictionary();
    dictionary->setObjectForKey(values, getParameterValuesKey());
    storeTempo(dictionary);
    return ZKNew<ZKArchiver>()->getDataForRootObject(getProgram());
}

/// What the user has chosen, and beside which tempo of the host, if the program follows that: the next host may have
/// another.
void OVInstrument::storeTempo(ZKDictionary* dictionary) const {
    const bool isChosen = isTempoChosen();
    // Both entries go first, so that nothing is left of an earlier save. A program without
    // autosync then stores one tempo, a chosen tempo under autosync is stored with that of the
    // host, and otherwise none is stored.
    dictionary->removeObjectForKey(getTempoKey());
    dictionary->removeObjectForKey(getLastHostTempoKey());
    if (isChosen)
        dictionary->setObjectForKey(ZKNumber::createWithDouble(_hostTempo), getTempoKey());
    if (isChosen && getProgram()->isAutosyncTempo())
        dictionary->setObjectForKey(ZKNumber::createWithDouble(_lastHostTempo), getLastHostTempoKey());
}

void OVInstrument::setParameterState(ZKData* state) {
    // Also for the lists of all panels: the sounds of this state may be open since before.
    OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks();
    // An unreadable state is kept only if it holds data and no key mappings would be hidden by it.
    if (takeState(state, true) || !state || state->getLength() == 0 || getProgram()->hasKeyMappings())
        return;
    _unreadableState = state;
    _hasNewUnreadableState = true;
}

bool OVInstrument::loadProgram(ZKData* state) { return takeState(state, false); }

// Until the data have proved to be a program nothing is changed, so after a failure the old
// program plays on.
bool OVInstrument::takeState(ZKData* state, bool isOfSession) {
    const ZKRef<OVProgram> program = ZKCast<OVProgram>(OVNewObjectWithData(state));
    if (!program) {
        ZKLog("OVInstrument::loadProgram(): Not a OVProgram");
        return false;
    }
    program->resetKeyMappingsAfterDecoding();
    // Without this entry, findTempoForProgram() gives a program with autosync the last tempo of
    // the host.
    if (!isOfSession) // a tempo that was typed beside that of the host belongs to another song
        program->getDictionary()->removeObjectForKey(getLastHostTempoKey());
    setProgram(program);
    // After setProgram(), which clears the stored state.
    _storedState = state;
    int32_t index = 0;
    // The place in the list is the index, as archiveProgram() wrote it. Surplus values are ignored
    // by setParameterValue(), and a shorter list leaves the other parameters as they are.
    for (ZKNumber* value : ZKEach<ZKNumber>(program->getDictionary()->getObjectForKey<ZKList>(getParameterValuesKey())))
        setParameterValue(value->getFloatValue(), index++);
    return true;
}
