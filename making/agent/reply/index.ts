export { parseToolArguments } from './arguments'
export { newToolCallId } from './ids'
export * from './read'
