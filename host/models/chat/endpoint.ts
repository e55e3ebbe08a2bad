import type { ChatCall } from '@/host/bridge'
import { withoutKey } from '@/host/ground/http'

/** Where a chat server is reached and how it knows us. */
export interface Endpoint {
  baseUrl: string
  apiKey: string
  model: string
}

/** The first variable that is set, also when it holds only blanks. */
export const setting = (...names: string[]): string =>
  names
    .map((name) => process.env[name])
    .find(Boolean)
    ?.trim() ?? ''

export const chatHeaders = (apiKey: string): Record<string, string> => ({
  'Content-Type': 'application/json',
  Accept: 'text/event-stream',
  ...(apiKey && { Authorization: `Bearer ${apiKey}` }),
})

const BODY_CHARS = 500

/** What a refusing server said, as far as people can read it. */
export const refusalText = (body: string, apiKey: string): string =>
  withoutKey(body, apiKey).slice(0, BODY_CHARS) || '(empty body)'

export const hasMessages = ({ messages }: ChatCall): boolean => Array.isArray(messages) && messages.length > 0

/** The body that all calls share, in the order in which servers log it. */
export const chatBody = (
  { messages, temperature, max_tokens }: ChatCall,
  model: string,
  stream: boolean,
) => ({
  model,
  stream,
  messages,
  ...(typeof temperature === 'number' && { temperature }),
  ...(typeof max_tokens === 'number' && { max_tokens }),
})
