export * from './lane'
export { type StageListener, sayWaiting } from './notices'
