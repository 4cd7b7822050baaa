#pragma once

struct SXPlaySegment;

/// Puts right what an analysis or a file may have left wrong, so that the audio thread finds only what it can play.
/// False when something is missing. Tables that the checked segment has, too, are not looked at again.
bool SXCheckPlaySegment(SXPlaySegment& segment, const SXPlaySegment& checked);
