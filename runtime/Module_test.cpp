#include "runtime/Module.h"

#include <gtest/gtest.h>

#include "platform/os/Files.h"
#include "platform/os/Registry.h"
#include "platform/os/ScratchFolder.h"
#include "runtime/ThreadSettings.h"
#include "zeph/Module.h"

namespace ZEPH {

TEST(Module, KeysOfTheMakerLieBelowTheInstallation) {
    const struct {
        const char *path, *mapped;
    } cases[] = {
        {"Software\\ZEPH\\Quarnsettle", "Software\\ZEPH\\1.0\\Quarnsettle"},
        {"\\SOFTWARE\\zeph", "\\SOFTWARE\\zeph\\1.0"},
        {"Software\\ZEPH\\1.01", "Software\\ZEPH\\1.0\\1.01"},
        {"Software\\ZEPH\\1.0\\Quarnsettle", ""},
        {"Software\\ZEPHYR", ""},
        {"CLSID", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(VersionedRegistryPath(c.path).value_or(""), c.mapped) << c.path;
}

TEST(Module, FindsItsDataFolder) {
    const std::string machine = R"([HKEY_LOCAL_MACHINE\\Software\\ZEPH\\1.0\\Quarnsettle])"
                                "\n";
    const std::string user = R"([HKEY_CURRENT_USER\\Software\\ZEPH\\1.0\\Quarnsettle])"
                             "\n";
    const std::string installation = "1\tInstallDir\t/base/\n";
    const struct {
        const char* name;
        std::string registry;
        const char* folder;
    } cases[] = {
        {"nothing registered", "", ""},
        {"the folder itself comes first", machine + installation + "2\trqdata\t/data", "/data"},
        {"even when it is empty", machine + installation + "1\trqdata\t", ""},
        {"a number is no folder", machine + installation + "4\trqdata\t7", "/base/Resources/rqdata"},
        {"the user's key stands in", user + "1\trqdata\t/own", "/own"},
        {"but not beside the machine's", machine + user + "1\trqdata\t/own", ""},
    };
    const ScratchFolder folder;
    for (const auto& c : cases) {
        ReplaceFile(folder.Path("registry"), c.registry);
        EXPECT_EQ(RegisteredDataFolder(), c.folder) << c.name;
    }
}

TEST(Module, AThreadThatIsDetachedBeginsAnew) {
    ThreadSettings::Current().cMaxNoDiceLimit = 3;
    EXPECT_EQ(DllMain(nullptr, ModuleEvent::ThreadDetach, nullptr), 1);
    EXPECT_EQ(ThreadSettings::Current().cMaxNoDiceLimit, 20000);
}

struct Registration : testing::Test {
    const ScratchFolder folder;
    const std::string polygonId = "{00A5CB42-52DA-11D0-A8F2-00608C85EDE5}";
    const std::string root = "HKEY_CLASSES_ROOT\\", polygon = root + "CLSID\\" + polygonId;

    static std::string TextAt(const std::string& key, const char* name = "") {
        return Registry().Get(key, name).value_or(RegistryValue{}).text;
    }

    template <class Change>
    static void Edit(Change change) {
        Registry registry;
        change(registry);
        ASSERT_TRUE(registry.Save());
    }
};

TEST_F(Registration, WritesAndRemovesEveryClass) {
    ASSERT_EQ(zephDllRegisterServer(), S_OK);
    EXPECT_EQ(TextAt(polygon), "zephGeometry.Polygon");
    EXPECT_EQ(TextAt(polygon + "\\ProgID"), "zephGeometry.Polygon.1");
    EXPECT_EQ(TextAt(polygon + "\\InprocServer32", "ThreadingModel"), "Apartment");
    EXPECT_TRUE(std::filesystem::path(TextAt(polygon + "\\InprocServer32")).is_absolute());
    EXPECT_EQ(TextAt(root + "zephGeometry.Polygon\\CurVer"), "zephGeometry.Polygon.1");
    EXPECT_EQ(TextAt(root + "zephGeometry.Polygon.1\\CLSID"), polygonId);

    EXPECT_EQ(zephDllUnregisterServer(), S_OK);
    EXPECT_FALSE(Registry().HasKey("HKEY_CLASSES_ROOT"));
    EXPECT_EQ(zephDllUnregisterServer(), S_OK);
}

TEST_F(Registration, ReplacesAnEarlierOneWithAnotherPrefix) {
    Edit([&](Registry& registry) {
        registry.Put(polygon + "\\ProgID", "", {RegistryValue::Text, "earlier.Polygon.1"});
        for (const char* name : {"earlier.Polygon", "earlier.Polygon.1"}) registry.CreateKey(root + name);
    });
    ASSERT_EQ(zephDllRegisterServer(), S_OK);
    EXPECT_FALSE(Registry().HasKey(root + "earlier.Polygon"));
    EXPECT_FALSE(Registry().HasKey(root + "earlier.Polygon.1"));
}

TEST_F(Registration, RemovesOnlyWhatIsWhole) {
    ASSERT_EQ(zephDllRegisterServer(), S_OK);
    Edit([&](Registry& registry) {
        registry.DeleteTree(polygon + "\\ProgID");  // then the class counts as not registered
        registry.DeleteTree(root + "zephGeometry.Point.1");
    });
    EXPECT_EQ(zephDllUnregisterServer(), Result(0x80040201));
    EXPECT_TRUE(Registry().HasKey(polygon));
    EXPECT_FALSE(Registry().HasKey(root + "zephGeometry.Ring"));       // before the point in the table
    EXPECT_TRUE(Registry().HasKey(root + "zephGeometry.Multipoint"));  // after it
}

TEST_F(Registration, FailsWhenTheRegistryCannotBeWritten) {
    std::filesystem::create_directory(folder.Path("registry"));
    EXPECT_EQ(zephDllRegisterServer(), Result(0x80040201));
}

}  // namespace ZEPH
