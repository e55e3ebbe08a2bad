/*
 * Asks a model one question, once, and gives back a record, so that optional work can carry on
 * when no useful answer comes.
 */
import { recordIn } from '@/common/basics'
import { type AttemptListeners, askModelJson, type QwenTransport, unlessStopped } from '@/making/model'

export interface Asking extends Pick<AttemptListeners, 'onRequestId'> {
  transport: QwenTransport
}

interface Question {
  system: string
  user: string
  temperature?: number
  maxTokens?: number
}

/** What a model says that is asked once, for work that goes on without it. */
export async function secondOpinion(
  { transport, onRequestId }: Asking,
  { temperature = 0, maxTokens = 256, ...question }: Question,
  told?: string,
): Promise<Record<string, unknown>> {
  // One attempt only. A failure that `unlessStopped` absorbs becomes a null answer, and `told`,
  // when given, supplies the text for its message.
  const { answer } = await askModelJson<{ answer: unknown }>({
    ...question,
    transport,
    onRequestId,
    temperature,
    maxTokens,
    attempts: 1,
    // Any answer is accepted here, so callers must check the fields they read.
    validate: (said) => ({ ok: true, answer: said }),
  }).catch(unlessStopped({ answer: null }, told && `[autovideo] ${told}:`))
  return recordIn(answer)
}
