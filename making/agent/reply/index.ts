export { newToolCallId } from './ids'
export * from './read'
