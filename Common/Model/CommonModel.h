#pragma once

// The phrase and how it sounds: notes, musical time, analysed sound files, arrangements, detection and resynthesis.
//
// From the ground up, each folder standing only on those before it: Signal, Curves, Midi, Playing, Time, Detection,
// Preferences, Melody, SourceWaves, Arrangements. Signal knows no object of the model, Detection no melody, and Playing
// only the record that the audio thread reads of a phrase. Notes, segments and source waves know one another; what one
// needs of a later folder goes through a small interface that the earlier one declares.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"

#include "Common/Model/Curves/ZTBezierCurve.h"
#include "Common/Model/Curves/ZTBezierSegment.h"
#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Curves/ZTPosValue2.h"

#include "Common/Model/Detection/SXRawNoteSeparation.h"

#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXBezierTimeModifier.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"

#include "Common/Model/Playing/SXPitchRecorder.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "Common/Model/Playing/SXPlaySegment.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"

#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Midi/SXMidiFile.h"

#include "Common/Model/Signal/SXAnalysisFrames.h"
#include "Common/Model/Signal/SXFilters.h"
#include "Common/Model/Signal/SXSmoothing.h"
#include "Common/Model/Signal/SXStatistics.h"
#include "Common/Model/Signal/SXSupportingTables.h"
#include "Common/Model/Signal/SXWindows.h"
#include "Common/Model/Signal/ZKFastFourierTransformer.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"

#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeMarker.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/Model/Time/ZTToneScaleCatalogue.h"
