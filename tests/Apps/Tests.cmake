target_compile_definitions(AppsTests PRIVATE KESTREL_PROGRAM="$<TARGET_FILE:kestrel>")
add_dependencies(AppsTests kestrel)
target_compile_definitions(AppsTests PRIVATE KESTREL_PATTERNS_PROGRAM="$<TARGET_FILE:kestrel-patterns>")
add_dependencies(AppsTests kestrel-patterns)

if(NOT KESTREL_WITH_POPPLER)
    set_source_files_properties(Apps/PdfTest.cpp PROPERTIES HEADER_FILE_ONLY ON)
endif()

# Writes the inks of a printer, which Leptonica cannot.
find_package(JPEG REQUIRED)
target_link_libraries(AppsTests PRIVATE JPEG::JPEG)
