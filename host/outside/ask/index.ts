/*
 * Sends one question with its pictures to the chat endpoint of an Ollama server and returns the
 * answer, the model that gave it and the time it took. Pictures are loaded first, because those
 * that arrive decide the names in the prompt and the size of the context. If none can be loaded,
 * or the status is not ok, the result says success false; an error inside the answer's body throws
 * instead.
 */
import { closedJson } from '@/common/text'
import type { LocalAnswer, LocalQuestion } from '@/host/bridge'
import { linesOf, readText, send } from '@/host/ground/http'
import { modelNamed, ollamaAddress } from '@/host/models'
import { endsInLoop } from './loops'
import { pictureForModel } from './pictures'

const LEAST_CONTEXT = 24_576
const CONTEXT_STEP = 8192
const TOKENS_OF_PICTURE = 1300
const ROOM_FOR_ANSWER = 4096
const WITHIN_MS = 12 * 60_000
const KEEP_LOADED = '30m'
/** What the server says of a model that it doesn't have. */
const MISSING_MODEL = 404

/** Room for the question: a model that gets too much forgets its beginning, and says nothing of it. */
export function contextFor(prompt: string, pictures: number, asked = 0): number {
  // Three characters count as one token. With 30,000 characters and 10 pictures, 10,000 + 13,000 +
  // 4,096 = 27,096 is 2,520 above the least, so one full step is added and 32,768 comes out. A
  // size asked for can raise the result but not lower it.
  const need = Math.ceil(prompt.length / 3) + pictures * TOKENS_OF_PICTURE + ROOM_FOR_ANSWER
  const more = Math.max(need, Number(asked) || 0) - LEAST_CONTEXT
  return LEAST_CONTEXT + Math.max(0, Math.ceil(more / CONTEXT_STEP)) * CONTEXT_STEP
}

/** The end of an answer says what it took, in nanoseconds. */
interface Piece {
  message?: { content?: string }
  error?: string
  load_duration?: number
  prompt_eval_duration?: number
  eval_duration?: number
  eval_count?: number
}

const ms = (nanoseconds = 0) => Math.round(nanoseconds / 1e6)

const prompted = (prompt: string, keys: readonly string[]) =>
  keys.length > 0
    ? `${prompt}\nThe pictures attached, in order: ${keys.map((key, at) => `picture ${at + 1} = ${key}`).join(', ')}.`
    : prompt

async function answerOf(body: AsyncIterable<Uint8Array>, watchLoops: boolean) {
  let answer = ''
  let last: Piece = {}
  // An answer that isn't streamed goes through the same loop. The last piece read is kept for its
  // durations; after an early exit it is one from the middle, and durations it lacks count as 0.
  for await (const line of linesOf(body)) {
    if (!line.trim()) continue
    last = JSON.parse(line) as Piece
    if (last.error) throw new Error(`Ollama: ${last.error}`)
    answer += last.message?.content ?? ''
    // Leaving the loop ends the request, and with it the model's work.
    if (watchLoops && endsInLoop(answer)) return { answer: closedJson(answer), last }
  }
  return { answer, last }
}

/** One question to a model of this computer, with pictures that are loaded here. */
export async function askLocally(
  question: LocalQuestion,
  signal?: AbortSignal,
): Promise<({ success: true } & LocalAnswer) | { success: false; error: string; missing: string[] }> {
  const { prompt, imageUrls = [], imageKeys, format, numCtx, watchLoops = false } = question
  // A picture that failed stays as null in its place, so that positions still match the addresses
  // and keys below.
  const loaded = await Promise.all(imageUrls.map(pictureForModel))
  const isThere = (_: unknown, index: number) => loaded[index] !== null
  const missing = imageUrls.filter((_, index) => loaded[index] === null)
  const images = loaded.filter((picture) => picture !== null)
  if (imageUrls.length > 0 && images.length === 0)
    return { success: false, error: 'kein Bild ladbar', missing }
  // Keys beyond the number of addresses are dropped, and so are those of failed pictures;
  // otherwise the numbers in the prompt would point to the wrong images.
  const included = imageKeys?.slice(0, imageUrls.length).filter(isThere)
  const content = prompted(prompt, included ?? [])
  const asked = modelNamed(question.model)
  // Streaming is on only when loops are watched for, as the text must then arrive in pieces to be
  // broken off midway.
  const body = {
    messages: [{ role: 'user', content, images: images.length > 0 ? images : undefined }],
    stream: watchLoops,
    format,
    think: false,
    keep_alive: KEEP_LOADED,
    options: { temperature: 0, num_ctx: contextFor(content, images.length, numCtx) },
  }
  const ask = (model: string) =>
    send({
      url: `${ollamaAddress()}/api/chat`,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ model, ...body }),
      within: WITHIN_MS,
      signal,
    })
  let model = asked
  let answer = await ask(model)
  const instead = modelNamed('text')
  // Only a question for 'look' is asked again, and only if the other model has a different name;
  // any other 404 ends in the error below.
  if (answer.status === MISSING_MODEL && question.model === 'look' && instead !== asked) {
    console.warn('[webSearch]', `${asked} is not installed, ${instead} looks at the pictures`)
    // The refusal is dropped unread. Without a listener, an error event on the destroyed body
    // would be thrown as uncaught.
    answer.body.on('error', () => {}).destroy()
    model = instead
    answer = await ask(model)
  }
  if (!answer.isOk) {
    const said = (await readText(answer)).slice(0, 200)
    return { success: false, error: `Ollama HTTP ${answer.status}: ${said}`, missing }
  }
  const { answer: text, last } = await answerOf(answer.body, watchLoops)
  const took = {
    loadMs: ms(last.load_duration),
    promptMs: ms(last.prompt_eval_duration),
    answerMs: ms(last.eval_duration),
    answerTokens: last.eval_count ?? 0,
  }
  const insteadOf = model === asked ? undefined : asked
  return { success: true, answer: text, model, insteadOf, missing, took, included }
}
