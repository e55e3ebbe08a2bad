import type { ModelCallAnswer, ModelCallRequest } from '@/common/models'
import { modelFailure } from './failure'

/** The way to a language model; a test or another service can stand in. */
export interface QwenTransport {
  chatBlocking(request: ModelCallRequest): Promise<ModelCallAnswer>
  cancelBlocking(requestId: string): unknown
  /** Where the model is expected, for messages to the user. */
  address?(): Promise<string | null>
}

export function createQwenTransport(): QwenTransport {
  const qwen = globalThis.desktopApi?.qwen
  if (!qwen?.chatBlocking)
    throw new Error('Qwen ist nur in der Desktop-App verfügbar (die Brücke zum Host fehlt).')
  const address = async () => {
    const health = await qwen.health()
    return typeof health.base_url === 'string' ? health.base_url : null
  }
  return {
    async chatBlocking(request) {
      const answer = await qwen.chatBlocking({ ...request, messages: [...request.messages] })
      if (answer.ok || answer.aborted || !answer.error) return answer
      console.warn('[model]', answer.error)
      return { ...answer, error: modelFailure(answer, await address().catch(() => null)) }
    },
    cancelBlocking: (requestId) => qwen.cancelBlocking?.(requestId),
    address,
  }
}
