# 32-bit programs on an x86-64 machine. An emulator runs them where the kernel doesn't.
set(CMAKE_SYSTEM_NAME Linux)
set(CMAKE_SYSTEM_PROCESSOR i686)
set(CMAKE_C_FLAGS_INIT "-m32 -msse2 -mfpmath=sse")
set(CMAKE_CXX_FLAGS_INIT "${CMAKE_C_FLAGS_INIT}")
set(VYR_WINDOW OFF CACHE BOOL "The machine's FLTK is for 64 bits")

execute_process(COMMAND /lib/ld-linux.so.2 --version OUTPUT_QUIET ERROR_QUIET RESULT_VARIABLE result)
if(NOT result EQUAL 0)
    set(CMAKE_CROSSCOMPILING_EMULATOR qemu-i386)
endif()
