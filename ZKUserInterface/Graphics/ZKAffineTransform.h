#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// Leads from one system of coordinates to another: x' = m11 x + m21 y + dx, y' = m12 x + m22 y + dy. A new one leaves
/// every point where it is.
class ZKAffineTransform : public ZKObject {
    ZK_OBJECT(ZKAffineTransform, ZKObject)
public:
    void setMatrix(float m11, float m12, float m21, float m22, float dx, float dy);
    void getMatrix(float* m11, float* m12, float* m21, float* m22, float* dx, float* dy) const {
        *m11 = _m11;
        *m12 = _m12;
        *m21 = _m21;
        *m22 = _m22;
        *dx = _dx;
        *dy = _dy;
    }
    /// Answers the other one; null changes nothing.
    ZKAffineTransform* setFromTransform(ZKAffineTransform* other);
    /// Moves the points that it leads to, whatever the rest of the matrix is.
    void translate(float x, float y) {
        _dx += x;
        _dy += y;
    }

    bool isEqual(ZKObject* object) override;

private:
    float _m11 = 1;
    float _m12 = 0;
    float _m21 = 0;
    float _m22 = 1;
    float _dx = 0;
    float _dy = 0;
};
