// The objects of which every thread has one of its own.

#pragma once

#include "runtime/ClassTable.h"

namespace ZEPH {

// The calling thread's object of the class, made on first use. The thread holds it.
Identity& ThreadInstance(const ClassRow& row);

// An interface of that object. One that was made for this request alone is not kept when it has none.
HRESULT QueryThreadInstance(const ClassRow& row, const GUID& id, void** object);

// Lets the calling thread's object go when nobody else holds it.
void LetGoOfThreadInstance(const ClassRow& row);

}  // namespace ZEPH
