export {
  type BackendStatusReport,
  gatewayBaseUrl,
  invalidateBackendStatusCache,
  probeBackends,
  probeDuz,
} from '@/making/backends'
export { setUpCloudinary } from './cloudinarySetup'
export { followLocalServer } from './localServer'
export { startBackendNotices } from './notices'
