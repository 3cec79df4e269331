-- The command `id': looks the link's polynomial up among those of the catalogue, and of knots joined from two of them.
-- Some knots share a polynomial; then all are named that have no more crossings than the picture.
local polynomial = linkPolynomial ()
if not polynomial then return end

local crossings = 0
for _ in crossingsVX:gmatch '%d+ 1  ' do crossings = crossings + 1 end

local wanted = writePolynomial (polynomial)
local found = {}
local function compare (terms, name, size)
  if size <= crossings and writePolynomial (terms) == wanted then found[#found + 1] = name end
  return #found > 0 and found[#found] == name
end

local knots = {}  -- that can be parts of others
for _, entry in ipairs (require 'knot-polynomials') do
  local name, known = entry[1], false
  local size = tonumber (name:match '^%d+')
  for i = 2, #entry do known = known or compare (readPolynomial (entry[i]), name, size) end
  for i = 2, #entry do
    known = known or compare (mirrorPolynomial (readPolynomial (entry[i])), name .. ' mirrored', size)
  end
  if size > 0 and size + 3 <= math.min (crossings, 10) and name:match '^%d+%.%d+$' then
    local terms = readPolynomial (entry[2])
    local mirrored = mirrorPolynomial (terms)
    knots[#knots + 1] = {name, size, terms}
    if writePolynomial (mirrored) ~= writePolynomial (terms) then
      knots[#knots + 1] = {name .. ' mirrored', size, mirrored}
    end
  end
end
for i, a in ipairs (knots) do
  for j = i, #knots do
    local b = knots[j]
    if a[2] + b[2] <= math.min (crossings, 10) then
      compare (multiplyPolynomials (a[3], b[3]), a[1] .. ' # ' .. b[1], a[2] + b[2])
    end
  end
end

print (#found > 0 and table.concat (found, ' or ') or 'not in the table: ' .. wanted)
