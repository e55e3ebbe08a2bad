export { probeReady, readPort } from './announced'
export { endProcess, hasEnded } from './endProcess'
export { createRingLog, type RingLog } from './ringLog'
export { createRollingLog } from './rollingLog'
