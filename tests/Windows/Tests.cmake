find_package(Qt6 REQUIRED COMPONENTS Test)
target_link_libraries(WindowsTests PRIVATE Qt6::Test)
target_compile_definitions(WindowsTests PRIVATE
    KESTREL_PROGRAM="$<TARGET_FILE:kestrel>" KESTREL_TRAIN_PROGRAM="$<TARGET_FILE:kestrel-train>")
add_dependencies(WindowsTests kestrel kestrel-train)
# Qt and fontconfig keep memory to the end, which a sanitizer build would report.
set_tests_properties(Windows PROPERTIES ENVIRONMENT ASAN_OPTIONS=detect_leaks=0 TIMEOUT 300)
