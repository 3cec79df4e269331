-- The command `id': looks the link's polynomial up among those of the catalogue, and of links joined from some of them.
-- Some links share a polynomial; then all are named that have no more crossings than the picture. A link that falls
-- apart is named by its parts.

-- These differ from their mirror images, though the polynomial is the same. All others that share it with theirs
-- are the same.
local chiral = {}
for name in ('9.42 10.48 10.71 10.91 10.104 10.125'):gmatch '%S+' do chiral[name] = true end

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
    local name, own = entry[1], {}
    local size = tonumber (name:match '^%d+')
    local function add (text, terms, name)
      enter (text, name, size)
      if size >= 2 and size <= 8 then parts[#parts + 1] = {name, size, terms} end
    end
    local mirrored, differs = {}, chiral[name]
    for i = 2, #entry do
      local terms = readPolynomial (entry[i])
      local text, mirror = writePolynomial (terms), mirrorPolynomial (terms)
      add (text, terms, name)
      own[text] = true
      mirrored[i - 1] = {writePolynomial (mirror), mirror}
    end
    for _, mirror in ipairs (mirrored) do differs = differs or not own[mirror[1]] end
    for _, mirror in ipairs (differs and mirrored or {}) do add (mirror[1], mirror[2], name .. ' mirrored') end
  end
  local function join (name, size, terms, from)
    for i = from, #parts do
      local part = parts[i]
      if size + part[2] <= 10 then
        local name, size, terms = name .. ' # ' .. part[1], size + part[2], multiplyPolynomials (terms, part[3])
        enter (writePolynomial (terms), name, size)
        join (name, size, terms, i)
      end
    end
  end
  for i, part in ipairs (parts) do join (part[1], part[2], part[3], i) end
  return links
end
linksByPolynomial = linksByPolynomial or listLinks ()  -- takes long; the state lives on from call to call

-- The diagram, read when a part of it is wanted: the passages {crossing, side} of each component, and the sign of each
-- crossing.
local count, components, signs = tonumber (crossingsVX:match '%d+'), nil, {}
local function readDiagram ()
  components = {}
  local words = crossingsVX:gmatch '%S+'
  for k = 1, words () do
    components[k] = {}
    for i = 1, words () do components[k][i] = {words (), words ()} end
  end
  for crossing in words do signs[crossing] = words () end
end

-- What some of the components are by themselves: {terms =, text =, crossings =}. `chosen' is a list of their numbers.
local measured = {}
local function measure (chosen)
  local key = table.concat (chosen, ' ')
  if measured[key] then return measured[key] end
  if #chosen == count then
    local terms = linkPolynomial ()
    local _, crossings = crossingsVX:match '.*\n\n(.*)':gsub ('\n', '')  -- each has a line at the end
    measured[key] = {terms = terms, text = writePolynomial (terms), crossings = crossings}
    return measured[key]
  end
  if not components then readDiagram () end
  local passages = {}
  for _, k in ipairs (chosen) do
    for _, passage in ipairs (components[k]) do passages[passage[1]] = (passages[passage[1]] or 0) + 1 end
  end
  local diagram, crossings = {#chosen}, 0
  for _, k in ipairs (chosen) do
    local line = {}
    for _, passage in ipairs (components[k]) do
      if passages[passage[1]] == 2 then line[#line + 1] = passage[1] .. ' ' .. passage[2] end
    end
    diagram[#diagram + 1] = #line .. ' ' .. table.concat (line, ' ')
  end
  for crossing, count in pairs (passages) do
    if count == 2 then
      diagram[#diagram + 1] = crossing .. ' ' .. signs[crossing]
      crossings = crossings + 1
    end
  end
  local terms = linkPolynomial (table.concat (diagram, '\n') .. '\n')
  measured[key] = {terms = terms, text = writePolynomial (terms), crossings = crossings}
  return measured[key]
end

local function nameOf (chosen)
  local link, found = measure (chosen), {}
  for _, entry in ipairs (linksByPolynomial[link.text] or {}) do
    if entry[2] <= link.crossings then found[#found + 1] = entry[1] end
  end
  return #found > 0 and table.concat (found, ' or ')
end

local function union (parts)
  local all = {}
  for _, part in ipairs (parts) do table.move (part, 1, #part, #all + 1, all) end
  table.sort (all)
  return all
end

-- Whether the parts have nothing to do with each other, as far as the polynomial tells.
local function areApart (parts)
  local twoCircles = {{-1, -1, -1}, {-1, -1, 1}}
  local product = measure (parts[1]).terms
  for i = 2, #parts do
    product = multiplyPolynomials (multiplyPolynomials (product, twoCircles), measure (parts[i]).terms)
  end
  return writePolynomial (product) == measure (union (parts)).text
end

-- The first choice of so many parts that hang together, as a set of their places.
local function findLinked (parts, size, from, chosen)
  if size == 0 then
    local some, places = {}, {}
    for i, place in ipairs (chosen) do some[i], places[place] = parts[place], true end
    return not areApart (some) and places
  end
  for place = from, #parts - size + 1 do
    chosen[#chosen + 1] = place
    local places = findLinked (parts, size - 1, place + 1, chosen)
    if places then return places end
    chosen[#chosen] = nil
  end
end

-- The components, those together that their linking numbers hold together.
local function linkedComponents ()
  if not components then readDiagram () end
  local met, numbers, parts = {}, {}, {}  -- the first component through each crossing; by pairs of components
  for k, passages in ipairs (components) do
    parts[k] = {k}
    for _, passage in ipairs (passages) do
      local crossing = passage[1]
      local first = met[crossing] or k
      met[crossing] = first
      if first ~= k then numbers[first * count + k] = (numbers[first * count + k] or 0) + signs[crossing] end
    end
  end
  for pair, number in pairs (numbers) do
    local a, b = parts[(pair - 1) // count], parts[(pair - 1) % count + 1]
    if number ~= 0 and a ~= b then
      for _, k in ipairs (b) do a[#a + 1], parts[k] = k, a end
    end
  end
  local whole = {}
  for k, part in ipairs (parts) do
    if part[1] == k then whole[#whole + 1] = union {part} end
  end
  table.sort (whole, function (a, b) return a[1] < b[1] end)
  return whole
end

-- The parts that the link falls into.
local function takeApart ()
  local parts = linkedComponents ()
  while #parts > 1 and not areApart (parts) do
    local size, linked = 1, nil
    repeat
      size = size + 1
      linked = findLinked (parts, size, 1, {})
    until linked
    local together, others = {}, {}
    for place, part in ipairs (parts) do table.insert (linked[place] and together or others, part) end
    parts = {union (together), table.unpack (others)}
    table.sort (parts, function (a, b) return a[1] < b[1] end)
  end
  return parts
end

local all = {}
for k = 1, count do all[k] = k end
local names = {nameOf (all)}
if not names[1] then
  for i, part in ipairs (takeApart ()) do names[i] = nameOf (part) or 'not in the table: ' .. measure (part).text end
end
-- The same parts give the same text: those with most crossings come first.
local function size (name) return tonumber (name:match '^%d+') or math.huge end
table.sort (names, function (a, b) return size (a) > size (b) or size (a) == size (b) and a < b end)
for i, name in ipairs (names) do
  if #names > 1 and name:find ' or ' then names[i] = '(' .. name .. ')' end
end
print (table.concat (names, ' and '))
