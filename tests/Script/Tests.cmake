kestrel_precompile_scripts(ScriptTests ${CMAKE_CURRENT_LIST_DIR}/Native GetPrecompiledTestScripts)
target_compile_definitions(ScriptTests PRIVATE KESTREL_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
