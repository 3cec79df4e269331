-- The command `homfly': the polynomial in the variables L and M.
print (writePolynomial (linkPolynomial ()))
