/*
 * Splits a typed clock time at its colons and keeps the sign apart from the numbers. "-0:30" shows
 * why: its first number is 0 and couldn't carry the sign, so the result is 0 and 30 with a sign of
 * -1. The numbers are made positive, or the minus would count twice.
 */
#include "Common/UserInterface/Formatters/SXClockText.h"

#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

SXClockText::SXClockText(ZKString* string) : sign(string->containsCharacter('-') ? -1 : 1) {
    const ZKRef<ZKNumberFormatter> reader = ZKNew<ZKNumberFormatter>(); // with a comma, too
    for (ZKString* part : ZKEach<ZKString>(string->splitByString(":"_zk, true)))
        numbers.push_back(std::abs(reader->getFloatValueForString(part)));
}

double SXClockText::getOrigin(const SXTimeTrack* timeTrack) {
    return timeTrack ? timeTrack->getFirstBarPosition()->getExternalTime() : 0;
}
