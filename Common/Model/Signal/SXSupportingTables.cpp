/*
 * Fills a table with a rising half cosine and shares it through one object that is built on the
 * first request.
 */
#include "Common/Model/Signal/SXSupportingTables.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <cmath>
#include <numbers>

ZK_DESCRIBE(SXSupportingTables);

SXSupportingTables::SXSupportingTables() {
    // Entry 512 is 0.5, and entry 1023 falls just short of 1.
    for (size_t i = 0; i < fadeTable.size(); ++i)
        fadeTable[i] =
            static_cast<float>((1 - std::cos(std::numbers::pi * static_cast<double>(i) / fadeTableLength)) / 2);
}

SXSupportingTables* SXSupportingTables::getSharedSupportingTables() {
    static SXSupportingTables* const tables = ZKNew<SXSupportingTables>().detach();
    return tables;
}
