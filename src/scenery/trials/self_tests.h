#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

namespace vortikal {

/// Prints what the string functions make of some texts.
void string_test_bed();
/// Prints the files of the current folder.
void list_directory_test();
/// Turns the rays of the file rays.dat, three numbers each, by angles in degrees about x, y and z, puts a frame at the
/// end of each, saves them all as rtriad.k and loads that.
void test_rotated_triads(double a, double b, double c);
/// Reads a date in one of the forms that the program writes, or the like of "2026-01-31 12:00", and prints its fields.
void print_date(std::string_view text);
/// The MD5 digest folded into two words.
std::pair<std::uint32_t, std::uint32_t> md5_words(std::string_view text);
/// Nothing when it doesn't fit an int, or for negative numbers, which it isn't defined for.
std::optional<int> ackermann(int m, int n);

}  // namespace vortikal
