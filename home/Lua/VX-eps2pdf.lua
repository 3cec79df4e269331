-- Turns the present view into a PDF file. The command `pdfout' runs this script and tells it by three globals:
--   eps2pdfSource     where the figure may stand as EPS
--   eps2pdfFilename   the PDF file that is wanted
--   eps2pdfConverter  where Ghostscript is, or a program of the user's own that is called with the names of both
--                     files, or "not set"

commandVX ('psout', eps2pdfSource)
local figure = io.open (eps2pdfSource)
if not figure then return end  -- `psout' has told why
figure:close ()

local converter = eps2pdfConverter == 'not set' and 'gs' or eps2pdfConverter
local status, output
if converter:match ('[^/]*$'):match ('^gs') then
  local literal = eps2pdfFilename:gsub ('%%', '%%%%')  -- a single per cent sign would stand for the page number
  status, output = runVX (converter, '-q', '-dSAFER', '-dBATCH', '-dNOPAUSE', '-dEPSCrop', '-sDEVICE=pdfwrite',
                          '-sOutputFile=' .. literal,
                          '-c', '<</NeverEmbed []>> setdistillerparams', '-f',  -- printing houses want every font inside
                          eps2pdfSource)
else
  status, output = runVX (converter, eps2pdfSource, eps2pdfFilename)
end
if status ~= 0 then error ('the conversion failed. ' .. output, 0) end
