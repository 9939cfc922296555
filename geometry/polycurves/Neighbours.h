// Where callers want a new element: before or after one that they name, or at the end.

#pragma once

#include "platform/com/Boundary.h"
#include "spatialref/components/Arguments.h"
#include "zeph/Automation.h"

namespace ZEPH {

// Unlike a point between two elements, a neighbour also tells the part: after the last vertex of one part is not before
// the first of the next.
class Neighbour {
public:
    Neighbour(const VARIANT* before, const VARIANT* after)
        : isBefore_(Arguments::IsGiven(before)), isGiven_(isBefore_ || Arguments::IsGiven(after)) {
        if (isBefore_ && Arguments::IsGiven(after)) throw FailedCall{DISP_E_BADPARAMCOUNT};
        if (isGiven_) index_ = VariantToInteger(isBefore_ ? *before : *after);
    }

    bool IsGiven() const { return isGiven_; }
    int32_t Index() const { return index_; }

    // The same neighbour, named by its index within the part: calls add(before, after).
    template <class Add>
    auto InPart(size_t index, Add&& add) const {
        VARIANT position{};
        position.vt = VT_I4;
        position.lVal = static_cast<int32_t>(index);
        return isBefore_ ? add(&position, nullptr) : add(nullptr, &position);
    }

private:
    bool isBefore_, isGiven_;
    int32_t index_ = -1;
};

}  // namespace ZEPH
