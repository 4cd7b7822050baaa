#pragma once

#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/SXNoteTool.h"

#include <string_view>

class SXMelody;
class SXMelodyNote;
class ZKNumberFormatter;

/// A value of the selected notes that a tool changes. The gesture drags it, the tool's inspector shows it in a field,
/// and the editor takes what is entered there: all of them as its row in SXNoteValue.cpp says.
struct SXNoteValue {
    SXNoteTool tool;
    const char* undoTitle;
    /// Adds a difference to the value of each note, or multiplies it by a factor.
    void (*change)(SXMelody* melody, float amount);
    bool isFactor = false;
    /// How much a pointer has changed it that has risen so far. Null where the tool has another gesture.
    float (*drag)(float cents) = nullptr;
    /// Whether a note can have another one. Null where all can.
    bool (*isChangeable)(SXMelodyNote* note) = nullptr;
    /// What the user is told where it can't: title and message.
    const char* refusal[2] = {"", ""};

    // The rest is for values with a field.

    float (*read)(SXMelodyNote* note) = nullptr;
    const char* actionName = ""; ///< that the field sends
    const char* toolTip = "";
    ZKRef<ZKNumberFormatter> (*newFormatter)() = nullptr;
    int32_t inspectorKind = SXInspector::NoteValueKind;
    /// After the last change of several that belong together.
    void (*finish)(SXMelody* melody) = nullptr;

    /// The amount that changes nothing.
    float getNeutralAmount() const { return isFactor ? 1 : 0; }
    float getAmount(float formerValue, float value) const;

    /// Null for tools that change no such value.
    static const SXNoteValue* findForTool(SXNoteTool tool);
    // Where several values share an inspector and what it sends, the tool decides. Null for others.
    static const SXNoteValue* findForInspector(int32_t kind, SXNoteTool tool);
    static const SXNoteValue* findForAction(std::string_view name, SXNoteTool tool);
};
