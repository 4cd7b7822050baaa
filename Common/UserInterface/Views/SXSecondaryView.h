#pragma once

#include "Common/UserInterface/Views/ZTRepresentationView.h"

class SXEditorView;
class SXMelody;

/// Stands beside a note editor and shows its current melody in another way, as the score does.
class SXSecondaryView : public ZTRepresentationView {
public:
    /// Not retained: the editor says when it goes.
    void setEditorView(SXEditorView* view) { _editorView = view; }
    SXEditorView* getEditorView() const { return _editorView; }

    /// Null shows none. The melody is shown anew when it is the same.
    virtual void showMelody(SXMelody* melody) = 0;

private:
    SXEditorView* _editorView = nullptr;
};
