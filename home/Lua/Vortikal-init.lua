-- Vortikal runs this script in every new Lua state. It adds a few functions that make scripts shorter.
-- A file of this name in your preferences folder, or in a folder of VORTIKAL_PATH, takes its place.
--
-- What the program itself offers to scripts:
--   executeVX (line)            runs command lines; executeVX (a, b, 'rotate x ARG1;scale ARG2') fills in values
--   commandVX (word, word ...)  runs one command; the words may hold any character, as file names do
--   captureVX (line)            the first line that a command prints; mlcaptureVX gives all lines, as lists of words
--   paramVX (name)              the value of a parameter
--   getComponentVX (k)          the beads of a component, a list of points with x, y and z
--   addComponentVX (points)     adds a component to the link

-- Gives a parameter a value: set ('vscale', 0.5)
function set (name, value)
  commandVX ('param', name, tostring (value))
end

-- The n-th number in what a command prints, or the first one: measure ('energy'), measure ('length', 3)
function measure (command, n)
  n = n or 1
  for _, words in ipairs (mlcaptureVX (command)) do
    for _, word in ipairs (words) do
      local number = tonumber (word)
      if number then n = n - 1 end
      if n == 0 then return number end
    end
  end
end

-- Adds a closed curve of n beads. The function gets t from 0 to 2 pi and gives x, y and z:
--   addCurve (100, function (t) return 10 * math.cos (t), 10 * math.sin (t), math.sin (3 * t) end)
function addCurve (n, curve)
  local points = {}
  for i = 1, n do
    local x, y, z = curve (2 * math.pi * (i - 1) / n)
    points[i] = {x = x, y = y, z = z}
  end
  addComponentVX (points)
end
