export { blendFrames, type Pixels } from './images'
export { FrameInterpolator, type InterpolationMode } from './interpolator'
