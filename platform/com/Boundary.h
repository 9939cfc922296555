// Where exceptions end: every interface method that can throw does its work under AtBoundary.

#pragma once

#include <new>
#include <utility>

#include "zeph/Types.h"

namespace ZEPH {

// A step that failed with this result. Whoever throws it has posted what there is to say.
struct FailedCall {
    HRESULT result;
};

// Goes on only with a success.
inline void Check(HRESULT result) {
    if (Failed(result)) throw FailedCall{result};
}

// `unexpected` answers for exceptions that nobody foresaw.
template <class Work, class Unexpected>
HRESULT AtBoundary(Work&& work, Unexpected&& unexpected) noexcept {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;  // no error text: posting one would allocate
    } catch (const FailedCall& call) { return call.result; } catch (...) {
        return unexpected();
    }
}

template <class Work>
HRESULT AtBoundary(Work&& work) noexcept {
    return AtBoundary(std::forward<Work>(work), [] { return E_FAIL; });
}

}  // namespace ZEPH
