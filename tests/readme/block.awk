# Prints the indented block that follows the line of the README that names the file.
index($0, name "`") && !shown { named = 1; next }
named && /^    / { print substr($0, 5); shown = 1; next }
named && shown && /^$/ { print ""; next }
named && shown { exit }
