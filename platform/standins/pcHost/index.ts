export { type PcHost, startPcHost } from './server'
