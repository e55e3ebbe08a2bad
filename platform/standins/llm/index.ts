export { type Sight, seeing } from './eyes'
export { type ChatRequest, OUT_OF_MEMORY, type ScriptEntry, type ScriptedAnswer } from './script'
export { type ScriptedLlm, startLlm } from './server'
