# An independent Group 4 coder to check ours against.
find_package(TIFF REQUIRED)
target_link_libraries(ImagesTests PRIVATE TIFF::TIFF)
