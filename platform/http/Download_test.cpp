/*
 * Runs IsBelow over a table of addresses and prefixes, without any transfer.
 */
#include "platform/http/Download.h"

#include <gtest/gtest.h>

namespace ZEPH {

TEST(Download, StaysBelowThePrefix) {
    // In the first row "/../" stands behind the question mark and so outside the path. The third
    // to fifth go on right after the prefix's host, with a dot, an at sign and a colon, and so
    // name another server or port.
    const struct {
        const char *url, *prefix;
        bool isBelow;
    } cases[] = {
        {"http://maps.example/data/a.json?x=1/../2", "http://maps.example/data/", true},
        {"http://maps.example/data", "http://maps.example/data", true},
        {"http://maps.example.net/", "http://maps.example", false},
        {"http://maps.example@other.net/", "http://maps.example", false},
        {"http://maps.example:81/", "http://maps.example", false},
        {"http://maps.example/data/../secret", "http://maps.example/data/", false},
        {"http://maps.example/data/%2E%2e/secret", "http://maps.example/data/", false},
        {"http://maps.example/data/..%2fsecret", "http://maps.example/data/", false},
        {"http://maps.example/data/x\\..\\secret", "http://maps.example/data/", false},
    };
    for (const auto& c : cases) EXPECT_EQ(IsBelow(c.url, c.prefix), c.isBelow) << c.url;
}

}  // namespace ZEPH
