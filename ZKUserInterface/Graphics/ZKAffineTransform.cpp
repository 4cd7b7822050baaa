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

ZKAffineTransform* ZKAffineTransform::setFromTransform(ZKAffineTransform* other) {
    if (other)
        setMatrix(other->_m11, other->_m12, other->_m21, other->_m22, other->_dx, other->_dy);
    return other;
}

bool ZKAffineTransform::isEqual(ZKObject* object) {
    auto* other = ZKCast<ZKAffineTransform>(object);
    return other && isMemberOfClassOfObject(other) && _m11 == other->_m11 && _m12 == other->_m12 &&
           _m21 == other->_m21 && _m22 == other->_m22 && _dx == other->_dx && _dy == other->_dy;
}
