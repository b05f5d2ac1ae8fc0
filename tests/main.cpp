// The tests name the project's files by their paths within it, so they run there, wherever the program is started.
#include <gtest/gtest.h>

#include <filesystem>

int main(int argc, char** argv) {
    std::filesystem::current_path(SNAKE_HOME);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
