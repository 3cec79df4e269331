-- Writes the view as a fine picture: it is drawn in many tiles and then made smaller. The command `lximgout' runs this
-- script and tells it by five globals:
--   luxoFilename      where the picture shall stand; Vortikal then gives it the user's name
--   luxoNumTiles      how many windows wide and high the view is drawn
--   luxoImageHeight   the height of the picture in pixels
--   luxoImageDPI      its resolution
--   convertPath       the program `convert' of ImageMagick, or "not set"

local tiles = os.tmpname () .. '.ppm'
commandVX ('imtile', tiles, tostring (luxoNumTiles))

local drawn = io.open (tiles, 'rb')
if not drawn then error ('no picture was written: the tiles were not drawn', 0) end
drawn:close ()
local converter = convertPath == 'not set' and 'convert' or convertPath
local status, output = runVX (converter, tiles, '-resize', 'x' .. luxoImageHeight,
                              '-units', 'PixelsPerInch', '-density', tostring (luxoImageDPI), 'png:' .. luxoFilename)
os.remove (tiles)
if status ~= 0 then
  error ('no picture was written. ' .. output .. '\nThe command "lximgout -path" sets the converter.', 0)
end
