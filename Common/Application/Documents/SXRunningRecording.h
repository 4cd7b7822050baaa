#pragma once

#include <functional>

class SXArrangement;

/// For whoever is about to close the phrase: asks whether its recording may end, and then brings the take into the
/// phrase. True when nothing is recorded any more. The phrase may be null.
bool SXEndRunningRecording(SXArrangement* arrangement);

/// The same for whoever is about to stop the song for something else, where another machine leads it: it would go on at
/// once, and nobody notice that his take has ended. Without one, the answer is true.
bool SXEndRecordingAlongMachine();

/// Asks so before work that stops the song. That then goes on with its drum machine, unless another one is current by
/// now. False where the user would rather go on recording, and else what the work answers.
bool SXWorkBesideMachine(const std::function<bool()>& work);
