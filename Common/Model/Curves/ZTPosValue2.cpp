/*
 * Builds the triple through the base class's setters, since its fields are private there, and
 * returns it autoreleased.
 */
#include "Common/Model/Curves/ZTPosValue2.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZTPosValue2);

ZTPosValue2* ZTPosValue2::create(double position, double value, double value2) {
    ZKRef<ZTPosValue2> values = ZKNew<ZTPosValue2>();
    values->setPosition(position);
    values->setValue(value);
    values->_value2 = value2;
    return values.autorelease();
}
