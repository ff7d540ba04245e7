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

cmake_path(RELATIVE_PATH CMAKE_INSTALL_FULL_INCLUDEDIR BASE_DIRECTORY ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig
    OUTPUT_VARIABLE way_to_headers)
set(libdir "\${pcfiledir}/..")
set(includedir "\${pcfiledir}/${way_to_headers}")
configure_file(cmake/vyrapi.pc.in vyrapi.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/vyrapi.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

# In /usr the paths are plain. Only so does pkg-config know the system's folders, and leave them out: named, they would come
# before other folders that a program names.
cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_LIBDIR BASE_DIRECTORY /usr OUTPUT_VARIABLE libdir)
cmake_path(ABSOLUTE_PATH CMAKE_INSTALL_INCLUDEDIR BASE_DIRECTORY /usr OUTPUT_VARIABLE includedir)
configure_file(cmake/vyrapi.pc.in system/vyrapi.pc @ONLY)
install(CODE "if(CMAKE_INSTALL_PREFIX STREQUAL \"/usr\")
    file(INSTALL \"${PROJECT_BINARY_DIR}/system/vyrapi.pc\" DESTINATION \"${libdir}/pkgconfig\")
endif()")
