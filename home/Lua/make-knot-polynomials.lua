-- Makes knot-polynomials.lua anew, the table that the command `id' looks knots and links up in. To be run in the folder
-- of the catalogue, whose files are named 3.1 or 2.2.1: lua run make-knot-polynomials
local names = {}
for _, name in ipairs (dirVX '*') do
  if name:match '^%d+%.%d+$' or name:match '^%d+%.%d+%.%d+$' then names[#names + 1] = name end
end
local function key (name)
  local n, c, k = name:match '^(%d+)%.(%d+)%.?(%d*)$'
  if k == '' then c, k = 1, c end
  return c * 1000000 + n * 1000 + k
end
table.sort (names, function (a, b) return key (a) < key (b) end)

local lines = {'-- Made by make-knot-polynomials.lua.', 'return {'}
for _, name in ipairs (names) do
  commandVX ('load', name)
  lines[#lines + 1] = string.format ("  {'%s', '%s'},", name, captureVX 'homfly')
end
lines[#lines + 1] = '}'
fprintfVX ('knot-polynomials.lua', table.concat (lines, '\n') .. '\n')
