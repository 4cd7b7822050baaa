#pragma once

class SXArrangement;
class SXMelody;

/// The song takes the tempo map of the melody's sound, which plays as it was recorded then. Beside other tracks it
/// stays on its beat, and the song's bars keep their numbers. The notes of the others are still to follow the map.
void SXTakeTempoOfSound(SXArrangement& arrangement, SXMelody& melody);
