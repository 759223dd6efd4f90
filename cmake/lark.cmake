# What every folder shares: warnings, sanitizers, and the two functions that make a library or a program of a folder.

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()
find_program(LLD ld.lld)
if(LLD)
  add_link_options(-fuse-ld=lld)
endif()

add_compile_options(-Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual -Werror -funsigned-char)
# GCC 12 sees overlaps in "text" + std::string(...) where there are none.
add_compile_options($<$<CXX_COMPILER_ID:GNU>:-Wno-restrict>)
# Its library's stable sorting calls something deprecated, as clang tells.
add_compile_options($<$<CXX_COMPILER_ID:Clang>:-Wno-deprecated-declarations>)
if(CMAKE_BUILD_TYPE STREQUAL "Release")
  # What Debian's own programs have against attacks on their memory.
  add_compile_options(-fstack-protector-strong -U_FORTIFY_SOURCE -D_FORTIFY_SOURCE=2)
  add_link_options(-Wl,-z,relro,-z,now)
endif()
include_directories(${PROJECT_SOURCE_DIR})
find_package(Threads REQUIRED)

if(LARK_TESTS)
  enable_testing()
  include(GoogleTest)
  find_package(GTest REQUIRED)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  # Clang's check of dynamic types ends the processes that tests interrupt.
  add_compile_options($<$<CXX_COMPILER_ID:Clang>:-fno-sanitize=vptr>)
  add_link_options(-fsanitize=address,undefined)
endif()

# What a build delivers lies side by side in bin/, and after "cmake --install" below the prefix: the programs look
# for their companions beside themselves. Tests lie there too, to find the same.
set(LARK_BIN ${PROJECT_BINARY_DIR}/bin)

# lark_library(NAME [DEPENDS library...]): the sources of the current folder as library lark_NAME. Its *_test.cpp
# become the program NAME_test, each test of it one ctest test.
function(lark_library name)
  cmake_parse_arguments(ARG "" "" "DEPENDS" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  set(tests ${sources})
  list(FILTER sources EXCLUDE REGEX "(_test|/main)\\.cpp$")
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  if(sources)
    add_library(lark_${name} STATIC ${sources})
    target_link_libraries(lark_${name} PUBLIC ${ARG_DEPENDS} Threads::Threads)
  else()
    add_library(lark_${name} INTERFACE)
    target_link_libraries(lark_${name} INTERFACE ${ARG_DEPENDS} Threads::Threads)
  endif()
  if(LARK_TESTS AND tests)
    add_executable(${name}_test ${tests})
    target_link_libraries(${name}_test PRIVATE lark_${name} lark_testing GTest::gtest_main)
    set_target_properties(${name}_test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${LARK_BIN})
    # Tests that make no home of their own leave the user's alone, too.
    gtest_discover_tests(${name}_test DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                         PROPERTIES TIMEOUT 600 ENVIRONMENT LARK_HOME=${PROJECT_BINARY_DIR}/home)
  endif()
endfunction()

# lark_program(NAME LIBRARY): the current folder's main.cpp with the folder's library as program NAME.
function(lark_program name library)
  add_executable(${name} main.cpp)
  target_link_libraries(${name} PRIVATE ${library})
  lark_deliver(${name})
endfunction()

# lark_shared_library(NAME LIBRARY source...): the sources that export what other programs find by name, with the
# folder's library, as libNAME.so. It stays in memory once loaded: Qt may keep texts that lie in it.
function(lark_shared_library name library)
  add_library(${name} SHARED ${ARGN})
  target_link_libraries(${name} PRIVATE ${library})
  target_link_options(${name} PRIVATE -Wl,-z,nodelete -Wl,--exclude-libs,ALL)
  lark_deliver(${name})
endfunction()

function(lark_deliver target)
  set_target_properties(${target} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${LARK_BIN}
                                             LIBRARY_OUTPUT_DIRECTORY ${LARK_BIN})
  install(TARGETS ${target} RUNTIME DESTINATION bin LIBRARY DESTINATION bin)
endfunction()
