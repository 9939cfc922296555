// What the service tells whoever runs it.

#pragma once

#include <cstdint>

namespace ZEPH {

enum class LogLevel : int32_t { Error = 1, Warning = 2, Information = 3 };

// One line to standard error.
void LogMessage(LogLevel level, const char* method, int32_t code, const char16_t* message);

}  // namespace ZEPH
