#include "tools/Play/DemoPhrase.h"

#include "tools/Play/MelodySynthesizer.h"

namespace {

constexpr const char* recordingsFolder = "/usr/share/sonic-pi/samples/";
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
    {"Leads/Kalimba", {108, 4, "A4 . C5 . E5 . D5 C5 . A4 . G4 . A4 . ."}},
    {"Leads/Whistle", {78, 2, "E5 - D5 E5 G5 - - - E5 - D5 - C5 - A4 -"}},
};

struct Instrument {
    const char* folder;
    int32_t number; ///< from 0
    bool isSustained;
};

constexpr Instrument instruments[] = {
    {"001 Piano", 0, false},
    {"009 Mallets", 11, false},
    {"017 Organ", 20, true},
    {"025 Guitar", 25, false},
    {"033 Bass", 33, false},
    {"041 Strings", 48, true},
    {"053 Voices", 52, true},
    {"057 Brass", 61, true},
    {"065 Reeds", 65, true},
    {"073 Pipes", 73, true},
    {"081 Synthesizer", 81, true},
    {"089 Pad", 89, true},
    {"105 Plucked Strings", 105, false},
    {"113 Bells", 114, false},
};
constexpr int32_t instrumentKeys[] = {36, 48, 60, 72, 84};
constexpr int32_t firstDrum = 35;
constexpr int32_t lastDrum = 81;

} // namespace

std::vector<DemoPhrase> DemoPhrase::createAll() {
    std::vector<DemoPhrase> phrases;
    for (const Recording& recording : recordings)
        phrases.push_back(
            {recording.place, 0, recording.beats, [=](MelodySynthesizer&) {
                 return StereoSound::read(recordingsFolder + std::string(recording.name) + ".flac").level();
             }});
    for (const auto& [place, melody] : melodies)
        phrases.push_back({place, melody.getKey(), melody.countBeats(), [melody](MelodySynthesizer& synthesizer) {
                               return synthesizer.playLoop(melody, tempo).level();
                           }});
    const auto addNote = [&](const std::string& folder, int32_t instrument, int32_t key, double seconds, bool isHeld) {
        phrases.push_back(
            {"Instruments/" + folder + "/" + std::to_string(key), key, isHeld ? 4 : 0,
             [=](MelodySynthesizer& synthesizer) { return synthesizer.playNote(instrument, key, seconds, isHeld); }});
    };
    for (const Instrument& instrument : instruments)
        for (const int32_t key : instrumentKeys)
            addNote(instrument.folder, instrument.number, key, 2.5, instrument.isSustained);
    for (int32_t key = firstDrum; key <= lastDrum; ++key)
        addNote("Drums", Melody::drums, key, 1.5, false);
    return phrases;
}
