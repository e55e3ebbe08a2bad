export type { LinkAnswer } from './attachments/operations'
export type * from './attachments/types'
export type * from './types'
export { useAIChat } from './useAIChat'
