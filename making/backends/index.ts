export * from './backendStatus'
export { type GatewayDiagnosis, probeGatewayDiagnose } from './diagnosis'
export { gatewayBaseUrl } from './gateway'
export type { ProbeRecord } from './probe'
