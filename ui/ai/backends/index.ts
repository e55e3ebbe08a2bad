export {
  type BackendStatusReport,
  type GatewayDiagnosis,
  gatewayBaseUrl,
  invalidateBackendStatusCache,
  type ProbeRecord,
  probeBackends,
  probeDuz,
  probeGatewayDiagnose,
} from '@/making/backends'
export { setUpCloudinary } from './cloudinarySetup'
export { startBackendNotices } from './notices'
