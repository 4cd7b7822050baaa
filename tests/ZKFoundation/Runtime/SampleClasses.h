/*
 * Supplies a knob and a dial derived from it, on which tests try calls by name, with arguments of
 * several types and with inherited methods.
 */
#pragma once

#include "ZKFoundation/ZKFoundation.h"

/// A class with a field of each common kind, accessors for some of them, and a subclass below it.
class SampleKnob : public ZKObject {
    ZK_OBJECT(SampleKnob, ZKObject)
public:
    float getLevel() const { return _level; }
    void setLevel(float level) { _level = level; }
    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title) { _title = title; }
    void place(ZKRect frame, int32_t order, bool isVisible) {
        _frame = frame;
        _order = order;
        _isVisible = isVisible;
    }
    ZKRect getFrame() const { return _frame; }
    bool isVisible() const { return _isVisible; }
    SampleKnob* getNeighbour() const { return _neighbour; }
    void setNeighbour(SampleKnob* neighbour) { _neighbour = neighbour; }

    // Public, because no getter exists and tests read it directly.
    int32_t _order = 0;

private:
    float _level = 0;
    bool _isVisible = false;
    ZKRect _frame;
    ZKRef<ZKString> _title;
    // A plain pointer that setNeighbour stores without retaining, so two knobs may point at each
    // other without owning each other.
    SampleKnob* _neighbour = nullptr;
};

class SampleDial : public SampleKnob {
    ZK_OBJECT(SampleDial, SampleKnob)
public:
    double getAngle() const { return _angle; }

private:
    double _angle = 90;
};
