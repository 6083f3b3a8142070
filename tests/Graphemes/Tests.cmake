target_compile_definitions(GraphemesTests PRIVATE KESTREL_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
