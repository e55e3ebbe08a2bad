export { canvasRasterize, lumaGrid } from './draw'
export { bytesHash, downloadPicture, frameAt, readPicture } from './operations'
export { rasterPicture } from './raster'
