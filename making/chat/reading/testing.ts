import type { ModelCallRequest } from '@/common/models'
import { READING_PROMPT } from '.'

type Said = object | string | Promise<object | string>

/** What stands in the question behind the state. */
export const messageIn = ({ messages }: Pick<ModelCallRequest, 'messages'>): string =>
  String(messages[1]?.content ?? '').replace(/^[\s\S]*?\nMESSAGE: /, '')

/** For tests: the way to a language model that reads messages as `said` has it, and talks of all else. */
export function readingModel(said: (message: string, question: string) => Said | undefined) {
  const asked: string[] = []
  return {
    asked,
    async chatBlocking(request: ModelCallRequest) {
      if (request.messages[0]?.content !== READING_PROMPT) return { ok: false, error: 'Only reads.' }
      const message = messageIn(request)
      asked.push(message)
      const answer = (await said(message, String(request.messages[1]?.content))) ?? { want: 'talk' }
      return { ok: true, fullText: typeof answer === 'string' ? answer : JSON.stringify(answer) }
    },
    cancelBlocking: () => {},
    health: async () => ({}),
  }
}
