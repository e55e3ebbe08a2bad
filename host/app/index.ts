export { type Backend, backends } from './backends'
export { focusMainWindow } from './context'
export { quit } from './quit'
export { startApplication } from './start'
