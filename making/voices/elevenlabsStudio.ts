/*
 * Manages the account's voices and runs the studio jobs: designing, cloning and converting voices,
 * isolating speech, dubbing, music, stems and transcripts. Each call builds a JSON body or form
 * fields, sends them with request or sendForm and has the status checked before it uses the
 * result. The one shared state is the cached list of voices, which is bound to the identity of the
 * object in keyStatus; putting a copy there makes the list stale. Dubbing takes several calls: dub
 * starts it, getDubbingStatus asks how it stands and getDubbedAudio fetches the sound.
 */
import { withPatience } from '@/common/async'
import { clamp } from '@/common/basics'
import type { ApiAnswer } from '@/host/bridge'
import type { Sendable } from '@/making/world/media'
import { keyStatus } from '@/making/world/proxy'
import { audioOf, errorBodyOf, inItsWords, okay, request, sendForm } from './elevenlabs'
import { soundOf, VoiceFault } from './fault'

const VOICES_FRESH_MS = 5 * 60_000
const AGAIN_AFTER_MS = [500, 2000]
/**
 * Counted in characters; longer descriptions and sample texts are cut without a fault.
 */
const LONGEST_TEXT = 1000
const LONGEST_NAME = 100

export interface ElevenLabsVoice {
  id: string
  name: string
  category: string
  description: string
  gender: string
  accent: string
  age: string
  previewUrl: string | null
}

/**
 * As the service sends it. Beyond id and name anything may be missing; getVoices fills the gaps.
 */
interface RawVoice {
  voice_id: string
  name: string
  category?: string
  labels?: { description?: string; gender?: string; accent?: string; age?: string }
  preview_url?: string
}

/**
 * The keys are kept for comparison by identity; their content is not looked at.
 */
let cached: { voices: ElevenLabsVoice[]; at: number; keys: unknown } | null = null

/** Whoever follows the keys asks anew for what their accounts have. */
export const clearVoicesCache = () => keyStatus.set((keys) => ({ ...keys }))

async function askForVoices(): Promise<RawVoice[]> {
  const body = okay(await request<{ voices?: RawVoice[] } | null>('/voices'), 'voices')
  // A page in place of an answer must not count as an account without any.
  if (!body?.voices) throw new VoiceFault('ElevenLabs hat keine Liste seiner Stimmen geschickt.')
  return body.voices
}

/** The account's voices; asked for at most every five minutes, and for another key, which may be another account's. */
export async function getVoices(): Promise<ElevenLabsVoice[]> {
  // Taken before the question goes out. If the keys change while it is under way, the list is
  // stored under the old ones and the next call asks again.
  const keys = keyStatus.get()
  // All callers within the five minutes get the same array, so changing it in place would change
  // it for the others.
  if (cached?.keys === keys && Date.now() - cached.at < VOICES_FRESH_MS) return cached.voices
  // Whoever lacks them for a moment speaks a whole film with others.
  const found = await withPatience(askForVoices, {
    pauses: AGAIN_AFTER_MS,
    // Too many requests and server errors pass; a 401 fails at once. A fault without a status does
    // too, as undefined >= 500 is false.
    isPassing: (error) => error instanceof VoiceFault && (error.status === 429 || error.status! >= 500),
  })
  const voices = found.map(({ voice_id, name, category, labels, preview_url }) => ({
    id: voice_id,
    name,
    category: category ?? 'premade',
    description: labels?.description ?? '',
    gender: labels?.gender ?? 'unknown',
    accent: labels?.accent ?? '',
    age: labels?.age ?? '',
    previewUrl: preview_url ?? null,
  }))
  // Reached after a success alone, so a failed question leaves nothing behind that looks like an
  // answer.
  cached = { voices, at: Date.now(), keys }
  return voices
}

/**
 * Null both for an unknown voice and for one without a preview.
 */
export const getVoicePreview = async (id: string): Promise<string | null> =>
  (await getVoices()).find((voice) => voice.id === id)?.previewUrl ?? null

/**
 * Takes two requests: the first designs previews from the description, the second turns the first
 * of them into a voice of the account. If the second fails, no voice id is returned and the cached
 * list stays.
 */
export async function designVoice(
  description: string,
  { text, seed, name = 'Auto-Video' }: { text?: string; seed?: number; name?: string } = {},
): Promise<{ voiceId: string; name: string }> {
  // Prefers the service's own message; without one it reads like "ElevenLabs voice design error
  // (422)".
  const refusal = (answer: ApiAnswer, what: string) =>
    inItsWords(errorBodyOf(answer).detail?.message || `ElevenLabs ${what} error (${answer.status})`, answer)
  const told = description.slice(0, LONGEST_TEXT)
  const designed = await request<{ previews?: { generated_voice_id?: string }[] }>('/text-to-voice/design', {
    voice_description: told,
    model_id: 'eleven_ttv_v3',
    ...(text ? { text: text.slice(0, LONGEST_TEXT) } : { auto_generate_text: true }),
    ...(Number.isInteger(seed) && { seed: seed! >>> 0 }),
    guidance_scale: 4,
  })
  if (designed.status !== 200) throw refusal(designed, 'voice design')
  const preview = designed.body?.previews?.[0]?.generated_voice_id
  if (!preview) throw new VoiceFault('ElevenLabs returned no voice preview')
  const created = await request<{ voice_id?: string }>('/text-to-voice', {
    voice_name: name.slice(0, LONGEST_NAME),
    voice_description: told,
    generated_voice_id: preview,
  })
  if (created.status !== 200) throw refusal(created, 'voice create')
  if (!created.body?.voice_id) throw new VoiceFault('ElevenLabs returned no voice id')
  // The cached list lacks the new voice, so it has to go before anyone looks the voice up.
  clearVoicesCache()
  return { voiceId: created.body.voice_id, name }
}

export const isolateAudio = async (recording: Sendable, signal?: AbortSignal): Promise<Blob> =>
  audioOf(await sendForm('/audio-isolation', [['audio', recording]], { asBytes: true, signal }), 'isolation')

export async function speechToSpeech(
  recording: Sendable,
  voiceId: string,
  {
    modelId = 'eleven_english_sts_v2',
    voiceSettings,
    signal,
  }: { modelId?: string; voiceSettings?: object; signal?: AbortSignal } = {},
): Promise<Blob> {
  // A form carries text or files, so the settings go as JSON text; without settings the field is
  // left out.
  const fields = [
    ['audio', recording],
    ['model_id', modelId],
    ['voice_settings', voiceSettings && JSON.stringify(voiceSettings)],
  ] as const
  const path = `/speech-to-speech/${encodeURIComponent(voiceId)}`
  return audioOf(await sendForm(path, fields, { asBytes: true, signal }), 'STS')
}

export async function dub(
  file: Sendable,
  targetLang: string,
  { sourceLang, name, signal }: { sourceLang?: string; name?: string; signal?: AbortSignal } = {},
): Promise<unknown> {
  const fields = [
    ['file', file],
    ['target_lang', targetLang],
    ['source_lang', sourceLang],
    ['name', name],
  ] as const
  return okay(await sendForm('/dubbing', fields, { signal }), 'dubbing')
}

/**
 * A refusal throws a fault that keeps the HTTP status, so whoever polls can tell a busy service
 * from a lasting error.
 */
export const getDubbingStatus = async (id: string): Promise<unknown> =>
  okay(await request(`/dubbing/${encodeURIComponent(id)}`), 'dubbing status')

/**
 * Has no body to send but wants bytes back, hence the undefined in the middle.
 */
export const getDubbedAudio = async (id: string, language: string): Promise<Blob> =>
  audioOf(
    await request(
      `/dubbing/${encodeURIComponent(id)}/audio/${encodeURIComponent(language)}`,
      undefined,
      true,
    ),
    'dubbed audio',
  )

const SHORTEST_MUSIC = 3
const LONGEST_MUSIC = 600

/** Music from a description; its length in seconds. */
export async function generateMusic(
  prompt: string,
  { duration, instrumental }: { duration?: number; instrumental?: boolean } = {},
): Promise<Blob> {
  // A missing length or 0 means 30 seconds; 1 is raised to 3 and 900 lowered to 600.
  const seconds = clamp(duration || 30, SHORTEST_MUSIC, LONGEST_MUSIC)
  // The length goes out in whole milliseconds. Singing needs an explicit false; leaving the option
  // out forces instrumental music.
  const body = {
    prompt,
    music_length_ms: Math.round(seconds * 1000),
    force_instrumental: instrumental !== false,
  }
  return audioOf(await request('/music', body, true), 'music')
}

export async function speechToText(
  file: Sendable,
  { language, tagEvents = false }: { language?: string; tagEvents?: boolean } = {},
): Promise<unknown> {
  // tagEvents is sent as text because sendForm would drop a plain false, and the service would
  // then not be told.
  const fields = [
    ['model_id', 'scribe_v2'],
    ['file', file],
    ['language_code', language],
    ['tag_audio_events', String(tagEvents)],
  ] as const
  return okay(await sendForm('/speech-to-text', fields), 'STT')
}

/** Makes a voice that sounds like the people in the recordings. */
export async function cloneVoice(
  name: string,
  files: readonly Sendable[],
  {
    description,
    removeNoise = false,
    signal,
  }: { description?: string; removeNoise?: boolean; signal?: AbortSignal } = {},
): Promise<{ voice_id: string }> {
  // Every recording gets a field of its own under the same name, 'files'.
  const fields = [
    ['name', name] as const,
    ...files.map((file) => ['files', file] as const),
    ['description', description] as const,
    ['remove_background_noise', String(removeNoise)] as const,
  ]
  const answer = await sendForm<{ voice_id?: string }>('/voices/add', fields, { signal })
  const { voice_id } = okay<{ voice_id?: string }>(answer, 'clone')
  if (!voice_id) throw new VoiceFault('ElevenLabs hat keine Stimme angelegt. Versuche es noch einmal.')
  return { voice_id }
}

/** Singing, drums and so on in files of their own, packed into one. */
export async function separateStems(
  file: Sendable,
  { stems, signal }: { stems?: number; signal?: AbortSignal } = {},
): Promise<Blob> {
  // No number leaves the choice to the service, 2 asks for two stems, and any other number, 4 for
  // instance, for six.
  const variation = stems === undefined ? undefined : stems === 2 ? 'two_stems_v1' : 'six_stems_v1'
  const fields = [
    ['file', file],
    ['stem_variation_id', variation],
  ] as const
  const answer = await sendForm<Uint8Array>('/music/stem-separation', fields, { asBytes: true, signal })
  // The archive passes the same check as sound, so an error page is not handed on as a zip.
  return soundOf(okay<Uint8Array>(answer, 'stem sep'), 'application/zip')
}
