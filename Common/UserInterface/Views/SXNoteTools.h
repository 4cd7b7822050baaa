#pragma once

#include "Common/UserInterface/Representations/ZTRepresentationType.h"
#include "Common/UserInterface/Views/SXNoteTool.h"
#include "ZKFoundation/Values/ZKGeometry.h"

#include <memory>
#include <span>

class SXEditorView;
class SXNoteGesture;

/// The tools of all note views: what each shows, selects, draws and does. A new one needs its number in SXNoteTool.h
/// and a row in SXNoteTools.cpp; to be chosen, it stands in a tool box.
class SXNoteTools {
public:
    enum Trait : int32_t {
        ShowsPitchCurves = 1,
        ShowsSeparations = 2,      ///< which can be dragged
        ShowsPlainNotes = 4,       ///< whatever is selected
        SelectsWholeNotes = 8,     ///< a note with all that belongs to it
        KeepsWholeNotes = 0x10,    ///< only where the tool before did
        SelectsSingleNotes = 0x20, ///< and not their groups
        ChangesOverNotes = 0x40,   ///< to another one over some parts of them
        NeedsMusicalTime = 0x80,   ///< whatever the background shows
        ChangesTempo = 0x100,      ///< beside the notes
        SeparatesNotes = 0x200,    ///< or segments
    };

    /// What an editor has for it.
    struct Display {
        ZTRepresentationTypes details; ///< beside the notes
        ZTRepresentationTypes selectable = {SXEditorNoteRepType};
        int32_t inspectorKind = 0; ///< as SXInspector counts them; 0 for the usual one, or that of an SXNoteValue
    };

    struct Tool {
        SXNoteTool tool;
        const char* actionName; ///< chooses it; null for what keys do
        struct {
            int32_t imageNumber;
            ZKPoint hotSpot;
        } cursor;
        int32_t traits = 0;
        Display inEditor = {};
        Display inDefinition = {}; ///< where recordings are checked
        /// What a press on a note begins. Null for tools that change an SXNoteValue.
        std::shared_ptr<SXNoteGesture> (*createGesture)(SXEditorView* view, ZKPoint point) = nullptr;

        bool has(Trait trait) const { return traits & trait; }
    };

    static std::span<const Tool> getAll();
    static const Tool& get(SXNoteTool tool);
    static bool has(SXNoteTool tool, Trait trait) { return get(tool).has(trait); }
};
