export { abortableSleep } from './abort'
export * from './lane'
export { type StageListener, sayWaiting } from './notices'
