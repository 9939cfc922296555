// What the service tells whoever runs it.

#pragma once

#include <cstdint>

namespace ZEPH {

enum class LogLevel : int32_t { Error = 1, Warning = 2, Information = 3 };

// One line to standard error. Mere information is left out: each worker's would hide the address of the host.
void LogMessage(LogLevel level, const char* method, int32_t code, const char16_t* message);

}  // namespace ZEPH
