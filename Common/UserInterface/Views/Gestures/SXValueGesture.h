#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

struct SXNoteValue;

/// Upward movement raises a value of the selected notes: their loudness, their formants, how much is left of their
/// vibrato...
class SXValueGesture : public SXNoteGesture {
public:
    /// Null for tools that change no such value.
    static std::shared_ptr<SXNoteGesture> createForTool(SXEditorView* view, SXNoteTool tool);

    void drag(const Movement& movement) override;
    void tellFailure() override;
    float getRisenCents() const override { return _risenCents; }

protected:
    SXValueGesture(SXEditorView* view, const SXNoteValue& value) : SXNoteGesture(view), _value(value) {}

private:
    bool canChange();

    const SXNoteValue& _value;
    float _risenCents = 0;
    bool _isRefused = false;
};
