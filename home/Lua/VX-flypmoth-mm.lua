-- The command `homfly mm': the polynomial as Mathematica and other algebra programs read it.
print ((writePolynomial (linkPolynomial (), 'M', 'L', '*'):gsub ('%^(%-%d+)', '^(%1)')))
