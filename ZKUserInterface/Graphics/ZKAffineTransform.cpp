#include "ZKUserInterface/Graphics/ZKAffineTransform.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAffineTransform);

void ZKAffineTransform::setMatrix(float m11, float m12, float m21, float m22, float dx, float dy) {
    _m11 = m11;
    _m12 = m12;
    _m21 = m21;
    _m22 = m22;
    _dx = dx;
    _dy = dy;
}

void ZKAffineTransform::getMatrix(float* m11, float* m12, float* m21, float* m22, float* dx, float* dy) const {
    *m11 = _m11;
    *m12 = _m12;
    *m21 = _m21;
    *m22 = _m22;
    *dx = _dx;
    *dy = _dy;
}

ZKAffineTransform* ZKAffineTransform::setFromTransform(ZKAffineTransform* other) {
    if (other)
        setMatrix(other->_m11, other->_m12, other->_m21, other->_m22, other->_dx, other->_dy);
    return other;
}

void ZKAffineTransform::translate(float x, float y) {
    _dx += x;
    _dy += y;
}

bool ZKAffineTransform::isEqual(ZKObject* object) {
    auto* other = ZKCast<ZKAffineTransform>(object);
    return other && isMemberOfClassOfObject(other) && _m11 == other->_m11 && _m12 == other->_m12 &&
           _m21 == other->_m21 && _m22 == other->_m22 && _dx == other->_dx && _dy == other->_dy;
}
