#pragma once

#include "ZKFoundation/Text/ZKNumberFormatter.h"

/// Moves values from the range of a control to that of another formatter, which shows them. It does not read them.
///
///     formatter->setTargetFormatter(centFormatter);
///     formatter->setOutput(-1, 2);   // 0 ... 1 is shown as -1 ... 1
class OVScaledFormatter : public ZKNumberFormatter {
    ZK_OBJECT(OVScaledFormatter, ZKNumberFormatter)
public:
    /// Null shows numbers by itself.
    void setTargetFormatter(ZKFormatter* formatter) { _targetFormatter = formatter; }
    /// What is shown for the offset is the output's offset. The scale is not 0.
    void setInput(float offset, float scale);
    void setOutput(float offset, float scale);

    ZKString* getStringForFloatValue(float value) override;
    /// Raises ZKNotImplementedException.
    float getFloatValueForString(ZKString* string) override;

private:
    ZKRef<ZKFormatter> _targetFormatter;
    float _inputOffset = 0;
    float _inputScale = 1;
    float _outputOffset = 0;
    float _outputScale = 1;
};
