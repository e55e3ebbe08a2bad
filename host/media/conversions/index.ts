export { transcodeForAnalysis } from './analysis'
export { conformVFR, smoothMotion } from './frameRate'
export { interpretFootage } from './interpret'
export { stillVideoFromImage } from './still'
