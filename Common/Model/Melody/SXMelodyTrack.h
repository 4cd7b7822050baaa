#pragma once

#include "ZKFoundation/ZKForward.h"

class SXMelody;
class SXTimeTrack;
class SXWaveSegment;
class ZKAudioMixerTrack;
class ZTToneScale;

/// What a melody, its notes, its wave segments and its source waves ask of the track that the melody lies in, and
/// through it of the track's arrangement. The melody answers it: `note->getMelody()->getTrack()`.
///
/// SXTrack is one: `class SXTrack : public ZKModelObject, public SXMelodyTrack`.
class SXMelodyTrack {
public:
    virtual ~SXMelodyTrack() = default;

    /// The track itself: the melody's superobject, and the way to the undo manager.
    virtual ZKModelObject* getTrackObject() = 0;

    // -- The arrangement. A track that lies in none answers null, or the value that changes nothing.

    /// Whom notifications about the arrangement name as their sender.
    virtual ZKModelObject* getArrangementObject() = 0;
    virtual SXTimeTrack* getTimeTrack() = 0;
    virtual ZTToneScale* getToneScale() = 0;
    /// Phrase seconds in a real second; 1.
    virtual double getPlayTempo() = 0;
    /// 1.
    virtual float getGlobalPitchRatio() = 0;
    /// The melody whose timing others follow when they are quantized.
    virtual SXMelody* getQuantizeMaster() = 0;

    /// Widens the arrangement's sound range to its notes, or tells that the range is locked.
    virtual void checkSoundRange() = 0;
    /// The arrangement takes the tempo map of the melody's sound, from the melody's start if it is to be aligned.
    virtual void adoptSourceWaveTimeScale(SXMelody* melody, bool aligns) = 0;
    /// The arrangement takes the tone scale of a sound, unless it has a key.
    virtual void adoptToneScale(ZTToneScale* detectedToneScale) = 0;
    /// Posts "ArrangementDidChangeNotification".
    virtual void postArrangementDidChange() = 0;

    // -- What plays the melody

    /// Made on first use.
    virtual ZKAudioMixerTrack* getMixerTrack() = 0;
    /// Undoable, both.
    virtual void _addWaveSegmentToPlayChain(SXWaveSegment* waveSegment) = 0;
    virtual void _removeWaveSegmentFromPlayChain(SXWaveSegment* waveSegment) = 0;

    /// Connects the melody's notes to where it sends them.
    virtual void createMidiSender() = 0;
    virtual void removeMidiSender() = 0;
    /// The melody has prepared other MIDI events. The sender, if there is one, plays on in them.
    virtual void midiSendEventsDidChange() = 0;
};
