#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A position, mostly a time in seconds, with a value: a point of a curve, or a candidate with its weight.
class ZTPosValue : public ZKObject {
    ZK_OBJECT(ZTPosValue, ZKObject)
public:
    static ZTPosValue* create(double position, double value);
    /// For sorting: the greatest value comes first.
    static int32_t compareValuesDescending(ZKObject* a, ZKObject* b, void* context = nullptr);

    double getPosition() const { return _position; }
    double getValue() const { return _value; }
    void setPosition(double position) { _position = position; }
    void setValue(double value) { _value = value; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    double _position = 0;
    double _value = 0;
};
