export { cancelTranscode, transcodeForAnalysis } from './analysis'
export { conformVFR, smoothMotion } from './frameRate'
export { stillVideoFromImage } from './still'
