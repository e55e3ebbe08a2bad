export {
  type UpscaleClipOptions,
  type UpscaleClipResult,
  upscaleClip,
  upscaleFile,
} from './clip'
export { buildUpscaleDeps, type UpscaleDeps } from './deps'
export { geometryKey, originSpan, type UpscaleIndexEntry } from './earlier'
export { MIN_SHORT_SIDE, type UpscaleNeedResult, upscaleNeed } from './need'
export { CHUNK_BYTES, passSizes, type UpscalePass } from './passes'
export { type VisibleSliceResult, visibleSlice } from './slice'
export { clipsToUpscale, type TimelineUpscale, upscaleTimeline } from './timeline'
