#!/bin/sh
# Writes colours.txt from the colour names of the Debian package x11-common; of names that differ only in blanks and letter
# case the first is kept.
cd "$(dirname "$0")/../home" || exit 1
{
  echo "% Colour names: red green blue name. Made by make-colours.sh from rgb.txt of the Debian package x11-common (MIT licence)."
  grep -v '^!' /usr/share/X11/rgb.txt | tr '\t' ' ' | awk '{
    name = tolower($0); sub(/^ *[0-9]+ +[0-9]+ +[0-9]+ +/, "", name); gsub(/ /, "", name)
    if (!seen[name]++) { $1 = $1; print }
  }'
  echo "0 106 167 SwedishBlue"  # used by the paths between knots
} > colours.txt
