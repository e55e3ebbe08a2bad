export * from './chat'
export { clockDuration, stepClock } from './stepClock'
export { beatAllWatchdogs, createStallWatchdog, describeSilence, type Stall } from './watchdog'
