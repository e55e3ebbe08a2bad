export { interpreterFor, programFolder, pythonEnvironment, shipped } from './python'
export { createBackend } from './supervisor'
