// The objects of which every thread has one of its own.

#pragma once

#include "runtime/ClassTable.h"

namespace ZEPH {

// The calling thread's object of the class, made on first use. The thread holds it.
Identity& ThreadInstance(const ClassRow& row);

// Lets the calling thread's object go when nobody else holds it.
void LetGoOfThreadInstance(const ClassRow& row);

}  // namespace ZEPH
