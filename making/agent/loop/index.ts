export { runQwenAgentLoop } from './loop'
export { PROMISES_MORE as PROMISES_MORE_FOR_TEST } from './patterns'
export { EMPTY_AFTER_TOOLS_TEXT, EMPTY_FALLBACK_TEXT } from './texts'
export type { AgentEvent, AgentLoopOptions, AgentLoopResult } from './types'
