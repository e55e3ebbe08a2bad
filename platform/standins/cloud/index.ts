export { type PaidService, WORDS } from './refusals'
export type { CloudRequest, FileName, Refusal } from './routes'
export { startCloud } from './server'
