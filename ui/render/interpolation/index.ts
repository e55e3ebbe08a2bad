export { blendFrames, type Pixels } from './images'
export { FrameInterpolator } from './interpolator'
