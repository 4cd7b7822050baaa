#include "tools/Play/DemoSong.h"

WrittenSong createDemoSong() {
    WrittenSong song{.name = "Demo Song", .tempos = {{0, 96}}};
    for (int32_t beat = 1; beat <= 8; ++beat) // faster and faster
        song.tempos.push_back({10 + beat / 4.0, 96 + beat * 30 / 8.0});
    song.tempos.push_back({24, 72});

    // Six rounds of four bars, in A minor, F, C and G, and an end.
    song.tracks = {
        {"Soft Beat", 100, 64, ". . . . C2 - - -"},
        {"Full Beat", 110, 64, ". . . . . . . . C2 - - -"},
        {"Dance Beat", 110, 64, ". . . . . . . . . . . . C2 - - - C2 - - - C2 - - -"},
        {"Amen", 50, 64, ". . . . . . . . . . . . . . . . C2 - - - C2 - - -"},
        {"Crash", 70, 64, ". . . . . . . . C2 . . . C2 . . . C2 . . . C2 . . . C2"},
        {"Slow Bass", 110, 64, ". . . . A1 F1 C2 G1"},
        {"Rolling Bass", 110, 64, ". . . . . . . . A1 F1 C2 G1"},
        {"Octave Bass", 90, 64, ". . . . . . . . . . . . A1 F1 C2 G1 A1 F1 C2 G1 A1 F1 C2 G1"},
        {"Arpeggio", 70, 40, "A3 F3 C4 G3 A3 F3 C4 G3 . . . . . . . . A3 F3 C4 G3 A3 F3 C4 G3"},
        {"Ringing Keys", 60, 64, ". . . . . . . . . . . . . . . . . . . . . . . . A1+A2+E3+A3+C4+E4 -"},
        {"Pulse", 60, 88,
         ". . . . A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4"},
        {"Ahh", 38, 64,
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 . . . . . . . . . . . . "
         "A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4 A3+C4+F4 G3+C4+E4 G3+B3+D4 A3+C4+E4"},
        {"Flute", 115, 56, ". . . . . . . . E5 - - - . . . . E5 - - - E5 - - -"},
        {"Saxophone", 105, 72, ". . . . . . . . . . . . A4 - - - . . . . A4 - - -"},
    };
    return song;
}
