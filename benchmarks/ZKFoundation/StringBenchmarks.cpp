#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Text/ZKString.h"
#include "benchmarks/Support/Comparison.h"

#include <cstdio>
#include <string>

ZK_COMPARE("format \"%s: %5.2f %i\"", 2.0) {
    const char* name = "volume";
    double value = 3.14159;
    int number = 42;
    benchmark::DoNotOptimize(value);
    compare(
        [&] {
            ZKRef<ZKString> string = ZKNew<ZKString>();
            string->appendFormat("%s: %5.2f %i", name, value, number);
            return string;
        },
        [&] {
            std::string string(64, '\0');
            string.resize(
                static_cast<size_t>(std::snprintf(string.data(), string.size(), "%s: %5.2f %i", name, value, number)));
            return string;
        });
}
