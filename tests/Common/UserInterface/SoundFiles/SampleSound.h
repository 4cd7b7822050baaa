/*
 * Makes test files out of one list of notes. One path renders them as decaying sine tones into a
 * mono sound file, the other puts the same notes into MIDI data beside a time offset, archived
 * next to the sound. Both must get the same notes, or the analysis tells of other notes than are
 * heard.
 */
#pragma once

#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SoundFiles/MonoSound.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <cmath>
#include <span>

/// A recording at 8 kHz that fades from note to note, and its notes as the analysis file tells them.
struct SampleSound {
    struct Note {
        double start; ///< seconds, as is the length
        double length;
        uint8_t key;
    };

    static constexpr int32_t sampleRate = 8000;

    static void write(ZKFilePath* path, double duration, std::span<const Note> notes) {
        std::vector<float> samples(static_cast<size_t>(duration * sampleRate));
        for (const Note& note : notes)
            for (double time = 0; time < note.length; time += 1.0 / sampleRate) {
                const auto sample = static_cast<size_t>(std::lround((note.start + time) * sampleRate));
                // Rises for 25 ms, then decays to about 0.08 at the note's end.
                const double level = std::min(time * 40, 1.0) * std::exp(-2.5 * time / note.length);
                // Drops what lies past the end, and before 0 too, as a negative index wraps to a
                // huge one.
                if (sample < samples.size())
                    samples[sample] =
                        static_cast<float>(level * std::sin(2 * M_PI * 440 * std::exp2((note.key - 69) / 12.0) * time));
            }
        writeMonoSound(path, std::move(samples), sampleRate);
    }

    /// At 120 quarter notes a minute. The notes begin that many seconds after the sound.
    static void writeAnalysis(ZKFilePath* path, std::span<const Note> notes, double timeOffset,
                              int32_t beatsPerBar = 4) {
        // Two quarters a second, 3072 quanta each: a note at 1.5 s with an offset of 0.5 s starts
        // at 6144.
        constexpr double quantaPerSecond = 2 * 3072;
        const ZKRef<ZKList> events = ZKNew<ZKList>();
        for (const Note& note : notes) {
            const auto start = static_cast<int32_t>((note.start - timeOffset) * quantaPerSecond);
            const auto end = static_cast<int32_t>((note.start - timeOffset + note.length) * quantaPerSecond);
            events->addObject(SXMidiEvent::createMessage(start, 0x90, note.key, 64));
            events->addObject(SXMidiEvent::createMessage(end, 0x80, note.key, 64));
        }
        ZKList* tempoMap = ZKList::createWithObjects(SXMidiEvent::createTempo(0, 120),
                                                     SXMidiEvent::createTimeSignature(0, beatsPerBar, 4));
        ZKData* midi = SXMidiFile::createDataWithTracks(ZKList::createWithObjects(tempoMap, events, events, events));
        // Reverses the bytes in place, so the starts must be computed before this.
        ZKSwapBytes64(&timeOffset);
        writeEntries(path, midi, ZKData::createWithBytes(&timeOffset, sizeof timeOffset));
    }

    static void writeEntries(ZKFilePath* path, ZKData* midi, ZKData* offset = nullptr) {
        ZKDictionary* entries = ZKDictionary::createWithObjectsAndKeys(midi, "MIDI"_zk, offset, "MITO"_zk, nullptr);
        // The suffix is added to the whole name: "a.wav" gets "a.wav.sxd".
        ZKNew<ZKArchiver>()->writeObjectsToFile(entries, pathOf(textOf(path) + ".sxd"));
    }
};
