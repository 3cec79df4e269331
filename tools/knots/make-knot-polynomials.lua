-- Makes knot-polynomials.lua anew, the table that the command `id' looks knots and links up in. To be run in the folder
-- of the catalogue, whose files are named 3.1 or 2.2.1: lua run ../../tools/knots/make-knot-polynomials
-- A link has more than one polynomial when it matters which way round its components run.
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
  local last = (name:match '^%d+%.(%d+)%.' or 1) - 1  -- component; the first can stay as it is
  local polynomials, seen = {}, {}
  for way = 0, 2 ^ last - 1 do
    for component = 1, last do  -- in all ways: each turns half as often as the one before
      if way > 0 and way % 2 ^ (component - 1) == 0 then commandVX ('revbeads', component) end
    end
    local polynomial = captureVX 'homfly'
    if not seen[polynomial] then polynomials[#polynomials + 1] = "'" .. polynomial .. "'" end
    seen[polynomial] = true
  end
  lines[#lines + 1] = string.format ("  {'%s', %s},", name, table.concat (polynomials, ', '))
end
lines[#lines + 1] = '}'
fprintfVX ('../Lua/knot-polynomials.lua', table.concat (lines, '\n') .. '\n')
