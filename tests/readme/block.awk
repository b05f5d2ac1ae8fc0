# Prints an example from the README: the indented block after the line that contains the name in backquotes.
index($0, name "`") && !shown { named = 1; next }
named && /^    / { print substr($0, 5); shown = 1; next }
named && shown && /^$/ { print ""; next }
named && shown { exit }
