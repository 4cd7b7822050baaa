#include "ZKFoundation/Runtime/ZKClassActions.h"

namespace {

// They enlist themselves as the classes' tables do: before main runs, in any order.
constinit const ZKClassActions* firstActions = nullptr;

} // namespace

ZKClassActions::ZKClassActions(const char* classname, std::initializer_list<const char*> names)
    : _classname(classname), _names(names), _next(firstActions) {
    firstActions = this;
}

std::vector<const char*> ZKClassActions::getNamesOfClass(std::string_view classname) {
    for (const ZKClassActions* actions = firstActions; actions; actions = actions->_next)
        if (actions->_classname == classname)
            return actions->_names;
    return {};
}
