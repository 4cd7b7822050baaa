#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

class ZTToneScale;

/// Shows a MIDI note by its name: 60 as "C 3". Scales that have other than 12 notes have no names.
///
/// In relative mode it shows intervals: "+5", and "---" for none.
class SXNoteNameFormatter : public ZKFormatter {
    ZK_OBJECT(SXNoteNameFormatter, ZKFormatter)
public:
    void initObject() override;

    void setToneScale(ZTToneScale* toneScale) { _toneScale = toneScale; }
    void setRelative(bool isRelative) { _isRelative = isRelative; }
    /// Stands in for what is no note, and is where typed intervals begin.
    void setLastNote(int32_t note) { _lastNote = note; }
    /// So many steps of the pointer make one of the note.
    void setDragDivisor(int32_t divisor) { _dragDivisor = divisor; }

    ZKString* getStringForIntValue(int32_t value) override;
    int32_t getIntValueForString(ZKString* string) override;
    ZKString* getStringForObjectValue(ZKObject* value) override;
    ZKObject* getObjectValueForString(ZKString* string) override;
    ZKString* getSteppedString(ZKString* string, int32_t steps) override;
    bool isValidString(ZKString* string, ZKDictionary** errorInfo = nullptr) override;

private:
    int32_t readNote(ZKString* string);

    ZKRef<ZTToneScale> _toneScale;
    int32_t _lastNote = 60;
    bool _isRelative = false;
    int32_t _dragDivisor = 3;
};
