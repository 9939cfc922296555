// For tests: a folder of their own that goes with them. As long as it lives, the registry lies in it.

#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

namespace ZEPH {

class ScratchFolder {
public:
    ScratchFolder() {
        if (!mkdtemp(path_.data())) throw std::runtime_error("cannot make " + path_);
        setenv("ZEPH_REGISTRY", Path("registry").c_str(), true);
    }
    ScratchFolder(const ScratchFolder&) = delete;
    ~ScratchFolder() {
        unsetenv("ZEPH_REGISTRY");
        std::filesystem::remove_all(path_);
    }

    std::string Path(const char* name) const { return path_ + '/' + name; }

private:
    std::string path_ = std::filesystem::temp_directory_path() / "zeph-XXXXXX";
};

}  // namespace ZEPH
