export { endProcess, hasEnded } from './endProcess'
export { createRingLog } from './ringLog'
