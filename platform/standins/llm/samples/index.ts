import type { ModelMessage } from '@/common/models/calls'
import type { ScriptSample } from './types'

export { ADVERT } from './advert'
export { BAKERY } from './bakery'
export { COMET } from './comet'
export { NARRATIONS } from './narrations'
export type { ScriptSample } from './types'
export { VLOG } from './vlog'
export { ZEBRA } from './zebra'

/**
 * What a model that knows one script answers. It goes by the question itself, so that it also answers
 * when its last answer was sent back; null for what the script has no answer to.
 */
export function sampleAnswer(
  { answers }: ScriptSample,
  { messages }: { messages: readonly Pick<ModelMessage, 'content'>[] },
): string | null {
  // Asked what somebody wants who writes that order.
  if (String(messages[0]?.content).startsWith('You read one message'))
    return '{"want": "film", "about": "it"}'
  const question = String(messages[1]?.content ?? '')
  const found = answers.find(({ when }) => question.includes(when))?.answer
  if (found === undefined) return null
  return typeof found === 'string' ? found : JSON.stringify(found)
}
