# The program, the data, and the library as a package: find_package(Kestrel) gives the target Kestrel::Kestrel.
include(CMakePackageConfigHelpers)

add_library(Kestrel INTERFACE)
add_library(Kestrel::Kestrel ALIAS Kestrel)
target_link_libraries(Kestrel INTERFACE KestrelSession)

list(TRANSFORM KESTREL_LAYERS PREPEND Kestrel OUTPUT_VARIABLE libraries)
install(TARGETS Kestrel ${libraries} EXPORT KestrelTargets)
install(TARGETS kestrel)
install(DIRECTORY include/Kestrel TYPE INCLUDE)
install(DIRECTORY data/patterns DESTINATION ${CMAKE_INSTALL_DATADIR}/kestrel)
install(DIRECTORY ${KESTREL_DATA_DIR} TYPE DATA PATTERN patterns EXCLUDE)

set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/Kestrel)
file(CONFIGURE OUTPUT KestrelConfig.cmake @ONLY CONTENT [[
include(CMakeFindDependencyMacro)
find_dependency(ICU COMPONENTS uc data)
include(${CMAKE_CURRENT_LIST_DIR}/KestrelTargets.cmake)
]])
write_basic_package_version_file(KestrelConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(EXPORT KestrelTargets NAMESPACE Kestrel:: DESTINATION ${package_dir})
install(FILES ${PROJECT_BINARY_DIR}/KestrelConfig.cmake ${PROJECT_BINARY_DIR}/KestrelConfigVersion.cmake
        DESTINATION ${package_dir})
