-- What the scripts behind the commands `homfly' and `id' share. Vortikal runs it first, and the global crossingsVX then
-- holds the diagram of the link.
--
-- A polynomial is a list of terms {c, M, L}: a coefficient and the powers of the two variables, for which
--   L P(+) + 1/L P(-) + M P(0) = 0
-- holds where a crossing is positive, negative or smoothed.

-- Reads "- 2L^2 - L^4 + M^2L^2".
function readPolynomial (text)
  local terms = {}
  text = text:gsub ('^%- ', '-'):gsub (' %- ', ' -'):gsub (' %+ ', ' ')
  for sign, digits, rest in text:gmatch '(%-?)(%d*)(%S*)' do
    if digits ~= '' or rest ~= '' then
      local function power (letter)
        return rest:find (letter) and tonumber (rest:match (letter .. '%^(%-?%d+)') or 1) or 0
      end
      terms[#terms + 1] = {tonumber (sign .. (digits ~= '' and digits or '1')), power 'M', power 'L'}
    end
  end
  return terms
end

-- Writes it with other variables. `times' stands between the factors.
function writePolynomial (terms, M, L, times)
  M, L, times = M or 'M', L or 'L', times or ''
  table.sort (terms, function (a, b) return a[2] < b[2] or a[2] == b[2] and a[3] < b[3] end)
  local pieces = {}
  for i, term in ipairs (terms) do
    local size, m, l = math.abs (term[1]), term[2], term[3]
    local text = (size ~= 1 or m == 0 and l == 0) and string.format ('%d', size) or ''
    if m ~= 0 then text = text .. (text ~= '' and times or '') .. M .. (m == 1 and '' or '^' .. m) end
    if l ~= 0 then text = text .. (text ~= '' and times or '') .. L .. (l == 1 and '' or '^' .. l) end
    pieces[i] = (term[1] < 0 and '- ' or i > 1 and '+ ' or '') .. text
  end
  return #pieces > 0 and table.concat (pieces, ' ') or '0'
end

-- That of the mirrored link.
function mirrorPolynomial (terms)
  local mirrored = {}
  for i, term in ipairs (terms) do mirrored[i] = {term[1], term[2], -term[3]} end
  return mirrored
end

-- That of two links joined in one place.
function multiplyPolynomials (a, b)
  local sums = {}
  for _, s in ipairs (a) do
    for _, t in ipairs (b) do
      local M, L = s[2] + t[2], s[3] + t[3]
      local key = M * 1000000 + L  -- quicker than a text
      local sum = sums[key]
      if sum then sum[1] = sum[1] + s[1] * t[1] else sums[key] = {s[1] * t[1], M, L} end
    end
  end
  local product = {}
  for _, term in pairs (sums) do
    if term[1] ~= 0 then product[#product + 1] = term end
  end
  return product
end

-- The polynomial of the link, or of another diagram; an error when the program fails, with what it says about it.
function linkPolynomial (diagram)
  local status, answer = runVX ('homfly', diagram or crossingsVX)
  local polynomial = status == 0 and answer:match '\n(.-)\n'
  if polynomial then return readPolynomial (polynomial) end
  error (answer:match '[^\n]+' or "the program `homfly' has ended without an answer", 0)
end
