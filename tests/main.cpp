// Runs the tests. They find the project's files by relative paths, so the working folder is always the project's.
#include <gtest/gtest.h>

#include <filesystem>

int main(int argc, char** argv) {
    std::filesystem::current_path(SNAKE_HOME);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
