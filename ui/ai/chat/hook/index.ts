export type * from './types'
export { useAIChat } from './useAIChat'
