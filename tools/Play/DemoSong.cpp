/*
 * Builds the demo song as plain data: a list of tempos, and tracks whose texts have one sign for
 * each bar. The names after "Phrase: " are those that end the places in DemoPhrase.cpp. Tempos and
 * texts count the same bars, so whoever moves a part has to move its tempo changes too.
 */
#include "tools/Play/DemoSong.h"

WrittenSong createDemoSong() {
    WrittenSong song{.name = "Demo Song", .tempos = {{0, 96}}};
    // Positions are bars from 0, and a beat is a quarter of one. The first step sets 99.75 at
    // 10.25, the last 126 at 12, where it stays until the end.
    for (int32_t beat = 1; beat <= 8; ++beat) // faster and faster
        song.tempos.push_back({10 + beat / 4.0, 96 + beat * 30 / 8.0});
    // The slow end begins with the 25th sign of the texts, where Crash and Ahh sound for the last
    // time.
    song.tempos.push_back({24, 72});

    // Six rounds of four bars, in A minor, F, C and G, and an end.
    song.tracks = {
        {"Phrase: Soft Beat", 113, 64, ". . . . C2 - - -"},
        {"Phrase: Full Beat", 118, 64, ". . . . . . . . C2 - - -"},
        {"Phrase: Dance Beat", 118, 64, ". . . . . . . . . . . . C2 - - - C2 - - - C2 - - -"},
        {"Phrase: Amen", 80, 64, ". . . . . . . . . . . . . . . . C2 - - - C2 - - -"},
        {"Phrase: Crash", 94, 64, ". . . . . . . . C2 . . . C2 . . . C2 . . . C2 . . . C2"},
        {"Phrase: Slow Bass", 118, 64, ". . . . A1 F1 C2 G1"},
        {"Phrase: Rolling Bass", 118, 64, ". . . . . . . . A1 F1 C2 G1"},
        {"Phrase: Octave Bass", 107, 64, ". . . . . . . . . . . . A1 F1 C2 G1 A1 F1 C2 G1 A1 F1 C2 G1"},
        {"Phrase: Arpeggio", 94, 40, "A3 F3 C4 G3 A3 F3 C4 G3 . . . . . . . . A3 F3 C4 G3 A3 F3 C4 G3"},
        {"Phrase: Ringing Keys", 87, 64, ". . . . . . . . . . . . . . . . . . . . . . . . A1+A2+E3+A3+C4+E4 -"},
        {"Phrase: Pulse", 87, 88,
         ". . . . A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4"},
        {"Phrase: Ahh", 69, 64,
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 . . . . . . . . . . . . "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4"},
        {"Phrase: Flute", 121, 56, ". . . . . . . . E5 - - - . . . . E5 - - - E5 - - -"},
        {"Phrase: Saxophone", 115, 72, ". . . . . . . . . . . . A4 - - - . . . . A4 - - -"},
    };
    return song;
}
