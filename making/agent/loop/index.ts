export { runQwenAgentLoop } from './loop'
export { EMPTY_AFTER_TOOLS_TEXT, EMPTY_FALLBACK_TEXT } from './texts'
export type { AgentEvent, AgentLoopOptions, AgentLoopResult } from './types'
