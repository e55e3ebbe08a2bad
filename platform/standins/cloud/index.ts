export { type PaidService, WORDS } from './refusals'
export type { Refusal } from './routes'
export { startCloud } from './server'
