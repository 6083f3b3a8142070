target_compile_definitions(AppsTests PRIVATE KESTREL_PROGRAM="$<TARGET_FILE:kestrel>")
add_dependencies(AppsTests kestrel)
