/*
 * Flattens an arrangement into text, one line for each melody with notes, so that two readings of
 * a song can be compared as strings.
 */
#pragma once

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "tests/Common/Application/SampleApplication.h"

#include <cstdio>

/// Each melody with notes on a line: "Lead 60@0.00 64@0.50".
inline std::string describePhrase(SXArrangement* phrase) {
    std::string text;
    for (SXMelody* melody : ZKEach<SXMelody>(phrase->getMelodiesWithNotes())) {
        text += melody->getMelodyName()->getUTF8String();
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes())) {
            char words[64];
            // Pitches are in cents, so 6000 prints as 60, and 6049 does too.
            std::snprintf(words, sizeof words, " %.0f@%.2f", note->getPitch() / 100, note->getStartTime());
            text += words;
        }
        text += '\n';
    }
    return text;
}
