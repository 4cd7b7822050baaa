#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Upward movement raises a value of the selected notes: their loudness, their formants, how much is left of their
/// vibrato...
class SXValueGesture : public SXNoteGesture {
public:
    /// Null for tools that change no such value.
    static std::shared_ptr<SXNoteGesture> createForTool(SXEditorView* view, SXNoteTool tool);

    void drag(const Movement& movement) override;
    void tellFailure() override;
    float getRisenCents() const override { return _formerCents; }

protected:
    /// How far the pointer has gone upwards.
    struct Rise {
        float cents;
        float formerCents; ///< up to the step before
        float pixels;
    };
    struct Value {
        SXNoteTool tool;
        const char* undoTitle;
        void (*change)(SXMelody* melody, const Rise& rise);
    };
    SXValueGesture(SXEditorView* view, const Value& value) : SXNoteGesture(view), _value(value) {}

private:
    static const Value* findValue(SXNoteTool tool);
    bool canChange();

    const Value& _value;
    float _formerCents = 0;
    bool _lacksFormants = false;
};
