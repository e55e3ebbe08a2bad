export { DecodedFrameCache, decodedFrameCache } from './decoded'
export { PrecompFrameCache, precompFrameCache } from './nested'
export type { Frame, FrameRun } from './store'
