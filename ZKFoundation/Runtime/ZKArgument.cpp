#include "ZKFoundation/Runtime/ZKArgument.h"

#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKFoundation/Values/ZKValue.h"

#include <cstring>

ZKArgument ZKArgument::ofKind(char kind) {
    ZKArgument argument;
    argument._kind = kind;
    return argument;
}

ZKArgument ZKArgument::convertedTo(char kind) const {
    if (kind == _kind)
        return *this;
    switch (kind) {
    case 'v': return ZKArgument();
    case 'b': return toBool();
    case 'c': return toChar();
    case 's': return static_cast<int16_t>(toInteger());
    case 'i': return static_cast<int32_t>(toInteger());
    case 'l': return toInteger();
    case 'f': return toFloat();
    case 'd': return toDouble();
    case 'P': return toPoint();
    case 'S': return toSize();
    case 'C': return toRange();
    case 'R': return toRect();
    case '@': return toObject();
    case '^':
        // A plain null pointer arrives as "no object".
        if (_kind == '@' && !_object)
            return ofKind('^');
        break;
    }
    raiseInvalidType();
}

ZKObject* ZKArgument::toObject() const {
    switch (_kind) {
    case '@': return _object;
    case 'v': return nullptr;
    case 'b': return ZKNumber::createWithBool(toBool());
    case 'c': return ZKValue::createWithChar(static_cast<char>(_value.integer));
    case 's':
    case 'i': return ZKNumber::createWithInt(static_cast<int32_t>(_value.integer));
    case 'l': return ZKNumber::createWithInt64(_value.integer);
    case 'f': return ZKNumber::createWithFloat(_value.real);
    case 'd': return ZKNumber::createWithDouble(_value.longReal);
    case 'P': return ZKValue::createWithPoint(_value.point.x, _value.point.y);
    case 'S': return ZKValue::createWithSize(_value.size.width, _value.size.height);
    case 'C': return ZKValue::createWithRange(_value.range.location, _value.range.length);
    case 'R': return ZKValue::createWithRect(_value.rect.x, _value.rect.y, _value.rect.width, _value.rect.height);
    }
    raiseInvalidType();
}

bool ZKArgument::toBool() const { return _kind == '@' ? ZKBoolFromObject(_object) : toDouble() != 0; }

char ZKArgument::toChar() const {
    const ZKValue* value = _kind == '@' ? ZKCast<ZKValue>(_object) : nullptr;
    return value && value->getType() == 'c' ? value->getChar() : static_cast<char>(toInteger());
}

int64_t ZKArgument::toInteger() const {
    switch (_kind) {
    case '@': return ZKIntFromObject(_object);
    case 'f': return ZKTruncate<int64_t>(_value.real);
    case 'd': return ZKTruncate<int64_t>(_value.longReal);
    case 'b':
    case 'c':
    case 's':
    case 'i':
    case 'l': return _value.integer;
    }
    raiseInvalidType();
}

float ZKArgument::toFloat() const {
    if (_kind == '@')
        return ZKFloatFromObject(_object);
    return _kind == 'f' ? _value.real : static_cast<float>(toDouble());
}

double ZKArgument::toDouble() const {
    switch (_kind) {
    case '@': return ZKDoubleFromObject(_object);
    case 'f': return _value.real;
    case 'd': return _value.longReal;
    }
    return static_cast<double>(toInteger());
}

ZKPoint ZKArgument::toPoint() const {
    if (_kind == '@')
        return ZKPointFromObject(_object);
    if (_kind == 'S')
        return {_value.size.width, _value.size.height};
    if (_kind != 'P')
        raiseInvalidType();
    return _value.point;
}

ZKSize ZKArgument::toSize() const {
    if (_kind == '@')
        return ZKSizeFromObject(_object);
    if (_kind == 'P')
        return {_value.point.x, _value.point.y};
    if (_kind != 'S')
        raiseInvalidType();
    return _value.size;
}

ZKRange ZKArgument::toRange() const {
    if (_kind == '@')
        return ZKRangeFromObject(_object);
    if (_kind != 'C')
        raiseInvalidType();
    return _value.range;
}

ZKRect ZKArgument::toRect() const {
    if (_kind == '@')
        return ZKRectFromObject(_object);
    if (_kind != 'R')
        raiseInvalidType();
    return _value.rect;
}

void ZKArgument::raiseInvalidType() { ZKRaiseExceptionWithName("ZKInvalidTypeException"); }

namespace {

constexpr std::string_view kinds = "vbcsilfd@^PSCR";

} // namespace

bool ZKMethodArguments::isSignature(std::string_view signature) {
    return signature.find_first_not_of(kinds) == std::string_view::npos;
}

void ZKMethodArguments::setSignature(const char* signature) {
    _count = 0;
    _far.clear();
    for (const char* kind = signature; *kind; ++kind) {
        if (kinds.find(*kind) == std::string_view::npos)
            ZKError("ZKMethodInvocation::setMethodSignature: Unknown type %c", *kind);
        if (_count < nearCount)
            _near[_count] = ZKArgument::ofKind(*kind);
        else
            _far.push_back(ZKArgument::ofKind(*kind));
        ++_count;
    }
}

void ZKMethodArguments::set(int32_t slot, const ZKArgument& value) {
    ZKArgument& argument = const_cast<ZKArgument&>((*this)[slot]);
    if (argument.getKind() == value.getKind())
        argument = value;
    else
        argument = value.convertedTo(argument.getKind());
}

ZKObject* ZKMethodArguments::setResult(const ZKArgument& result) {
    const char wantedKind = _near[0].getKind();
    if (wantedKind != 'v')
        set(0, result);
    return wantedKind == '@' || result.getKind() == '@' ? result.toObject() : nullptr;
}

const ZKArgument& ZKMethodArguments::at(int32_t slot) const {
    if (slot >= _count)
        ZKRaiseException("ZKInvalidArgumentException", "The call lacks argument %i of the method.", slot);
    return (*this)[slot];
}
