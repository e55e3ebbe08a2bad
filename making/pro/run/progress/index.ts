export * from './chat'
export { clockDuration, type StepClock, stepClock } from './stepClock'
export {
  beatAllWatchdogs,
  createStallWatchdog,
  describeSilence,
  type Stall,
  type StallWatchdog,
} from './watchdog'
