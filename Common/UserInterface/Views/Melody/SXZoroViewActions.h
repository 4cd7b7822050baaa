#pragma once

#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKUserInterface/Application/ZKActionTable.h"

/// What a control sends along with an action. Commands send nothing.
struct SXZoroView::SentValue {
    float number = 0;
    int32_t integer = 0; ///< the number without its fraction
    ZKObject* object = nullptr;
};

/// An edit for a row of a note view's tables: a function of the current melody, or of that and its selected notes, and
/// of the view if it asks for more. Without them nothing happens. The view shows what has changed.
template <class Edit>
auto SXNoteEdit(Edit edit) {
    return [edit](SXZoroView& view) {
        const ZKRef<SXMelody> melody = view.getCurrentMelody();
        const ZKRef<ZKList> notes = view.getSelectedNotes();
        constexpr bool isForAllNotes = std::is_invocable_v<Edit, SXMelody&>;
        if (!melody || (!isForAllNotes && notes->getCount() == 0))
            return false;
        if constexpr (isForAllNotes)
            std::invoke(edit, *melody);
        else if constexpr (std::is_invocable_v<Edit, SXMelody&, ZKList*>)
            std::invoke(edit, *melody, notes);
        else
            edit(*melody, notes, view);
        view.showChangedNotes();
        return true;
    };
}
