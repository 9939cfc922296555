// The texts of the library's failures.

#pragma once

namespace ZEPH {

// The text with this number; empty when there is none.
const char16_t* ErrorText(int number);

}  // namespace ZEPH
