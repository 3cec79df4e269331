-- The command `id': looks the link's polynomial up among those of the catalogue, and of links joined from two of them.
-- Some links share a polynomial; then all are named that have no more crossings than the picture.
local polynomial = linkPolynomial ()

local crossings = 0
for _ in crossingsVX:gmatch '%d+ 1  ' do crossings = crossings + 1 end

local wanted = writePolynomial (polynomial)
local found = {}
local function compare (terms, name)
  if writePolynomial (terms) == wanted and found[#found] ~= name then found[#found + 1] = name end
end

local parts = {}  -- what others can be joined from
-- By its whole path: the search path of `require' can't hold a folder with ";" or "?" in its name.
knotPolynomials = knotPolynomials or dofile (vxhome_path .. '/Lua/knot-polynomials.lua')
for _, entry in ipairs (knotPolynomials) do
  local name, seen = entry[1], {}
  local size = tonumber (name:match '^%d+')
  local function add (terms, name)
    local text = writePolynomial (terms)
    if seen[text] then return end
    seen[text] = true
    compare (terms, name)
    if size >= 2 and size + 2 <= math.min (crossings, 10) then parts[#parts + 1] = {name, size, terms} end
  end
  if size <= crossings then
    for i = 2, #entry do add (readPolynomial (entry[i]), name) end
    for i = 2, #entry do add (mirrorPolynomial (readPolynomial (entry[i])), name .. ' mirrored') end
  end
end
for i, a in ipairs (parts) do
  for j = i, #parts do
    local b = parts[j]
    if a[2] + b[2] <= math.min (crossings, 10) then
      compare (multiplyPolynomials (a[3], b[3]), a[1] .. ' # ' .. b[1])
    end
  end
end

print (#found > 0 and table.concat (found, ' or ') or 'not in the table: ' .. wanted)
