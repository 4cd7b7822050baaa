/*
 * Registers the fields and methods of the sample knob and dial under string names, through which
 * the tests read, write and call them.
 */
#include "tests/ZKFoundation/Runtime/SampleClasses.h"

// isVisible can still be called by name, but respondsToSelector answers false for it.
ZK_DESCRIBE(SampleKnob)
    .field<&SampleKnob::_level>("_level")
    .field<&SampleKnob::_order>("_order")
    .field<&SampleKnob::_isVisible>("_isVisible")
    .field<&SampleKnob::_frame>("_frame")
    .field<&SampleKnob::_title>("_title")
    .toOne<&SampleKnob::_neighbour>("_neighbour", "SampleKnob")
    .method<&SampleKnob::getLevel>("getLevel")
    .method<&SampleKnob::setLevel>("setLevel")
    .method<&SampleKnob::getTitle>("getTitle")
    .method<&SampleKnob::setTitle>("setTitle")
    .method<&SampleKnob::place>("place")
    .method<&SampleKnob::getFrame>("getFrame")
    .unannouncedMethod<&SampleKnob::isVisible>("isVisible")
    .method<&SampleKnob::setNeighbour>("setNeighbour");

// Lists only what SampleDial adds; setLevel is found through SampleKnob.
ZK_DESCRIBE(SampleDial).field<&SampleDial::_angle>("_angle").method<&SampleDial::getAngle>("getAngle");
