import { within } from '@/common/async'
import { mayFail } from '@/common/basics'
import {
  callModel,
  createQwenTransport,
  extractModelJson,
  type QwenTransport,
  untilStopped,
} from '@/making/model'
import { READING_PROMPT } from './question'
import { type Reading, readingIn } from './reading'
import { asked, type Situation } from './situation'

/** Nobody waits longer for what they wrote to begin. */
const LONGEST_WAIT_MS = 6000

interface Asking {
  /** For a message that waits in any case. */
  withinMs?: number
  signal?: AbortSignal
  transport?: QwenTransport
}

/** What somebody wants who writes this; null when the model is late, silent or confused. */
export async function readMessage(
  message: string,
  situation: Situation,
  { withinMs = LONGEST_WAIT_MS, signal, transport }: Asking = {},
): Promise<Reading | null> {
  const wait = within(withinMs, signal)
  let running: string | undefined
  return mayFail('[chat] nobody has read the message:', async () => {
    const way = transport ?? createQwenTransport()
    const request = {
      messages: [
        { role: 'system' as const, content: READING_PROMPT },
        { role: 'user' as const, content: asked(message, situation) },
      ],
      temperature: 0,
      max_tokens: 1000,
      response_format: { type: 'json_object' },
    }
    const answering = callModel(way, request, (id) => {
      running = id
    })
    const answer = await untilStopped(answering, wait)
    if (!answer && running) way.cancelBlocking(running)
    const reading = answer && readingIn(extractModelJson(answer.fullText))
    // A message that is its own second wish would never end.
    const isSame = reading?.also?.toLowerCase() === message.trim().toLowerCase()
    return isSame ? { ...reading!, first: null, also: null } : reading
  })
}
