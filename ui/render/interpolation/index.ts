export { FrameInterpolator } from './interpolator'
