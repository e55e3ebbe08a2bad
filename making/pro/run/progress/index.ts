export * from './chat'
export { clockDuration } from './stepClock'
export { beatAllWatchdogs, describeSilence, type Stall } from './watchdog'
