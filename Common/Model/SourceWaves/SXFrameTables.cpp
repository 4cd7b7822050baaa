/*
 * Converts between shared tables of floats and data objects that hold their bytes; null stays null
 * in both directions.
 */
#include "Common/Model/SourceWaves/SXFrameTables.h"

#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Values/ZKData.h"

#include <cstring>

ZKData* SXCreateDataOfTable(const SXFrameTable& table) {
    if (!table)
        return nullptr;
    ZKData* data = ZKData::createWithBytes(table->data(), static_cast<int32_t>(table->size() * sizeof(float)));
    data->setUserValue(ZKSwapFloat);
    return data;
}

std::shared_ptr<std::vector<float>> SXCreateTableOfData(ZKData* data) {
    if (!data)
        return nullptr;
    const ZKLockedBytes bytes(data);
    // Bytes that make no whole float are dropped: 10 bytes give 2 floats.
    auto table = std::make_shared<std::vector<float>>(bytes.size() / sizeof(float));
    // An empty vector may have a null pointer, which memcpy must not get even for 0 bytes.
    if (!table->empty())
        std::memcpy(table->data(), bytes.data(), table->size() * sizeof(float));
    return table;
}
