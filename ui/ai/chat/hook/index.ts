export type { LinkAnswer, LinkOptions } from './attachments/operations'
export type * from './attachments/types'
export type * from './types'
export { useAIChat } from './useAIChat'
