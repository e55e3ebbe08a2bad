export { interpreterFor, programFolder, pythonEnvironment, shipped } from './python'
export type { BackendSettings } from './settings'
export { type Backend, createBackend, RESTART_DELAY_MS } from './supervisor'
