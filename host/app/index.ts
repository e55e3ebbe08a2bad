export { type Backend, backends, type StopStep, startBackends, stopSteps } from './backends'
export { focusMainWindow } from './context'
export { quit } from './quit'
export { startApplication } from './start'
