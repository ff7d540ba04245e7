# What `cmake --install` installs: the libraries, the headers, a CMake package and a pkg-config file. No file names the
# prefix, but for /usr: so it may be chosen when installing, and the whole may be moved afterwards.
include(CMakePackageConfigHelpers)

install(TARGETS ${libraries} EXPORT vyrapi)
install(DIRECTORY include/ TYPE INCLUDE FILES_MATCHING PATTERN "*.h")

set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/vyrapi)
list(TRANSFORM libraries PREPEND vyrapi:: OUTPUT_VARIABLE runtime_targets)
configure_file(cmake/vyrapi-config.cmake.in vyrapi-config.cmake @ONLY)
write_basic_package_version_file(vyrapi-config-version.cmake COMPATIBILITY SameMajorVersion)
install(EXPORT vyrapi NAMESPACE vyrapi:: FILE vyrapi-targets.cmake DESTINATION ${package_folder})
install(FILES ${PROJECT_BINARY_DIR}/vyrapi-config.cmake ${PROJECT_BINARY_DIR}/vyrapi-config-version.cmake
    DESTINATION ${package_folder})

# In /usr the pkg-config file has plain paths. Only so does pkg-config know the system's folders, and leave them out: named, they
# would come before other folders that a program names.
cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_LIBDIR BASE_DIRECTORY /usr OUTPUT_VARIABLE libdir)
cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_INCLUDEDIR BASE_DIRECTORY /usr OUTPUT_VARIABLE includedir)
configure_file(cmake/vyrapi.pc.in pkgconfig/usr/vyrapi.pc @ONLY)

cmake_path(RELATIVE_PATH CMAKE_INSTALL_FULL_INCLUDEDIR BASE_DIRECTORY ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig
    OUTPUT_VARIABLE way_to_headers)
set(libdir "\${pcfiledir}/..")
set(includedir "\${pcfiledir}/${way_to_headers}")
configure_file(cmake/vyrapi.pc.in pkgconfig/vyrapi.pc @ONLY)

cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_LIBDIR BASE_DIRECTORY "\${CMAKE_INSTALL_PREFIX}" OUTPUT_VARIABLE libdir)
install(CODE "set(folder \"${PROJECT_BINARY_DIR}/pkgconfig\")
if(CMAKE_INSTALL_PREFIX STREQUAL \"/usr\")
    string(APPEND folder /usr)
endif()
file(INSTALL \"\${folder}/vyrapi.pc\" DESTINATION \"${libdir}/pkgconfig\")")
