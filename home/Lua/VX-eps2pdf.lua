-- Turns the present view into a PDF file. The command `pdfout' runs this script and tells it by three globals:
--   eps2pdfSource     where the figure may stand as EPS
--   eps2pdfFilename   the PDF file that is wanted
--   eps2pdfConverter  a program of the user's own, called with the names of both files, or "not set"

commandVX ('psout', eps2pdfSource)
local figure = io.open (eps2pdfSource)
if not figure then return end  -- `psout' has told why
figure:close ()

local status, output
if eps2pdfConverter == 'not set' then
  local literal = eps2pdfFilename:gsub ('%%', '%%%%')  -- a single per cent sign would stand for the page number
  status, output = runVX ('gs', '-q', '-dSAFER', '-dBATCH', '-dNOPAUSE', '-dEPSCrop', '-sDEVICE=pdfwrite',
                          '-sOutputFile=' .. literal,
                          '-c', '<</NeverEmbed []>> setdistillerparams', '-f',  -- printing houses want every font inside
                          eps2pdfSource)
else
  status, output = runVX (eps2pdfConverter, eps2pdfSource, eps2pdfFilename)
end
if status ~= 0 then error ('the conversion failed. ' .. output, 0) end
