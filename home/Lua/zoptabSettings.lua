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
  local text = ''
  for _, term in ipairs (terms) do
    local factors = {}
    local size = math.abs (term[1])
    if size ~= 1 or term[2] == 0 and term[3] == 0 then factors[1] = string.format ('%d', size) end
    for i, variable in ipairs {M, L} do
      local power = term[i + 1]
      if power ~= 0 then factors[#factors + 1] = variable .. (power == 1 and '' or '^' .. power) end
    end
    local sign = term[1] < 0 and '- ' or text ~= '' and '+ ' or ''
    text = text .. (text ~= '' and ' ' or '') .. sign .. table.concat (factors, times)
  end
  return text == '' and '0' or text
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
      local key = (s[2] + t[2]) .. ' ' .. (s[3] + t[3])
      sums[key] = sums[key] or {0, s[2] + t[2], s[3] + t[3]}
      sums[key][1] = sums[key][1] + s[1] * t[1]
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
