# Adds the scripts of a folder to a target, translated to C++. That defines
#     const CAssemblyNativeCode& Kestrel::Qel::<accessor>();
function(kestrel_precompile_scripts target folder accessor)
    file(GLOB scripts CONFIGURE_DEPENDS ${folder}/*.script)
    set(source ${PROJECT_BINARY_DIR}/generated/${accessor}.cpp)
    add_custom_command(OUTPUT ${source}
        COMMAND kestrel-scripts translate ${folder} ${accessor} ${source}
        DEPENDS kestrel-scripts ${folder} ${scripts})
    target_sources(${target} PRIVATE ${source})
endfunction()
