#pragma once

class SXArrangement;

/// For whoever is about to close the phrase, or to save it while another machine leads it: asks whether its recording
/// may end, and then brings the take into the phrase. True when nothing is recorded any more. The phrase may be null.
bool SXEndRunningRecording(SXArrangement* arrangement);
