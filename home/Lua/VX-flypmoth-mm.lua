-- The command `homfly mm': the polynomial as Mathematica and other algebra programs read it.
local polynomial = linkPolynomial ()
if polynomial then print ((writePolynomial (polynomial, 'M', 'L', '*'):gsub ('%^(%-%d+)', '^(%1)'))) end
