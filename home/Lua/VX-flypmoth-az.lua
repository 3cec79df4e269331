-- The command `homfly az': the polynomial in the variables a and z, for which a P(+) - 1/a P(-) = z P(0) holds.
local polynomial = linkPolynomial ()
for _, term in ipairs (polynomial) do
  if (term[3] - term[2]) % 4 ~= 0 then term[1] = -term[1] end  -- L is i a, and M is -i z
end
print (writePolynomial (polynomial, 'z', 'a'))
