# Writes the description resource of every class in the node tables. Their elements are built in code, so one line
# serves all; a class with a resource of its own keeps that.
# Run with -DSOURCE=<source folder> -DTARGET=<description folder>.

file(GLOB tables ${SOURCE}/catalogues/nodes/*.cpp)
foreach(table ${tables})
    file(READ ${table} text)
    string(REGEX MATCHALL "\\.className = \"[A-Za-z0-9]+\"" names "${text}")
    foreach(name ${names})
        string(REGEX REPLACE ".*\"(.*)\"" "\\1" name ${name})
        if(NOT EXISTS ${SOURCE}/res/description/${name}.res)
            file(WRITE ${TARGET}/${name}.res "# The elements are built in code, from the table of the node.\n")
        endif()
    endforeach()
endforeach()
