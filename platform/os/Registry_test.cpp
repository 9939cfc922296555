/*
 * Checks that the registry survives the way through its file, and that replacing a file keeps its
 * rights. Each test makes its ScratchFolder first, because that sets ZEPH_REGISTRY, which the
 * registry looks up both when it is built and when it is saved.
 */
#include "platform/os/Registry.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "platform/os/Files.h"
#include "platform/os/ScratchFolder.h"

namespace ZEPH {

TEST(Registry, KeepsAnyTextAndIgnoresCase) {
    const ScratchFolder folder;
    // Holds the characters that the file's own format uses: brackets, tab, line end and backslash.
    const std::string awkward = "[a\\n\t\n]\\";
    Registry written;
    written.Put("Root\\" + awkward, awkward, {RegistryValue::ExpandableText, awkward});
    ASSERT_TRUE(written.Save());

    const auto value = Registry().Get("ROOT\\" + awkward, awkward);
    ASSERT_TRUE(value);
    EXPECT_EQ(value->type, RegistryValue::ExpandableText);
    EXPECT_EQ(value->text, awkward);
}

// "a\b" is never created itself and exists only through the keys below it. In plain byte order,
// "a\b c" and "a\b.1" would lie among the keys around "a\b" and could be deleted with them.
TEST(Registry, DeletesATreeAndNotItsNeighbours) {
    const ScratchFolder folder;
    Registry registry;
    for (const char* key : {"a\\b\\c", "a\\B\\d\\e", "a\\b.1", "a\\b c", "a\\a"}) registry.CreateKey(key);
    EXPECT_TRUE(registry.HasKey("a\\b"));
    EXPECT_TRUE(registry.DeleteTree("A\\b"));
    EXPECT_FALSE(registry.DeleteTree("a\\b"));
    for (const char* key : {"a\\b.1", "a\\b c", "a\\a"}) EXPECT_TRUE(registry.HasKey(key)) << key;
}

TEST(Registry, PassesOverLinesThatMakeNoSense) {
    const ScratchFolder folder;
    // In turn: a value before any key, a bracket without its partner, an unknown type and an empty
    // one. The last line counts although it ends in a single backslash and has no line end.
    ReplaceFile(folder.Path("registry"), "1\tearly\tx\n[\n[key]\n\n1\n9\tkind\tx\n\t\t\n4\tsound\t7\\");
    const Registry registry;
    EXPECT_FALSE(registry.Get("key", "early"));
    EXPECT_FALSE(registry.Get("key", "kind"));
    EXPECT_TRUE(registry.Get("key", "sound"));
}

TEST(Registry, DoesNotReplaceAFileThatItCouldNotRead) {
    const ScratchFolder folder;
    // The link points to itself, so opening it fails, yet it does not count as missing.
    std::filesystem::create_symlink("registry", folder.Path("registry"));  // unreadable even for the superuser
    EXPECT_FALSE(Registry().Save());
}

TEST(Files, AReplacedOneKeepsItsRights) {
    const ScratchFolder folder;
    const std::string path = folder.Path("private");
    constexpr auto kOwnerOnly = std::filesystem::perms{0600};
    ReplaceFile(path, "old");
    std::filesystem::permissions(path, kOwnerOnly);
    for (int i = 0; i < 100; ++i) {  // as a process with the same number may have left them
        std::ofstream(path + '.' + std::to_string(getpid()) + '-' + std::to_string(i)) << "half";
    }
    // Has to step over the names that are taken until its counter reaches a free one.
    ReplaceFile(path, "newer");
    EXPECT_EQ(std::filesystem::status(path).permissions(), kOwnerOnly);
    EXPECT_EQ(ReadFile(path, 5), "newer");
    EXPECT_THROW(ReadFile(path, 4), std::system_error);
}

}  // namespace ZEPH
