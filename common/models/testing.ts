/*
 * Stands in for a language model in tests. Each call is recorded, handed to the given function,
 * and its reply is filled up to a whole answer.
 */
import type { ModelCallAnswer, ModelCallRequest } from './calls'

type Reply = string | object | Partial<ModelCallAnswer>

/**
 * An object with an "ok" field is an outcome; one without it becomes JSON text that the model
 * said.
 */
const isOutcome = (reply: Reply): reply is Partial<ModelCallAnswer> =>
  typeof reply === 'object' && 'ok' in reply

/** For tests: a model that says what a function gives it to say, and keeps what it was asked. */
export function scriptedTransport(
  reply: (request: ModelCallRequest, call: number) => Reply | Promise<Reply>,
) {
  const requests: ModelCallRequest[] = []
  const cancelled: string[] = []
  const transport = {
    async chatBlocking(request: ModelCallRequest): Promise<ModelCallAnswer> {
      // Kept before the reply is awaited, so failing calls are recorded too and the first has
      // index 0.
      requests.push(request)
      const said = await reply(request, requests.length - 1)
      const fullText = typeof said === 'string' ? said : JSON.stringify(said)
      const answer = {
        ok: true,
        fullText,
        totalChars: fullText.length,
        reason: 'done',
        finishReason: 'stop',
        toolCalls: null,
        message: null,
        answeredModel: null,
        model: 'scripted',
      }
      // The reply wins over the defaults: { ok: false, status: 500 } turns the answer into a
      // failure.
      return (isOutcome(said) ? { ...answer, ...said } : answer) as ModelCallAnswer
    },
    cancelBlocking: (requestId: string) => cancelled.push(requestId),
  }
  return { transport, requests, cancelled }
}
