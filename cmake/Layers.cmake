# The layers of the library, lowest first. Each is one target, Kestrel<Layer>, that links the one before it.
# tools/check-layers reads this list too.
set(KESTREL_LAYERS Platform Graphemes Images Script Patterns Recognizers Lines Context Hypotheses Cjk TextLayer Training Page Session)

# Makes the target of the layer in the current folder from all the sources below it.
function(kestrel_add_layer layer)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
    add_library(Kestrel${layer} STATIC ${sources})
    target_include_directories(Kestrel${layer}
        PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include> $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/src>
               $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}>
        PRIVATE ${PROJECT_BINARY_DIR}/generated)
    target_compile_features(Kestrel${layer} PUBLIC cxx_std_20)

    list(FIND KESTREL_LAYERS ${layer} position)
    if(position GREATER 0)
        math(EXPR position "${position} - 1")
        list(GET KESTREL_LAYERS ${position} lower)
        target_link_libraries(Kestrel${layer} PUBLIC Kestrel${lower})
    endif()
endfunction()
