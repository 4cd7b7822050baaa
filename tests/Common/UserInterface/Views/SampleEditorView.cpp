/*
 * Expands ZK_DESCRIBE for SampleEditorMelodyRep in one translation unit.
 */
#include "tests/Common/UserInterface/Views/SampleEditorView.h"

ZK_DESCRIBE(SampleEditorMelodyRep);
