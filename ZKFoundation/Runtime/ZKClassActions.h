#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

/// The actions of a class that the interface designer offers for connections. Few classes have some, so they stand
/// beside the class's table, in its source:
///
///     ZK_ACTIONS(ZKTextField, "ZKCut", "ZKCopy", "ZKPaste");
class ZKClassActions {
public:
    ZKClassActions(const char* classname, std::initializer_list<const char*> names);
    ZKClassActions(const ZKClassActions&) = delete;
    ZKClassActions& operator=(const ZKClassActions&) = delete;

    /// Its own ones, without those that it inherits.
    static std::vector<const char*> getNamesOfClass(std::string_view classname);

private:
    const char* _classname;
    std::vector<const char*> _names;
    const ZKClassActions* _next;
};

#define ZK_ACTIONS(Class, ...) static const ZKClassActions Class##Actions(#Class, {__VA_ARGS__})
