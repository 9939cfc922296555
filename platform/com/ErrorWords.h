// Words for failures below the runtime, where no class reports in its own name.

#pragma once

namespace ZEPH {

// What the thread's next question for error information is told. Without memory, it stays as it is.
void PostWords(const char16_t* text);

}  // namespace ZEPH
