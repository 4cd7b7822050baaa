/*
 * Makes, orders and archives pairs of a position and a value. Archives hold the position first;
 * both are doubles from class version 2 on and floats before.
 */
#include "Common/Model/Curves/ZTPosValue.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZTPosValue);

ZTPosValue* ZTPosValue::create(double position, double value) {
    ZKRef<ZTPosValue> pair = ZKNew<ZTPosValue>();
    pair->_position = position;
    pair->_value = value;
    return pair.autorelease();
}

int32_t ZTPosValue::compareValuesDescending(ZKObject* a, ZKObject* b, void* context) {
    const double valueOfA = static_cast<ZTPosValue*>(a)->_value;
    const double valueOfB = static_cast<ZTPosValue*>(b)->_value;
    // 1 puts a behind b: 3 against 5 gives 1, so 5 comes first.
    return valueOfA < valueOfB ? 1 : valueOfA > valueOfB ? -1 : 0;
}

void ZTPosValue::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZTPosValue"_zk, 2);
    coder->encodeDouble(_position);
    coder->encodeDouble(_value);
}

void ZTPosValue::initWithCoder(ZKCoder* coder) {
    const bool hasDoubles = coder->getVersionForClassname("ZTPosValue"_zk) >= 2;
    // The width has to match what was written, or later reads go astray.
    _position = hasDoubles ? coder->decodeDouble() : coder->decodeFloat();
    _value = hasDoubles ? coder->decodeDouble() : coder->decodeFloat();
}
