export { installWaitingUpdate, startAutoUpdate } from './autoUpdate'
