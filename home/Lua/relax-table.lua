-- An example: relaxes a knot and prints a table of its measures on the way.
--
--   lua run relax-table            8 rows with 50 steps between them
--   lua run relax-table 20 10      20 rows with 10 steps between them
--
-- It takes the link that is there, or else a trefoil. To change it, copy this file into your own folder.

local rows = tonumber (arg[1]) or 8
local steps = tonumber (arg[2]) or 50

if paramVX ('ncomps') == 0 then
  executeVX ('torus 2 3 60')
end

-- The length of all components together.
local function length ()
  local sum = 0
  for _, words in ipairs (mlcaptureVX ('length')) do
    if words[4] == 'tot' then sum = sum + tonumber (words[5]) end
  end
  return sum
end

-- The radius of gyration: how far the beads lie from their centre.
local function radius ()
  local beads, sum, squares = 0, {x = 0, y = 0, z = 0}, 0
  for k = 0, paramVX ('ncomps') - 1 do
    for _, bead in ipairs (getComponentVX (k)) do
      beads = beads + 1
      for axis, place in pairs (bead) do
        sum[axis] = sum[axis] + place
        squares = squares + place ^ 2
      end
    end
  end
  return math.sqrt (squares / beads - (sum.x ^ 2 + sum.y ^ 2 + sum.z ^ 2) / beads ^ 2)
end

-- The columns: a title, and a function that gives the value. `measure' picks a number out of what a command prints.
local columns = {
  {'step',      function () return paramVX ('iteration') end},
  {'energy',    function () return measure ('energy') end},
  {'length',    length},
  {'crossings', function () return measure ('acn') end},       -- average over all directions
  {'radius',    radius},
}

local titles = {}
for i, column in ipairs (columns) do
  titles[i] = string.format ('%12s', column[1])
end
print (table.concat (titles))

-- The table stays in a global variable, so that you can go on with it: lua . print (measures[3].energy)
measures = {}
for row = 1, rows do
  local values, cells = {}, {}
  for i, column in ipairs (columns) do
    values[column[1]] = column[2] ()
    cells[i] = string.format ('%12.4g', values[column[1]])
  end
  measures[row] = values
  print (table.concat (cells))
  if row < rows then executeVX (steps, 'ago ARG1') end
end
