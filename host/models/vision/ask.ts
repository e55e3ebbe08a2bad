/*
 * Sends pictures and a question to Ollama in a single request and returns the text of the answer,
 * or an error as a value. `deep` chooses the bigger model together with a longer wait, more
 * context and a longer stay in memory.
 */
import { listIn, messageOf } from '@/common/basics'
import type { VisionQuestion } from '@/host/bridge'
import { askJson, StatusError } from '@/host/ground/http'
import { config } from './settings'

const ASK_TIMEOUT_MS = 4 * 60_000
const DEEP_TIMEOUT_MS = 3 * ASK_TIMEOUT_MS

/** The server starts a model with little room, which many pictures overrun. */
export function deepContext(pictures: number, question: string): number {
  // Reckons 600 tokens for a picture, one for three characters and 4096 to spare, rounded up to
  // whole 1024s. A single picture with a short question needs about 4700 and so gets the minimum
  // of 16,384.
  const need = 600 * pictures + Math.ceil(question.length / 3) + 4096
  return Math.max(16_384, Math.ceil(need / 1024) * 1024)
}

/** One question about pictures; the answer is JSON text, which the caller reads. */
export async function askAboutPictures({ question, images, deep }: VisionQuestion, signal?: AbortSignal) {
  const { base, model: small, deepModel, numGpu } = config()
  const model = deep === true ? deepModel : small
  // Ollama takes bare base64, so the head of a data URL is cut off. Missing or empty pictures are
  // dropped before the count.
  const pictures = listIn(images)
    .map((image) => String(image ?? '').replace(/^data:[^,]*;base64,/, ''))
    .filter(Boolean)
  if (pictures.length === 0 || !question) return { ok: false as const, error: 'no picture or no question' }
  const content = String(question)
  try {
    const answer = await askJson<{ message?: { content?: unknown } } | null>({
      url: `${base}/api/chat`,
      json: {
        model,
        messages: [{ role: 'user', content, images: pictures }],
        stream: false,
        format: 'json',
        think: false,
        // The small one leaves at once: the next picture needs the card's memory.
        keep_alive: deep === true ? '5m' : 0,
        options:
          deep === true
            ? { temperature: 0, num_ctx: deepContext(pictures.length, content) }
            : { num_gpu: numGpu, temperature: 0, num_predict: 200 },
      },
      signal,
      within: deep === true ? DEEP_TIMEOUT_MS : ASK_TIMEOUT_MS,
    })
    const text = answer?.message?.content
    // Blank text counts as no answer.
    if (typeof text !== 'string' || !text.trim())
      return { ok: false as const, error: 'Bildprüfer gab keine Antwort' }
    return { ok: true as const, answer: text, model }
  } catch (error) {
    // Without a status there was no usable reply: the connection failed, time ran out, the
    // question was aborted or the body was not JSON.
    if (!(error instanceof StatusError))
      return { ok: false as const, error: `Bildprüfer nicht erreichbar (${messageOf(error)})` }
    const said = error.text ? `: ${error.text.slice(0, 200)}` : ''
    const refusal = `Bildprüfer HTTP ${error.status}${said}`
    console.warn('[vision]', `${model}:`, refusal)
    return { ok: false as const, error: refusal }
  }
}
