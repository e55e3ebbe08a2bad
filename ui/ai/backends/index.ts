export {
  type BackendStatusReport,
  invalidateBackendStatusCache,
  probeBackends,
  probeDuz,
} from './backendStatus'
export { setUpCloudinary } from './cloudinarySetup'
export { type GatewayDiagnosis, probeGatewayDiagnose } from './diagnosis'
export { gatewayApiKey, gatewayBaseUrl } from './gateway'
export { startBackendNotices } from './notices'
export type { ProbeRecord } from './probe'
