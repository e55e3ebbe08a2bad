import { jsonOrNull, sleep } from '@/common/basics'
import type { ApiAnswer } from '@/host/bridge'
import { serializeFormData } from '@/making/world/proxy'
import { bytesToText } from '@/making/world/services'
import { openai } from './openaiService'
import { blobOf, bodyText, withDefaults } from './service'

const FALLBACK_MODEL = 'gpt-4o-mini'
const PAUSES_MS = [1000, 2000, 4000]

interface Completion {
  choices?: { message?: { content?: string | null } }[]
}

const textOf = ({ choices }: Completion): string => choices?.[0]?.message?.content ?? ''

interface AnalyzeOptions {
  detail?: string
  model?: string
  maxTokens?: number
}

const picturePart = (url: string, detail: string) => ({ type: 'image_url', image_url: { url, detail } })
const textPart = (text: string) => ({ type: 'text', text })

export async function analyzeImage(
  imageUrl: string,
  prompt = 'Describe this image in detail.',
  options: AnalyzeOptions = {},
): Promise<string> {
  const defaults = { detail: 'auto', model: 'gpt-4o', maxTokens: 1000 }
  const { detail, model: wished, maxTokens } = withDefaults(defaults, options)
  const messages = [{ role: 'user', content: [textPart(prompt), picturePart(imageUrl, detail)] }]
  for (const model of [wished, FALLBACK_MODEL]) {
    for (const [i, pause] of PAUSES_MS.entries()) {
      const body = { model, messages, max_tokens: maxTokens }
      const answer = await openai.post<Completion>('/chat/completions', body)
      if (answer.status === 200) return textOf(answer.body)
      if (answer.status !== 429) throw openai.fail(`OpenAI vision error (${answer.status})`, answer)
      console.warn(
        `[OpenAI] 429 rate-limited (model=${model}, attempt=${i + 1}/${PAUSES_MS.length}), waiting ${pause}ms...`,
      )
      await sleep(pause)
    }
    console.warn(`[OpenAI] Exhausted retries for ${model}, trying fallback model...`)
  }
  throw openai.fail(
    'OpenAI vision error (429) — Rate-Limit erreicht. Bitte warte kurz und versuche es erneut.',
    { status: 429 },
  )
}

interface AnalyzeVideoOptions extends AnalyzeOptions {
  duration?: number
  transcript?: string
}

const DESCRIBE_VIDEO =
  'Analyze this video in detail: describe what happens scene by scene, identify key elements, actions, and any text visible on screen.'

/** Asks about frames that the caller took from a video, with their times in seconds. */
export async function analyzeVideo(
  frames: readonly string[],
  times: readonly number[],
  prompt = DESCRIBE_VIDEO,
  options: AnalyzeVideoOptions = {},
): Promise<string> {
  const defaults = { detail: 'low', model: 'gpt-4o', maxTokens: 2000 }
  const { duration, transcript, detail, model, maxTokens } = withDefaults(defaults, options)
  const length = duration ? `${duration.toFixed(1)}s` : 'unknown'
  const list = times.map((time, index) => `Frame ${index + 1}: ${time.toFixed(1)}s`).join(', ')
  const about = `These are ${frames.length} frames extracted from a video (total duration: ${length}). Timestamps: ${list}.\n\n`
  const heard = transcript ? `Audio transcript: ${transcript}\n\n` : ''
  const content = [textPart(about + heard + prompt), ...frames.map((frame) => picturePart(frame, detail))]
  const body = { model, messages: [{ role: 'user', content }], max_tokens: maxTokens }
  const answer = await openai.post<Completion>('/chat/completions', body)
  if (answer.status === 200) return textOf(answer.body)
  throw openai.fail(`OpenAI video analysis error (${answer.status}): ${bodyText(answer.body)}`, answer)
}

export async function speechToText(
  audio: Blob,
  options: { filename?: string; format?: string; language?: string } = {},
): Promise<unknown> {
  const defaults = { filename: 'audio.mp3', format: 'verbose_json' }
  const { filename, format, language } = withDefaults(defaults, options)
  const form = new FormData()
  form.append('file', audio, filename)
  form.append('model', 'whisper-1')
  form.append('response_format', format)
  if (language) form.append('language', language)
  form.append('timestamp_granularities[]', 'segment')
  const formDataFields = await serializeFormData(form)
  const answer = await openai.request('/audio/transcriptions', { method: 'POST', formDataFields })
  if (answer.status === 200) return answer.body
  throw openai.fail(`OpenAI STT error (${answer.status})`, answer)
}

/** With and without instructions. Their end is announced, and no other model speaks on request. */
const SPEECH_MODELS = ['gpt-4o-mini-tts', 'tts-1-hd'] as const
const NO_VOICES = 'OpenAI bietet seine Stimmen nicht mehr an. Wähle eine andere.'

interface SpeechOptions {
  model?: string
  voice?: string
  speed?: number
  format?: string
  instructions?: string
}

export async function textToSpeech(text: string, options: SpeechOptions = {}): Promise<Blob> {
  const { model, voice, speed, format, instructions } = options
  const answer = await openai.request('/audio/speech', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    responseType: 'arraybuffer',
    body: {
      model: model || SPEECH_MODELS[instructions ? 0 : 1],
      input: text,
      voice: voice || 'alloy',
      speed: speed || 1,
      response_format: format || 'mp3',
      ...(instructions && { instructions: String(instructions).slice(0, 400) }),
    },
  })
  if (answer.status !== 200) throw speechError(answer)
  const speech = await blobOf(answer, 'audio/mpeg').arrayBuffer()
  if (speech.byteLength === 0) throw openai.fail('OpenAI TTS error (no audio)', answer)
  return new Blob([speech], { type: 'audio/mpeg' })
}

export async function chat(
  messages: readonly object[],
  options: { model?: string; temperature?: number; maxTokens?: number } = {},
): Promise<string> {
  const defaults = { model: 'gpt-4o', temperature: 0.7, maxTokens: 2000 }
  const { model, temperature, maxTokens } = withDefaults(defaults, options)
  const body = { model, messages, temperature, max_tokens: maxTokens }
  const answer = await openai.post<Completion>('/chat/completions', body)
  if (answer.status === 200) return textOf(answer.body)
  throw openai.fail(`OpenAI chat error (${answer.status})`, answer)
}

/** A failed line; what has a code fails every further line too. */
export interface SpeechFault extends Error {
  faultCode?: 'unreachable' | 'quota' | 'auth' | 'gone'
  errorCode?: string | null
}

interface ErrorBody {
  error?: string | { code?: string | null; type?: string | null; message?: string }
}

function errorBody(body: unknown): ErrorBody {
  const text = bytesToText(body)
  if (text === null) return typeof body === 'object' && body !== null ? body : {}
  if (!/^\s*\{/.test(text)) return { error: { message: text.slice(0, 300) } }
  return jsonOrNull(text) ?? {}
}

export function speechError(answer: ApiAnswer): SpeechFault {
  const { status, transportError, errorCode } = answer
  const { error } = errorBody(answer.body)
  if (transportError) {
    const detail = (typeof error === 'string' && error) || errorCode || 'keine Verbindung'
    const fault = new Error(`OpenAI nicht erreichbar (${detail})`)
    return Object.assign(fault, { faultCode: 'unreachable' as const, errorCode: errorCode ?? null })
  }
  const record = typeof error === 'object' && error !== null ? error : {}
  const code = record.code || record.type || ''
  const message = record.message?.trim().slice(0, 200) ?? ''
  const told = message ? ` (${message})` : ''
  if (status === 429 || (status < 500 && /insufficient_quota|billing/i.test(code + message)))
    return Object.assign(new Error(`OpenAI: Kontingent erschöpft${told}`), { faultCode: 'quota' as const })
  if (status === 401 || /invalid_api_key/i.test(code))
    return Object.assign(new Error(`OpenAI lehnt den API-Key ab${told}`), { faultCode: 'auth' as const })
  if (status === 404 && /model/i.test(code + message))
    return Object.assign(new Error(NO_VOICES), { faultCode: 'gone' as const })
  return new Error(`OpenAI TTS error (${status})${message ? `: ${message}` : ''}`)
}

const THERE = { ok: true, error: null, errorCode: null }

export async function reachable(): Promise<{ ok: boolean; error: string | null; errorCode: string | null }> {
  if (!openai.isAvailable()) return { ok: false, error: 'kein OpenAI-API-Key', errorCode: null }
  const answer = await openai.request<{ data?: { id: string }[] }>('/models')
  if (answer.status === 200) {
    const { data = [] } = answer.body
    const isGone = data.length > 0 && !data.some(({ id }) => SPEECH_MODELS.some((model) => model === id))
    return isGone ? { ok: false, error: NO_VOICES, errorCode: 'gone' } : THERE
  }
  const { message, faultCode } = speechError(answer)
  // A key may be allowed to speak, but not to look at the models.
  if (/\bmodel\.read\b/.test(message)) return THERE
  return { ok: false, error: message, errorCode: answer.errorCode ?? faultCode ?? String(answer.status) }
}

export { generateImage } from './openaiImages'
export const { isAvailable } = openai
