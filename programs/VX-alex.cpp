// The Alexander polynomial of a knot. The standard input holds the number of its crossings and, for each one, two
// numbers: where the upper strand next runs below another one, and the sign. The crossings are numbered by their lower
// strands, along the knot.
//
//   VX-alex -numeric P        the absolute value of the polynomial at P
//   VX-alex -maple, -mathm    a script that lets an algebra program show the polynomial and the determinant

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <string>
#include <string_view>
#include <vector>

#include <gmpxx.h>

#include "core/parallel.h"

namespace {

using Residue = std::uint64_t;  ///< below a prime of 31 bits
using Residues = std::vector<Residue>;

struct Crossing {
  int over;  ///< the arc that ends at the next lower passage
  int sign;
};

struct PrimeField {
  Residue p;

  Residue power(Residue a, Residue n) const {
    Residue result = 1;
    for (; n; n /= 2, a = a * a % p)
      if (n % 2) result = result * a % p;
    return result;
  }
  Residue inverse(Residue a) const { return power(a, p - 2); }
  Residue minus(Residue a) const { return a ? p - a : 0; }
};

/// det(x - m), from the constant term up. The matrix is brought to Hessenberg form first.
Residues characteristic_polynomial(std::vector<Residues> m, PrimeField field) {
  const Residue p = field.p;
  const std::size_t n = m.size();
  for (std::size_t k = 1; k + 1 < n; ++k) {
    std::size_t pivot = k;
    while (pivot < n && m[pivot][k - 1] == 0) ++pivot;
    if (pivot == n) continue;
    if (pivot != k) {
      std::swap(m[pivot], m[k]);
      for (Residues& row : m) std::swap(row[pivot], row[k]);
    }
    const Residue inverse = field.inverse(m[k][k - 1]);
    Residues factors(n);
    for (std::size_t i = k + 1; i < n; ++i) {
      factors[i] = m[i][k - 1] * inverse % p;
      if (factors[i] == 0) continue;
      const Residue minus = p - factors[i];
      for (std::size_t j = k - 1; j < n; ++j) m[i][j] = (m[i][j] + minus * m[k][j]) % p;
    }
    for (Residues& row : m)
      for (std::size_t i = k + 1; i < n; ++i)
        if (factors[i] && row[i]) row[k] = (row[k] + factors[i] * row[i]) % p;
  }
  std::vector<Residues> minors{{1}};  // of the leading squares
  for (std::size_t k = 0; k < n; ++k) {
    Residues next(k + 2);
    const auto add = [&](const Residues& polynomial, Residue factor) {
      for (std::size_t i = 0; factor && i < polynomial.size(); ++i) next[i] = (next[i] + factor * polynomial[i]) % p;
    };
    for (std::size_t i = 0; i <= k; ++i) next[i + 1] = minors[k][i];
    add(minors[k], field.minus(m[k][k]));
    Residue product = 1;
    for (std::size_t i = k; i-- > 0 && product;) {
      product = product * m[i + 1][i] % p;
      add(minors[i], field.minus(product * m[i][k] % p));
    }
    minors.push_back(std::move(next));
  }
  return minors.back();
}

/// Each crossing ties the arcs that end and begin there to the one above it: in t + over (1 - t) - out, or with in and
/// out exchanged. At t = 1 the matrix of these relations, without its last row and column, has an inverse that is
/// known: ones on and above the diagonal. So the determinant is that of 1 + (t - 1) C.
Residues alexander_residues(const std::vector<Crossing>& crossings, PrimeField field) {
  const Residue p = field.p;
  const std::size_t n = crossings.size() - 1;
  std::vector<Residues> c(n, Residues(n));
  for (std::size_t k = n; k-- > 0;) {
    if (k + 1 < n) c[k] = c[k + 1];
    const auto add = [&](std::size_t arc, int value) {
      if (arc < n) c[k][arc] = (c[k][arc] + p + Residue(value * crossings[k].sign)) % p;
    };
    add(std::size_t(crossings[k].over), -1);
    add(crossings[k].sign > 0 ? k : k + 1, 1);
  }
  const Residues characteristic = characteristic_polynomial(std::move(c), field);
  Residues result{0};
  for (std::size_t i = n + 1; i-- > 0;) {  // by powers of t - 1, the highest first
    result.push_back(0);
    for (std::size_t j = result.size(); j-- > 1;) result[j] = (result[j - 1] + field.minus(result[j])) % p;
    const Residue term = characteristic[n - i];
    result[0] = (field.minus(result[0]) + (i % 2 ? field.minus(term) : term)) % p;
  }
  result.resize(n + 1);
  return result;
}

/// From the constant term up, which is positive.
std::vector<mpz_class> alexander_polynomial(const std::vector<Crossing>& crossings) {
  if (crossings.size() < 3) return {1};
  // The absolute values of the coefficients add up to at most 4 in each row.
  const mpz_class bound = mpz_class(1) << (2 * crossings.size());
  std::vector<Residue> primes;
  mpz_class product = 1, prime = 1 << 30;
  while (product < bound) {
    mpz_nextprime(prime.get_mpz_t(), prime.get_mpz_t());
    primes.push_back(prime.get_ui());
    product *= prime;
  }
  std::vector<Residues> residues(primes.size());
  vortikal::parallel_for(int(primes.size()), [&](int i) {
    residues[std::size_t(i)] = alexander_residues(crossings, {primes[std::size_t(i)]});
  });
  std::vector<mpz_class> polynomial(crossings.size());
  for (std::size_t i = 0; i < primes.size(); ++i) {
    const mpz_class others = product / primes[i], rest = others % primes[i];
    const mpz_class weight = others * PrimeField{primes[i]}.inverse(rest.get_ui());
    for (std::size_t j = 0; j < polynomial.size(); ++j) polynomial[j] += weight * residues[i][j];
  }
  for (mpz_class& coefficient : polynomial) {
    coefficient %= product;
    if (2 * coefficient > product) coefficient -= product;
  }
  while (polynomial.size() > 1 && polynomial.back() == 0) polynomial.pop_back();
  while (polynomial.size() > 1 && polynomial.front() == 0) polynomial.erase(polynomial.begin());
  if (polynomial.front() < 0)
    for (mpz_class& coefficient : polynomial) coefficient = -coefficient;
  return polynomial;
}

/// False when the input isn't the diagram of a knot.
bool read_crossings(std::istream& input, std::vector<Crossing>& crossings) {
  long count = 0;
  if (!(input >> count)) return input.eof();  // an empty file: no crossings
  for (long next, sign; std::ssize(crossings) < count && input >> next >> sign;) {
    if (next < 1 || next > count || (sign != 1 && sign != -1)) return false;
    crossings.push_back({int(next - 1), int(sign)});
  }
  return std::ssize(crossings) == count;
}

std::string text_of(const std::vector<mpz_class>& polynomial) {
  std::string text;
  for (std::size_t i = 0; i < polynomial.size(); ++i) {
    const mpz_class& c = polynomial[i];
    if (c == 0) continue;
    if (i > 0) text += c < 0 ? "-" : "+";
    const mpz_class size = abs(c);
    if (i == 0 || size != 1) text += size.get_str() + (i > 0 ? "*" : "");
    if (i > 0) text += "t";
    if (i > 1) text += "^" + std::to_string(i);
  }
  return text;
}

}  // namespace

int main(int count, char** words) {
  const std::string_view option = count > 1 ? words[1] : "";
  std::vector<Crossing> crossings;
  if (!read_crossings(std::cin, crossings)) {
    std::fputs("VX-alex: this is not the diagram of a knot\n", stderr);
    return 1;
  }
  const std::vector<mpz_class> polynomial = alexander_polynomial(crossings);
  if (option == "-numeric" && count == 3) {
    const long point = std::strtol(words[2], nullptr, 10);
    mpz_class value = 0;
    for (std::size_t i = polynomial.size(); i-- > 0;) value = value * point + polynomial[i];
    std::puts(mpz_class(abs(value)).get_str().c_str());
  } else if (option == "-maple") {
    std::printf(
        "p := %s:\nprintf(\"Vortikal poly is %%a\\n\", [factor(p)]):\n"
        "printf(\"Vortikal Det = %%d\\n\", abs(subs(t = -1, p))):\n",
        text_of(polynomial).c_str());
  } else if (option == "-mathm") {
    std::printf(
        "p = %s;\nPrint[\"Vortikal poly is \", InputForm[{Factor[p]}]];\n"
        "Print[\"Vortikal Det = \", Abs[p /. t -> -1]];\n",
        text_of(polynomial).c_str());
  } else {
    std::fputs("usage: VX-alex -numeric P, VX-alex -maple or VX-alex -mathm\n", stderr);
    return 1;
  }
}
