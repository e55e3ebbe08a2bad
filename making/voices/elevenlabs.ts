/*
 * Turns text into speech, timed words and sound effects through the ElevenLabs HTTP API, and
 * supplies the request, form and error helpers that the studio calls build on. Speech runs through
 * spoken, which shapes path and body for the model, sends them and, when the model itself is
 * refused, asks once more with the fallback model. The model that answered travels on with the
 * sound. Both request and sendForm check for a key before sending and hand back the answer
 * whatever its status, so the caller must pass it through okay, audioOf or speechError.
 */
import { clamp, jsonOrNull } from '@/common/basics'
import type { TranscriptWord } from '@/common/captions'
import { bytesOf } from '@/common/media'
import { stripDeliveryTags } from '@/common/speech'
import type { ApiAnswer } from '@/host/bridge'
import type { Sendable } from '@/making/world/media'
import { apiRequest, hasKey, serializeFormData } from '@/making/world/proxy'
import { bytesToText, ServiceError } from '@/making/world/services'
import { type SpeechAudio, soundOf, speechAudio, VoiceFault } from './fault'
import type { SpeechOptions, TimedSpeech } from './types'

const BASE = 'https://api.elevenlabs.io/v1'
export const DEFAULT_TTS_MODEL = 'eleven_v3'
export const FALLBACK_TTS_MODEL = 'eleven_multilingual_v2'
const USUAL_VOICE = 'EXAVITQu4vr4xnSDxMaL'
/**
 * Tested against the code in an error body's detail.status. It is not anchored, so a longer code
 * that contains one of these words counts too.
 */
const REFUSED_ACCOUNT = /invalid_api_key|unauthorized|missing_permissions|detected_unusual_activity/i

interface ErrorBody {
  detail?: { status?: string; message?: string }
  error?: string
}

/**
 * The two kinds of model use different parts of this: similarityBoost and speakerBoost are left
 * out for eleven_v3, seed for the others.
 */
type Speech = SpeechOptions & { similarityBoost?: number; speakerBoost?: boolean; seed?: number }

export const isAvailable = (): boolean => hasKey('elevenlabs')

function requireKey() {
  if (!isAvailable()) throw new VoiceFault('Configure your ElevenLabs API key in Settings')
}

export async function request<Body>(path: string, body?: object, asBytes = false): Promise<ApiAnswer<Body>> {
  requireKey()
  // Without a body this stays undefined and spreading it adds nothing, so a plain question such as
  // '/voices' names no method or headers of its own.
  const sent = body && {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Accept: asBytes ? 'audio/mpeg' : 'application/json' },
    body,
  }
  return apiRequest<Body>({
    service: 'elevenlabs',
    url: BASE + path,
    ...sent,
    ...(asBytes && { responseType: 'arraybuffer' }),
  })
}

/**
 * Falsy values are allowed so that callers can list optional fields without conditions.
 */
type FormFields = readonly (readonly [name: string, value: string | Sendable | null | undefined | false])[]

/** Sends files; what is missing is left out. */
export async function sendForm<Body>(
  path: string,
  fields: FormFields,
  { asBytes = false, signal }: { asBytes?: boolean; signal?: AbortSignal } = {},
): Promise<ApiAnswer<Body>> {
  requireKey()
  // Tested by truthiness: an empty string is dropped like undefined, but the text 'false' stays.
  // Order and repeated names survive, which lets several recordings go out under one name.
  const given = fields.flatMap(([field, value]) => (value ? [[field, value] as const] : []))
  const formDataFields = await serializeFormData(given)
  const form = { service: 'elevenlabs', url: BASE + path, method: 'POST', formDataFields }
  return apiRequest<Body>({ ...form, ...(asBytes && { responseType: 'arraybuffer' }) }, { signal })
}

/** What the service said went wrong, in whatever form its answer came. */
export function errorBodyOf({ body }: Pick<ApiAnswer, 'body'>): ErrorBody {
  // A request for bytes gets its error as bytes too, so these are turned into text first. Where
  // there is no text to be had, an object is taken as already parsed.
  const text = typeof body === 'string' ? body : bytesToText(body)
  if (text === null) return typeof body === 'object' && body !== null ? (body as ErrorBody) : {}
  // Anything that doesn't begin like a JSON object, such as an HTML page, becomes the error text,
  // cut to 300 characters.
  if (!text.trim().startsWith('{')) return { error: text.slice(0, 300) }
  return jsonOrNull<ErrorBody>(text) ?? {}
}

/** What the service says to programmers, with what people need to know of it. */
export const inItsWords = (message: string, { status, body }: ApiAnswer): VoiceFault =>
  Object.assign(new VoiceFault(message, undefined, status), {
    cause: new ServiceError('ElevenLabs', message, status, body),
  })

/**
 * Lets nothing but status 200 through, and doesn't look into the body: a caller that needs a
 * certain field must check for it.
 */
export function okay<Body>(answer: ApiAnswer<Body>, what: string): Body {
  if (answer.status === 200) return answer.body
  throw inItsWords(`ElevenLabs ${what} error (${answer.status})`, answer)
}

export const audioOf = (answer: ApiAnswer<Uint8Array>, what: string) =>
  soundOf(okay(answer, what), 'audio/mpeg')

/** The fault in words; out of quota, refused or away means for the whole run. */
export function speechError(answer: ApiAnswer): VoiceFault {
  const { detail, error } = errorBodyOf(answer)
  // The body is parsed but unchecked JSON, so the fields go through String before text methods are
  // used on them.
  const status = String(detail?.status ?? '')
  const message = String(detail?.message ?? error ?? '').trim()
  const told = message.slice(0, 200)
  if (answer.transportError)
    return new VoiceFault(
      `ElevenLabs nicht erreichbar (${error || answer.errorCode || 'keine Verbindung'})`,
      'unreachable',
    )
  // Stands before the test for 401, so that a used-up quota reported with that status is told as
  // 'quota' and not as a bad key.
  if (status.includes('quota_exceeded'))
    return new VoiceFault(`ElevenLabs: Zeichen-Kontingent aufgebraucht${told && ` (${told})`}`, 'quota')
  if (answer.status === 401 || REFUSED_ACCOUNT.test(status)) {
    const code = status || answer.status
    return new VoiceFault(`ElevenLabs lehnt den API-Key ab (${code}${told && `: ${told}`})`, 'auth')
  }
  if (detail?.message) return inItsWords(detail.message, answer)
  return new VoiceFault(`ElevenLabs TTS error (${answer.status})${told && `: ${told}`}`)
}

/**
 * Tells whether another model could help. A lost connection, an empty quota or a refused account
 * would stop that one as well. Otherwise 400, 403 and 404 count whatever the body says, and
 * another status counts if the body mentions a model: a 422 about "model_id" does, a bare 500 does
 * not.
 */
function isModelRefusal(answer: ApiAnswer): boolean {
  const body = errorBodyOf(answer)
  const status = String(body.detail?.status ?? '')
  if (answer.transportError || /quota/i.test(status) || REFUSED_ACCOUNT.test(status)) return false
  return [400, 403, 404].includes(answer.status) || /model/i.test(JSON.stringify(body.detail ?? body))
}

/** The newest models act out tags and take whole dialogues; all others get plain words. */
function requestFor(model: string, text: string, options: Speech) {
  const { stability = 0.5, similarityBoost = 0.75, style = 0, speakerBoost = true, seed } = options
  const voiceId = options.voiceId || USUAL_VOICE
  const { previousText, nextText, languageCode } = options
  // Stability is reduced to two steps here: 0.8 becomes 1, 0.6 becomes 0.5. A language like
  // "en-US" is sent as "en", and a seed of -1 wraps to 4294967295, as >>> 0 yields an unsigned
  // 32-bit number.
  if (model.startsWith('eleven_v3'))
    return {
      path: '/text-to-dialogue',
      body: {
        inputs: [{ text, voice_id: voiceId }],
        model_id: model,
        settings: { stability: stability >= 0.75 ? 1 : 0.5 },
        ...(languageCode && { language_code: languageCode.slice(0, 2).toLowerCase() }),
        ...(Number.isInteger(seed) && { seed: seed! >>> 0 }),
      },
    }
  return {
    path: `/text-to-speech/${encodeURIComponent(voiceId)}`,
    body: {
      text: stripDeliveryTags(text),
      model_id: model,
      voice_settings: {
        stability,
        similarity_boost: similarityBoost,
        style,
        use_speaker_boost: speakerBoost,
      },
      ...(previousText && { previous_text: previousText.slice(0, 600) }),
      ...(nextText && { next_text: nextText.slice(0, 600) }),
    },
  }
}

async function spoken<Body>(text: string, options: Speech, suffix: string, asBytes: boolean) {
  let model = options.modelId || DEFAULT_TTS_MODEL
  // Reads model when called, not when defined. After the switch to the fallback the same call
  // therefore builds a new path and body, now with the delivery tags taken out.
  const ask = () => {
    const { path, body } = requestFor(model, text, options)
    return request<Body>(path + suffix, body, asBytes)
  }
  let answer = await ask()
  // The comparison with the fallback model keeps a refused request from being repeated unchanged;
  // there are two attempts at most.
  if (answer.status !== 200 && model !== FALLBACK_TTS_MODEL && isModelRefusal(answer)) {
    console.warn(`[elevenlabs] ${model} refused (${answer.status}) — falling back to ${FALLBACK_TTS_MODEL}`)
    model = FALLBACK_TTS_MODEL
    answer = await ask()
  }
  if (answer.status !== 200) throw speechError(answer)
  return { body: answer.body, model }
}

export async function generateSpeech(text: string, options: Speech = {}): Promise<SpeechAudio> {
  const { body, model } = await spoken<Uint8Array>(text, options, '', true)
  return speechAudio(body, 'audio/mpeg', { model })
}

/**
 * Parallel lists with one entry per character; the times are in seconds.
 */
interface Alignment {
  characters?: string[]
  character_start_times_seconds?: number[]
  character_end_times_seconds?: number[]
}

/** Words with their times, from the times of their letters. */
export function alignmentToWords(alignment?: Alignment | null): TranscriptWord[] {
  const {
    characters,
    character_start_times_seconds: starts,
    character_end_times_seconds: ends,
  } = alignment ?? {}
  // Without all three lists there are no words, which is no failure: the sound can still be used.
  if (!Array.isArray(characters) || !Array.isArray(starts) || !Array.isArray(ends)) return []
  const words: TranscriptWord[] = []
  let word: TranscriptWord | undefined
  let isDirection = false
  for (const [index, character] of characters.entries()) {
    // What stands in brackets is how to speak: "[clears throat]".
    if (character === '[') isDirection = true
    // Space and directions both end a word, so "Hi[laughs]you" gives "Hi" and "you". The closing
    // bracket is itself swallowed before the direction ends; a bracket that never closes swallows
    // the rest.
    if (isDirection || /^\s*$/.test(character)) {
      if (character === ']') isDirection = false
      word = undefined
    } else if (word) {
      word.text += character
      // Each further letter moves the word's end, in milliseconds: 0.25 becomes 250. Where a time
      // is missing, the end reached so far stays.
      word.end = ends[index] === undefined ? word.end : ends[index] * 1000
    } else {
      word = { text: character, start: (starts[index] ?? 0) * 1000, end: (ends[index] ?? 0) * 1000 }
      words.push(word)
    }
  }
  return words
}

export async function generateSpeechWithTimestamps(text: string, options: Speech = {}): Promise<TimedSpeech> {
  const { body, model } = await spoken<{
    audio_base64?: string
    alignment?: Alignment
    normalized_alignment?: Alignment
  }>(text, options, '/with-timestamps', false)
  // A 200 without sound is still a failure.
  if (!body?.audio_base64) throw new VoiceFault('ElevenLabs returned no audio')
  const bytes = bytesOf(body.audio_base64)
  // The other one writes "4,99 €" as it is spoken.
  const words = alignmentToWords(body.alignment ?? body.normalized_alignment)
  return { blob: speechAudio(bytes, 'audio/mpeg', { model }), words, model }
}

export async function getSubscription() {
  const answer = await request<Record<string, number | string | undefined> | null>('/user/subscription')
  if (answer.status !== 200) throw speechError(answer)
  // Missing or unreadable numbers count as 0. With 9000 of 10000 used, 1000 remain; use beyond the
  // limit gives 0, not a negative rest. The reset comes in Unix seconds, hence the factor 1000,
  // and is null when absent.
  const body = answer.body ?? {}
  const used = Number(body.character_count) || 0
  const limit = Number(body.character_limit) || 0
  const reset = Number(body.next_character_count_reset_unix) || 0
  return {
    used,
    limit,
    remaining: Math.max(0, limit - used),
    resetsAt: reset ? new Date(reset * 1000).toISOString() : null,
    tier: String(body.tier ?? ''),
  }
}

export async function generateSoundEffect(
  text: string,
  { duration, influence }: { duration?: number; influence?: number } = {},
): Promise<Blob> {
  // Without a duration it is 5 seconds; a wish for 45 is cut to 30.
  const seconds = clamp(duration || 5, 0.5, 30)
  const body = { text, duration_seconds: seconds, prompt_influence: influence || 0.3 }
  return audioOf(await request('/sound-generation', body, true), 'SFX')
}
