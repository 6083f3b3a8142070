# The build tree has the layout of an installation, so the programs find their data in the same way in both.
set(KESTREL_DATA_DIR ${PROJECT_BINARY_DIR}/share/kestrel)
file(MAKE_DIRECTORY ${KESTREL_DATA_DIR})
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/data/patterns ${KESTREL_DATA_DIR}/patterns SYMBOLIC)

# Each data/tables/Name.txt becomes a UTF-8 string literal:
#     constexpr std::string_view Rows =
#     #include "Tables/Name.inc"
#         ;
file(GLOB tables CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/data/tables/*.txt)
foreach(table IN LISTS tables)
    cmake_path(GET table STEM name)
    file(READ ${table} text)
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/generated/Tables/${name}.inc CONTENT "R\"table(@text@)table\"\n" @ONLY)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
endforeach()
