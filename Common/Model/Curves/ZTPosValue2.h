#pragma once

#include "Common/Model/Curves/ZTPosValue.h"

/// A position with two values. The second one is not archived.
class ZTPosValue2 : public ZTPosValue {
    ZK_OBJECT(ZTPosValue2, ZTPosValue)
public:
    static ZTPosValue2* create(double position, double value, double value2);

    double getValue2() const { return _value2; }

private:
    double _value2 = 0;
};
