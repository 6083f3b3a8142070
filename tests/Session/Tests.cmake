target_compile_definitions(SessionTests PRIVATE KESTREL_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
