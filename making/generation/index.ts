export * from './availability'
export * from './card'
export * from './jobs'
/**
 * The import runs at the first call, and later calls get the same module. The line below exports
 * types only and vanishes when compiled, so it does not load the cloud code either.
 */
export const loadCloud = () => import('./cloud')
export type { CloudVideoOptions, ImageClients, ReferenceImage } from './cloud'
export { acquireRunLane, createLane, gpuQueueDepth, runLaneDepth, sayWaiting, withGpuLane } from './lane'
export * from './references'
export { addAIResultToMediaLibrary } from './results'
export { ROTO_BACKGROUNDS, ROTO_SUBJECT_PRESETS, unfitToChange } from './rotoscoping'
export {
  availableModelFiles,
  ComfyFault,
  type ComfyProbeResult,
  comfyBaseUrl,
  forgetComfyBaseUrl,
  freeMemory,
  type JobKind,
  probe,
  queueStatus,
  runWorkflow,
  setJobEngines,
  uploadAudio,
  uploadImage,
  waitForServerBack,
} from './server'
export { THUMBNAIL_SIZES, THUMBNAIL_STYLES } from './thumbnails'
