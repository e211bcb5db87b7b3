# Gives the target all sources below a folder. Those of one folder are compiled as one unit, which takes a third of the
# time: so no two of them may have a private function or class of the same name.
function(add_folders target top)
  cmake_parse_arguments(GIVEN "" EXCEPT "" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${top}/*.cpp)
  if(GIVEN_EXCEPT)
    list(FILTER sources EXCLUDE REGEX ${GIVEN_EXCEPT})
  endif()
  foreach(source ${sources})
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${source})
    get_filename_component(folder ${path} DIRECTORY)
    string(REPLACE "/" "_" group "${folder}")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP "${group}")
  endforeach()
  target_sources(${target} PRIVATE ${sources})
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
endfunction()

# The target is not built while a file below the folder includes one from outside the allowed ones.
function(keep_includes target folder allowed)
  string(MAKE_C_IDENTIFIER ${folder}_includes check)
  add_custom_target(${check} VERBATIM WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
    COMMENT "Checking what ${folder} includes"
    COMMAND sh -c "! grep -rnP '^#include \"(?!(${allowed})/)' ${folder}")
  add_dependencies(${target} ${check})
endfunction()
