-- The command `homfly': the polynomial in the variables L and M.
local polynomial = linkPolynomial ()
if polynomial then print (writePolynomial (polynomial)) end
