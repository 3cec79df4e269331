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

-- The columns: a title, and a function that gives the value. `measure' picks a number out of what a command prints.
local columns = {
  {'step',      function () return paramVX ('iteration') end},
  {'energy',    function () return measure ('energy') end},
  {'length',    function () return measure ('length', 3) end},
  {'crossings', function () return measure ('acn') end},       -- average over all directions
  {'radius',    function () return measure ('rog') end},       -- of gyration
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
