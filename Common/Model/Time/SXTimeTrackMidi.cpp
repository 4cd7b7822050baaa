#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>
#include <map>

// The map as meta events of a standard MIDI file.

namespace {

class TempoMapWriter {
public:
    TempoMapWriter(int32_t startQuanta, int32_t endQuanta) : _startQuanta(startQuanta), _endQuanta(endQuanta) {}

    /// What holds at the start of the file, which may lie within the bar position, or before the first one.
    void addFirst(const SXBarTimeDefinition* barPosition) {
        addSignature(barPosition, 0);
        addTempo(0, barPosition->getTempo());
        addIndividualBeats(barPosition);
        addCutBar(barPosition);
    }

    void addNext(const SXBarTimeDefinition* barPosition) {
        const int32_t position = barPosition->getStartQuanta() - _startQuanta;
        if (barPosition->getSignatureNum() != _signatureNum || barPosition->getSignatureDenom() != _signatureDenom)
            addSignature(barPosition, position);
        if (!barPosition->hasIndividualBeats())
            addTempo(position, barPosition->getTempo());
        addIndividualBeats(barPosition);
        addCutBar(barPosition);
    }

    void addKey(const ZTToneScale* toneScale) {
        _events->addObject(
            SXMidiEvent::createKeySignature(0, toneScale->getKeyAccidentals(), toneScale->isMinorPatternWithFifth()));
    }

    ZKList* getEvents() {
        for (const auto& [position, tempo] : _tempos)
            _events->addObject(SXMidiEvent::createTempo(position, static_cast<float>(tempo)));
        _events->sortUsingFunction([](ZKObject* a, ZKObject* b, void*) { return a->compare(b); });
        return _events.autorelease();
    }

private:
    void addSignature(const SXBarTimeDefinition* barPosition, int32_t position) {
        _signatureNum = barPosition->getSignatureNum();
        _signatureDenom = barPosition->getSignatureDenom();
        _events->addObject(SXMidiEvent::createTimeSignature(position, _signatureNum, _signatureDenom));
    }

    // They last for one bar. Like those before it, the bars after it have the tempo of the bar position.
    void addIndividualBeats(const SXBarTimeDefinition* barPosition) {
        if (!barPosition->hasIndividualBeats())
            return;
        const std::vector<double>& beats = barPosition->getIndividualBeats();
        int32_t position = barPosition->getStartQuanta() - _startQuanta;
        for (size_t i = 0; i + 1 < beats.size(); ++i, position += SXQuantaPerSixteenth)
            addTempo(position, 15 / (beats[i + 1] - beats[i]));
        const SXBarTimeDefinition* next = barPosition->getNextBarPosition();
        const int32_t end = next ? std::min(next->getStartQuanta(), _endQuanta) : _endQuanta;
        if (position + _startQuanta < end)
            addTempo(position, barPosition->getTempo());
    }

    // The next bar position may begin before the last bar is over. A file has all of its quarter notes: those
    // that nobody hears pass in a moment there, or all that follows would be late.
    void addCutBar(const SXBarTimeDefinition* barPosition) {
        constexpr double tolerance = 0.001;
        const SXBarTimeDefinition* next = barPosition->getNextBarPosition();
        if (!next)
            return;
        const double end = next->getExternalTime();
        if (std::abs(end - barPosition->getTimeForQuarterNotes(next->getStartQuarterNotes())) < tolerance)
            return;
        const int32_t cut = barPosition->getQuantaForTime(end - tolerance);
        const int32_t rest = next->getStartQuanta() - cut;
        if (rest <= 0)
            return;
        _tempos.erase(_tempos.upper_bound(std::max(cut - _startQuanta, 0)), _tempos.end());
        addTempo(cut - _startQuanta, 60 * SXGetQuarterNotesOfQuanta(rest) / tolerance);
    }

    // A file has no times before its start: there the last tempo from before holds.
    void addTempo(int32_t position, double tempo) { _tempos[std::max(position, 0)] = tempo; }

    const int32_t _startQuanta; ///< of the file
    const int32_t _endQuanta;
    int32_t _signatureNum = 0;
    int32_t _signatureDenom = 0;
    std::map<int32_t, double> _tempos; ///< by their positions
    ZKRef<ZKList> _events = ZKNew<ZKList>();
};

} // namespace

ZKList* SXTimeTrack::createMidiTempoMapEvents(double startTime, double endTime, int32_t startQuanta,
                                              ZTToneScale* toneScale, bool withKeySignature) const {
    TempoMapWriter writer(startQuanta, getQuantaForTime(endTime));
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(startTime);
    writer.addFirst(barPosition);
    if (withKeySignature && toneScale)
        writer.addKey(toneScale);
    while ((barPosition = barPosition->getNextBarPosition()) && barPosition->getExternalTime() < endTime)
        writer.addNext(barPosition);
    return writer.getEvents();
}
