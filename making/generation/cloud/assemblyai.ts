import type { Transcript } from '@/common/captions'
import { formatApiError } from '@/making/world/services'
import { orderedOnce } from './orderedOnce'
import { pollJob } from './pollJob'
import { cloudService } from './service'

const POLL_EVERY_MS = 3000
const LEAST_POLLS = 60

const assemblyai = cloudService({
  service: 'assemblyai',
  label: 'AssemblyAI',
  base: 'https://api.assemblyai.com/v2',
})

export const { isAvailable } = assemblyai

export interface SpeechTranscript extends Transcript {
  id: string
  status: string
  error?: string
  language_code?: string
}

interface TranscribeOptions {
  speechModels?: string[]
  /** "auto" leaves it to the service to hear which one is spoken. */
  language?: string
  speakers?: boolean
  chapters?: boolean
  moderation?: boolean
  topics?: boolean
  sentiment?: boolean
  entities?: boolean
  highlights?: boolean
  summary?: boolean
  summaryType?: string
  /** Seconds of sound: longer ones are waited for longer. */
  duration?: number
  signal?: AbortSignal
}

/** Gives the service a sound; answers where it finds it. */
export async function uploadToAssemblyAI(audio: Blob): Promise<string> {
  const answer = await assemblyai.request<{ upload_url: string }>('/upload', {
    method: 'POST',
    headers: { 'Content-Type': 'application/octet-stream' },
    rawBody: new Uint8Array(await audio.arrayBuffer()),
    responseType: 'json',
  })
  if (answer.status !== 200) throw assemblyai.fail(formatApiError('AssemblyAI upload', answer), answer)
  return assemblyai.addressIn(answer.body.upload_url)
}

const bodyOf = (options: TranscribeOptions) => ({
  speech_models: options.speechModels ?? ['universal-2'],
  ...(options.language === 'auto'
    ? { language_detection: true }
    : { language_code: options.language ?? 'de' }),
  speaker_labels: options.speakers !== false,
  auto_chapters: options.chapters ?? false,
  content_safety: options.moderation ?? false,
  iab_categories: options.topics ?? false,
  sentiment_analysis: options.sentiment ?? false,
  entity_detection: options.entities ?? false,
  auto_highlights: options.highlights ?? false,
  summarization: options.summary ?? false,
  summary_type: options.summaryType ?? 'bullets',
})

/** All of it counts: a mix in which one word was cut differs nowhere else. */
async function soundMark(audio: Blob | string): Promise<string> {
  if (typeof audio === 'string') return audio
  return new Uint8Array(await crypto.subtle.digest('SHA-256', await audio.arrayBuffer())).join('.')
}

/** Writes down what is said in a sound, with the time of each word. */
export async function transcribeWithAssemblyAI(
  audio: Blob | string,
  options: TranscribeOptions = {},
): Promise<SpeechTranscript> {
  const { signal } = options
  const body = bodyOf(options)
  async function order() {
    const address = typeof audio === 'string' ? audio : await uploadToAssemblyAI(audio)
    signal?.throwIfAborted()
    const asked = await assemblyai.post<SpeechTranscript>('/transcript', { audio_url: address, ...body })
    if (asked.status !== 200) throw assemblyai.fail(formatApiError('AssemblyAI transcribe', asked), asked)
    return assemblyai.idIn(asked.body.id)
  }
  const wait = (id: string) =>
    pollJob({
      everyMs: POLL_EVERY_MS,
      looks: LEAST_POLLS + Math.ceil(((options.duration ?? 0) * 1000) / POLL_EVERY_MS),
      async look() {
        signal?.throwIfAborted()
        const answer = await assemblyai.request<SpeechTranscript>(`/transcript/${id}`)
        if (answer.status !== 200) throw assemblyai.fail(`AssemblyAI poll error (${answer.status})`, answer)
        if (answer.body.status === 'error') throw assemblyai.failedJob(`AssemblyAI: ${answer.body.error}`)
        return answer.body.status === 'completed' ? answer.body : undefined
      },
      timedOut: () => assemblyai.fail('AssemblyAI transcription timeout'),
    })
  return orderedOnce({ request: ['assemblyai', await soundMark(audio), body], order, wait })
}
