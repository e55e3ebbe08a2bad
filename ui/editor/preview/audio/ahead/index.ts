export { AudioClipScheduler } from './scheduler'
