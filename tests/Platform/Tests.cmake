add_dependencies(PlatformTests Dictionaries)
target_compile_definitions(PlatformTests PRIVATE KESTREL_WORD_LISTS="${PROJECT_BINARY_DIR}/generated")
