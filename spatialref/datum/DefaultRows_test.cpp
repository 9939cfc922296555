#include "spatialref/datum/DefaultRows.h"

#include <gtest/gtest.h>

#include "platform/com/Boundary.h"
#include "platform/com/Holders.h"
#include "platform/os/Files.h"
#include "projection/base/DataFiles.h"
#include "zeph/Automation.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

// Whoever projects without the table gets places that are wrong and look right.
TEST(DefaultRows, ATableThatCannotBeReadIsNamed) {
    const auto folder = std::filesystem::temp_directory_path() / ("zeph-defaults-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    projection::SetDataFolder(folder);
    const auto read = [](const char* name) {
        size_t rows = 0;
        const HRESULT result = AtBoundary([&] {
            rows = ReadDefaultRows(name, 2, 2).size();
            return S_OK;
        });
        return std::pair(result, rows);
    };
    const auto words = [] {
        ComPtr<IErrorInfo> error;
        TextHolder text;
        GetErrorInfo(0, error.Receive());
        if (error) error->GetDescription(text.Receive());
        return std::u16string(text.View());
    };
    EXPECT_TRUE(Failed(read("shifts").first));
    EXPECT_NE(words().find(u"shifts.json"), std::u16string::npos) << "there is none";
    for (const char* const content : {"", "{\"rows\": [[1, 2], [3", "{\"rows\": [[1, 2], [3]]}", "[1, 2]"}) {
        ReplaceFile(folder / "shifts.json", content);
        EXPECT_TRUE(Failed(read("shifts").first)) << content;
        EXPECT_NE(words().find(u"shifts.json"), std::u16string::npos) << content;
    }
    ReplaceFile(folder / "shifts.json", "{\"rows\": [[1, 2], [3, 4]]}");
    EXPECT_EQ(read("shifts"), std::pair(S_OK, size_t{2})) << "the next call tries again";
    projection::SetDataFolder({});
    std::filesystem::remove_all(folder);
}

}  // namespace ZEPH
