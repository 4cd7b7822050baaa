/*
 * Turns tables of recordings, written melodies and instruments into one list of phrases.
 * createAll() makes no sound itself: it fills in place, key and beats, and gives each phrase a
 * function that reads a file or runs the synthesizer when somebody calls it. Recordings and
 * melodies are levelled there, single notes are not. The list holds the recordings first, then the
 * melodies, the notes of the instruments and at last the drums.
 */
#include "tools/Play/DemoPhrase.h"

#include "tools/Play/MelodySynthesizer.h"

namespace {

// The slash at the end is needed, since the name of the recording is appended directly. A missing
// file shows only when the phrase is recorded, not in createAll().
constexpr const char* recordingsFolder = "/usr/share/sonic-pi/samples/";
// For the written melodies only. Recordings are taken as they are read, so their beats have to be
// stated in the table.
constexpr double tempo = 110;

/// Of 0 beats when it is played once.
struct Recording {
    const char* place;
    const char* name;
    int32_t beats;
};

constexpr Recording recordings[] = {
    {"Drums/Amen", "loop_amen", 4},
    {"Drums/Breakbeat", "loop_breakbeat", 4},
    {"Drums/Compus", "loop_compus", 16},
    {"Drums/Electric", "loop_electric", 4},
    {"Drums/Industrial", "loop_industrial", 2},
    {"Drums/Mehackit", "loop_mehackit1", 4},
    {"Drums/Mika", "loop_mika", 16},
    {"Drums/Percussion", "loop_perc1", 4},
    {"Drums/Safari", "loop_safari", 16},
    {"Drums/Tabla", "loop_tabla", 16},
    {"Voices/Robot Call", "mehackit_robot4", 0},
    {"Voices/Robot Talk", "mehackit_robot6", 0},
    {"Voices/Phone", "mehackit_phone3", 0},
};

// Key and beats are not written here, as createAll() asks the melody for them.
struct WrittenPhrase {
    const char* place;
    Melody melody;
};

/// In A minor. What sounds with any chord has no third.
constexpr WrittenPhrase melodies[] = {
    {"Drums/Soft Beat", {Melody::drums, 4, "C2+F#2 . F#2 . C#2+F#2 . F#2 C2 F#2 . C2+F#2 . C#2+F#2 . F#2 F#2"}},
    {"Drums/Full Beat",
     {Melody::drums, 4, "C2+F#2 F#2 F#2 F#2 D2+F#2 F#2 F#2 C2+F#2 F#2 C2+F#2 C2+F#2 F#2 D2+F#2 F#2 A#2 -"}},
    {"Drums/Dance Beat", {Melody::drums, 4, "C2 F#2 A#2 F#2 C2+D2 F#2 A#2 F#2 C2 F#2 A#2 F#2 C2+D2 F#2 A#2 C2+F#2"}},
    {"Drums/Crash", {Melody::drums, 1, "C2+C#3 . . ."}},
    {"Basses/Rolling Bass", {33, 4, "A1 - - . . . A1 . A2 - . . E2 - A1 ."}},
    {"Basses/Octave Bass", {39, 4, "A1 . A2 . A1 . A2 . A1 . A2 . E2 . A2 ."}},
    {"Basses/Slow Bass", {35, 2, "A1 - - - - . E2 -"}},
    {"Basses/Walking Bass", {32, 2, "A1 - C2 - D2 - E2 - G2 - E2 - D2 - B1 -"}},
    {"Basses/Slap Bass", {36, 4, "A1 . . A2 . . A1 . . A1 A2 . G2 . E2 ."}},
    {"Keys/Pulse", {4, 4, "A3 - . A3 - . A3 - . A3 - . A3 - A3 ."}},
    {"Keys/Arpeggio", {46, 4, "A3 B3 E4 A4 B4 A4 E4 B3 A3 B3 E4 A4 B4 A4 E4 B3"}},
    {"Keys/Ringing Keys", {4, 1, "A3 - - - - - . ."}},
    {"Keys/Ballad",
     {0, 2,
      "A2+A3+C4+E4 - E4 - C4 - E4 - F2+A3+C4+F4 - F4 - C4 - F4 - "
      "C3+G3+C4+E4 - E4 - C4 - E4 - G2+G3+B3+D4 - D4 - B3 - D4 -"}},
    {"Guitars/Picked Guitar", {24, 4, "A2 - E3 - A3 - C4 - E4 - C4 - A3 - E3 -"}},
    {"Guitars/Strummed Guitar",
     {25, 4, "A2+E3+A3+C4+E4 - - . A3+C4+E4 - E3+A3+C4+E4 - . A3+C4+E4 - . A3+C4+E4 - E4 ."}},
    {"Guitars/Muted Guitar", {28, 4, "A2 . A2 A2 . A2 . A2 A2 . A2 . E3 . A2 ."}},
    {"Strings/Long Cello", {42, 2, "A3 - - - - - - ."}},
    {"Strings/Rising Violin", {40, 2, "A3 - - - B3 - - - C4 - - - E4 - - -"}},
    {"Voices/Ahh", {52, 2, "A3 - - - - - - ."}},
    {"Voices/Doo", {53, 4, "A3 - . . A3 . . . A3 - . A3 . . A3 ."}},
    {"Leads/Flute",
     {73, 2,
      "E5 - - G5 - E5 D5 - C5 - - - . A4 C5 D5 "
      "E5 - - D5 E5 - G5 - D5 - - - - - . ."}},
    {"Leads/Saxophone",
     {65, 2,
      "A4 - - G4 E4 - G4 A4 C5 - - - A4 - - - "
      "G4 - - E4 G4 - A4 - B4 - - - D5 - - ."}},
    {"Leads/Trumpet", {59, 2, "A4 - C5 D5 E5 - - . D5 - C5 A4 G4 - A4 -"}},
    {"Leads/Marimba", {12, 4, "A4 . C5 . E5 . D5 C5 . A4 . G4 . A4 . ."}},
    {"Leads/Whistle", {78, 2, "E5 - D5 E5 G5 - - - E5 - D5 - C5 - A4 -"}},
};

// The kind decides in addNote() how long a note is played, whether it repeats and whether it is
// given a key. Without any bit it rings out once and has a pitch.
struct Instrument {
    /// Bits. What has no pitch of its own may be a drum, or an organ with stops far below its keys.
    enum Kind : uint8_t { Ringing = 0, Sustained = 1, Untuned = 2 };

    const char* folder;
    // The one that is played, which need not be the first that the folder stands for: "057 Brass"
    // plays 61, which would be 062 when counted from 1 as the folders are.
    int32_t number; ///< from 0
    int32_t kind = Ringing;
};

constexpr Instrument instruments[] = {
    {"001 Piano", 0},
    {"005 Electric Piano", 4},
    {"007 Harpsichord", 6},
    {"009 Mallets", 11},
    {"017 Organ", 16, Instrument::Sustained | Instrument::Untuned},
    {"019 Rock Organ", 18, Instrument::Sustained | Instrument::Untuned},
    {"020 Church Organ", 19, Instrument::Sustained | Instrument::Untuned},
    {"022 Accordion", 21, Instrument::Sustained},
    {"025 Guitar", 25},
    {"030 Distorted Guitar", 29, Instrument::Sustained},
    {"033 Bass", 33},
    {"039 Synthesizer Bass", 38, Instrument::Sustained},
    {"041 Violin", 40, Instrument::Sustained},
    {"046 Pizzicato", 45},
    {"047 Harp", 46},
    {"048 Timpani", 47},
    {"049 Strings", 48, Instrument::Sustained},
    {"053 Voices", 52, Instrument::Sustained},
    {"056 Orchestra Hit", 55, Instrument::Untuned},
    {"057 Brass", 61, Instrument::Sustained},
    {"065 Reeds", 65, Instrument::Sustained},
    {"073 Pipes", 73, Instrument::Sustained},
    {"081 Synthesizer", 81, Instrument::Sustained},
    {"089 Pad", 89, Instrument::Sustained},
    {"097 Effects", 99},
    {"105 Plucked Strings", 105},
    {"113 Steel Drums", 114},
    {"116 Woodblock", 115, Instrument::Untuned},
    {"117 Toms", 117, Instrument::Untuned},
    {"120 Noise", 121, Instrument::Untuned},
};
// An octave apart, so a key between the lowest and the highest is at most six semitones from a
// recorded one. With 30 instruments this makes 150 notes.
constexpr int32_t instrumentKeys[] = {36, 48, 60, 72, 84};
// On the drum channel each key is a different sound, so none can stand in for its neighbours: all
// 61 keys from the first to the last get a note.
constexpr int32_t firstDrum = 27;
constexpr int32_t lastDrum = 87;

} // namespace

std::vector<DemoPhrase> DemoPhrase::createAll() {
    std::vector<DemoPhrase> phrases;
    for (const Recording& recording : recordings)
        phrases.push_back(
            {recording.place, 0, recording.beats, [=](MelodySynthesizer&) {
                 // The capture copies the table entry, although the loop variable is a reference.
                 // Its pointers lead to string literals, so the function stays valid after
                 // createAll() has returned.
                 return StereoSound::read(recordingsFolder + std::string(recording.name) + ".flac").level();
             }});
    for (const auto& [place, melody] : melodies)
        phrases.push_back({place, melody.getKey(), melody.countBeats(), [melody](MelodySynthesizer& synthesizer) {
                               return synthesizer.playLoop(melody, tempo).level();
                           }});
    // What sounds on for ever is repeated after two and a half seconds.
    const auto addNote = [&](const Instrument& instrument, int32_t key) {
        // Church Organ at key 36 has both bits: it gets key 0, 4 beats and 2.5 seconds. Piano at
        // key 36 has none: it gets key 36, 0 beats and 8 seconds.
        const bool isSustained = instrument.kind & Instrument::Sustained;
        // The place ends with the true key even where the field beside it becomes 0; otherwise the
        // five notes of an untuned instrument would share one place.
        phrases.push_back({"Instruments/" + std::string(instrument.folder) + "/" + std::to_string(key),
                           instrument.kind & Instrument::Untuned ? 0 : key, isSustained ? 4 : 0,
                           [=](MelodySynthesizer& synthesizer) {
                               // The instrument must be captured by value: the one for the drums
                               // is a temporary that is gone once addNote() returns.
                               return synthesizer.playNote(instrument.number, key, isSustained ? 2.5 : 8);
                           }});
    };
    for (const Instrument& instrument : instruments)
        for (const int32_t key : instrumentKeys)
            addNote(instrument, key);
    // These lie in "Instruments/Drums/27" and so on, a folder without a number. They have key 0
    // and are played once.
    for (int32_t key = firstDrum; key <= lastDrum; ++key)
        addNote({"Drums", Melody::drums, Instrument::Untuned}, key);
    return phrases;
}
