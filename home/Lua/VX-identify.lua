-- The command `id': looks the link's polynomial up among those of the catalogue, and of links joined from two of them.
-- Some links share a polynomial; then all are named that have no more crossings than the picture.

-- The links with a polynomial, each as {name, crossings}, by the polynomial's text.
local function listLinks ()
  local links = {}
  local function enter (text, name, size)
    local same = links[text] or {}
    links[text] = same
    for _, link in ipairs (same) do
      if link[1] == name then return end
    end
    same[#same + 1] = {name, size}
  end

  local parts = {}  -- what others can be joined from
  -- By its whole path: the search path of `require' can't hold a folder with ";" or "?" in its name.
  for _, entry in ipairs (dofile (vxhome_path .. '/Lua/knot-polynomials.lua')) do
    local name, seen = entry[1], {}
    local size = tonumber (name:match '^%d+')
    local function add (terms, name)
      local text = writePolynomial (terms)
      if seen[text] then return end
      seen[text] = true
      enter (text, name, size)
      if size >= 2 and size <= 8 then parts[#parts + 1] = {name, size, terms} end
    end
    for i = 2, #entry do add (readPolynomial (entry[i]), name) end
    for i = 2, #entry do add (mirrorPolynomial (readPolynomial (entry[i])), name .. ' mirrored') end
  end
  for i, a in ipairs (parts) do
    for j = i, #parts do
      local b = parts[j]
      if a[2] + b[2] <= 10 then
        enter (writePolynomial (multiplyPolynomials (a[3], b[3])), a[1] .. ' # ' .. b[1], a[2] + b[2])
      end
    end
  end
  return links
end
linksByPolynomial = linksByPolynomial or listLinks ()  -- takes long; the state lives on from call to call

local wanted = writePolynomial (linkPolynomial ())
local crossings = 0
for _ in crossingsVX:gmatch '%d+ 1  ' do crossings = crossings + 1 end

local found = {}
for _, link in ipairs (linksByPolynomial[wanted] or {}) do
  if link[2] <= crossings then found[#found + 1] = link[1] end
end
print (#found > 0 and table.concat (found, ' or ') or 'not in the table: ' .. wanted)
