export type { DeskJob } from './desk'
export { type PcHost, type PcHostOptions, startPcHost } from './server'
