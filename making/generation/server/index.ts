export {
  comfyBaseUrl,
  comfyBaseUrlFor,
  forgetComfyBaseUrl,
  type JobKind,
  setJobEngines,
  withComfyBase,
} from './bases'
export { normaliseSeed, workflowPlaceholders } from './fill'
export { ComfyFault } from './poll'
export {
  availableModelFiles,
  type ComfyProbeResult,
  FILE_LOADERS,
  freeMemory,
  probe,
  queueStatus,
} from './probe'
export { REQUEST_TIMEOUTS_MS } from './request'
export { type RunOptions, runWorkflow } from './run'
export { type MediaData, uploadAudio, uploadImage, uploadToServers } from './uploads'
export { type AttentionMode, SERVER_BACK_TIMEOUT_MS, waitForServerBack } from './waitForServer'
