#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>

// The map as meta events of a standard MIDI file.

namespace {

class TempoMapWriter {
public:
    /// What holds at the start of the file, which may lie within the bar position.
    void addFirst(const SXBarTimeDefinition* barPosition, int32_t position) {
        addSignature(barPosition, 0);
        addTempos(barPosition, barPosition->hasIndividualBeats() ? position : 0);
    }

    void addNext(const SXBarTimeDefinition* barPosition, int32_t position) {
        if (barPosition->getSignatureNum() != _signatureNum || barPosition->getSignatureDenom() != _signatureDenom)
            addSignature(barPosition, position);
        addTempos(barPosition, position);
    }

    void addKey(const ZTToneScale* toneScale) {
        _events->addObject(
            SXMidiEvent::createKeySignature(0, toneScale->getKeyAccidentals(), toneScale->isMinorPatternWithFifth()));
    }

    ZKList* getEvents() {
        if (_firstTempo)
            _events->addObject(_firstTempo);
        _events->sortUsingFunction([](ZKObject* a, ZKObject* b, void*) { return a->compare(b); });
        return _events.autorelease();
    }

private:
    void addSignature(const SXBarTimeDefinition* barPosition, int32_t position) {
        _signatureNum = barPosition->getSignatureNum();
        _signatureDenom = barPosition->getSignatureDenom();
        _events->addObject(SXMidiEvent::createTimeSignature(position, _signatureNum, _signatureDenom));
    }

    void addTempos(const SXBarTimeDefinition* barPosition, int32_t position) {
        if (!barPosition->hasIndividualBeats())
            addTempo(position, barPosition->getTempo());
        const std::vector<double>& beats = barPosition->getIndividualBeats();
        for (size_t i = 0; i + 1 < beats.size(); ++i)
            addTempo(position + static_cast<int32_t>(i) * SXQuantaPerSixteenth, 15 / (beats[i + 1] - beats[i]));
    }

    // A file has no times before its start: there the last tempo from before holds.
    void addTempo(int32_t position, double tempo) {
        SXMidiEvent* event = SXMidiEvent::createTempo(std::max(position, 0), static_cast<float>(tempo));
        if (position <= 0)
            _firstTempo = event;
        else
            _events->addObject(event);
    }

    int32_t _signatureNum = 0;
    int32_t _signatureDenom = 0;
    ZKRef<SXMidiEvent> _firstTempo;
    ZKRef<ZKList> _events = ZKNew<ZKList>();
};

} // namespace

ZKList* SXTimeTrack::createMidiTempoMapEvents(double startTime, double endTime, int32_t startQuanta,
                                              ZTToneScale* toneScale, bool withKeySignature) const {
    TempoMapWriter writer;
    const SXBarTimeDefinition* barPosition = getBarPositionForTime(startTime);
    writer.addFirst(barPosition, barPosition->getStartQuanta() - startQuanta);
    if (withKeySignature && toneScale)
        writer.addKey(toneScale);
    while ((barPosition = barPosition->getNextBarPosition()) && barPosition->getExternalTime() < endTime)
        writer.addNext(barPosition, barPosition->getStartQuanta() - startQuanta);
    return writer.getEvents();
}
