#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Whom a text view asks before its text changes, and tells afterwards.
class ZKTextViewDelegate {
public:
    virtual ~ZKTextViewDelegate() = default;

    /// What takes the place of the range: the string, another one, or null to leave the text as it is.
    virtual ZKString* textShouldChange(ZKTextView* view, int32_t location, int32_t length, ZKString* string) {
        return string;
    }
    /// Whoever refuses may say why in errorInfo, under "description". The place for it may be null.
    virtual bool textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) { return true; }
    virtual void textDidChange(ZKTextView* view) {}
    virtual void textDidBeginEditing(ZKTextView* view) {}
    /// What was typed is given up, and the text from before is back.
    virtual void textDidCancelEditing() {}
};
