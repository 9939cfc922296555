/*
 * Compares Md5 with known digests of 0, 3, 62 and 80 bytes, which reach padding within one block,
 * padding that takes two, and a full block ahead of it.
 */
#include "platform/base/Md5.h"

#include <gtest/gtest.h>

#include <string>

namespace ZEPH {

TEST(Md5, DigestsOfTheStandard) {
    const struct {
        std::string text;
        const char* digest;
    } cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"},
    };
    for (const auto& c : cases) {
        std::string digest;
        for (const uint8_t byte : Md5({reinterpret_cast<const uint8_t*>(c.text.data()), c.text.size()})) {
            // The upper half goes first, and a byte below 16 keeps its leading zero.
            digest += "0123456789abcdef"[byte / 16];
            digest += "0123456789abcdef"[byte % 16];
        }
        EXPECT_EQ(digest, c.digest);
    }
}

}  // namespace ZEPH
