export {
  type BackendStatusReport,
  gatewayBaseUrl,
  invalidateBackendStatusCache,
  probeBackends,
  probeDuz,
} from '@/making/backends'
export { setUpCloudinary } from './cloudinarySetup'
export { startBackendNotices } from './notices'
