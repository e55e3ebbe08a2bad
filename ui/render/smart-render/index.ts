export { SmartRenderCache, smartRenderCache } from './cache'
export {
  computeSmartRenderSegments,
  djb2Base36,
  type SegmentHashes,
  type SmartRenderSegment,
  segmentClipFingerprint,
  smartRenderFrameKey,
  smartRenderSegmentSeconds,
} from './segments'
