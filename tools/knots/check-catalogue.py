#!/usr/bin/env python3
"""Tells which knot files of the table are of another type than their diagram, by their Kauffman bracket. Needs regina.

  check-catalogue.py [FOLDER]
"""
import os
import sys

from diagram_layout import KNOTS, bracket, projection, read_diagrams, read_knot_file


def main():
    diagrams, wrong, folder = read_diagrams(), 0, os.path.join(KNOTS, *sys.argv[1:])
    for name, (diagram, *_) in diagrams.items():
        if bracket(projection(read_knot_file(os.path.join(folder, name)))) != bracket(diagram):
            wrong += 1
            print(name, "is another knot")
    print(len(diagrams) - wrong, "are as they should be")


if __name__ == "__main__":
    main()
