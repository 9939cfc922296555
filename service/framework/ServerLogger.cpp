/*
 * Writes an error or warning as one line on standard error, its message turned from UTF-16 into
 * UTF-8.
 */
#include "service/framework/ServerLogger.h"

#include <cstdio>

#include "platform/base/Text.h"

namespace ZEPH {

void LogMessage(LogLevel level, const char* method, int32_t code, const char16_t* message) {
    if (level == LogLevel::Information) return;
    // Indexed by the level's value, 1 or 2; Information, 3, has no entry and must return first.
    static constexpr const char* kLevels[] = {"", "error", "warning"};
    std::fprintf(stderr, "%s %d %s: %s\n", kLevels[static_cast<int32_t>(level)], code, method,
                 ToUtf8(ViewOrEmpty(message)).c_str());
}

}  // namespace ZEPH
