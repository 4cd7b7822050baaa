#pragma once

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"

#include <string>

/// What the work raises, as "ZKFileException: Cannot open take.sar."; "nothing" when it raises nothing.
std::string raisedBy(auto&& work) {
    try {
        work();
    } catch (ZKException* exception) {
        const std::string name = exception->getName()->getCString();
        return exception->getReason() ? name + ": " + exception->getReason()->getCString() : name;
    }
    return "nothing";
}

/// The same without the reason.
std::string nameRaisedBy(auto&& work) {
    const std::string raised = raisedBy(work);
    return raised.substr(0, raised.find(':'));
}
