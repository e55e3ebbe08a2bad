import { faultIn } from './checks'
import { ORDERS } from './orders'
import { KEY_PLACES, type PaidService, WORDS } from './refusals'

export interface CloudRequest {
  service: string
  method: string
  /** With the query. */
  path: string
  /** Fields of the JSON or the form, in their order; of a file its name and type. */
  fields: [name: string, value: unknown][]
  /** The key, wherever it was put. */
  key?: string
  headers: Readonly<Record<string, string | string[] | undefined>>
}

export type FileName = 'film.mp4' | 'picture.png' | 'speech.mp3'

interface CloudAnswer {
  status?: number
  json?: unknown
  file?: FileName
  /** The file comes as text, within JSON. */
  picture?: true
  headers?: Record<string, string>
  /** The line breaks before anything was said. */
  isCut?: true
}

interface Situation {
  /** Where a finished file can be loaded. */
  at(file: FileName): string
  /** How often this path was asked before. */
  times: number
}

type Answer = CloudAnswer | ((situation: Situation) => CloudAnswer)

const kling = (data: object) => ({ json: { code: 0, message: 'SUCCEED', data } })
/** The first look finds every job at work. */
const after = (working: CloudAnswer, done: (at: Situation['at']) => CloudAnswer) => {
  return ({ at, times }: Situation) => (times === 0 ? working : done(at))
}

/** What is said, and when, in milliseconds. */
const SPOKEN = [
  { text: 'Guten', start: 500, end: 900 },
  { text: 'Morgen.', start: 900, end: 1400 },
  { text: 'Schnell', start: 5000, end: 5600 },
  { text: 'gesprochen.', start: 5600, end: 6400 },
]

/** What each service answers when all goes well; the first that fits. */
const ROUTES: Readonly<Record<string, Answer>> = {
  'fal POST ': { json: { request_id: 'job-1', status: 'IN_QUEUE', queue_position: 0 } },
  'fal GET /fal-ai/bytedance/requests/[^/]+/status$': after(
    { status: 202, json: { status: 'IN_PROGRESS' } },
    () => ({ json: { status: 'COMPLETED' } }),
  ),
  'fal GET /fal-ai/bytedance/requests/[^/]+$': ({ at }) => ({ json: { video: { url: at('film.mp4') } } }),

  'kling POST ': kling({ task_id: 'job-1', task_status: 'submitted' }),
  'kling GET ': after(kling({ task_id: 'job-1', task_status: 'processing' }), (at) =>
    kling({
      task_id: 'job-1',
      task_status: 'succeed',
      task_result: { videos: [{ url: at('film.mp4') }] },
    }),
  ),

  'runway POST /v1/uploads$': ({ at }) => ({
    json: { uploadUrl: at('film.mp4'), fields: { key: 'a', policy: 'b' }, runwayUri: 'runway://a' },
  }),
  'runway POST ': { json: { id: 'job-1' } },
  'runway GET ': after({ json: { id: 'job-1', status: 'RUNNING', progress: 0.5 } }, (at) => ({
    json: { id: 'job-1', status: 'SUCCEEDED', output: [at('film.mp4')] },
  })),

  'bfl POST ': { json: { id: 'job-1' } },
  'bfl GET ': after({ json: { status: 'Pending' } }, (at) => ({
    json: { status: 'Ready', result: { sample: at('picture.png'), seed: 7 } },
  })),

  'openai POST /v1/images/': { picture: true },
  'openai POST /v1/audio/speech$': { file: 'speech.mp3' },
  'openai POST /v1/audio/transcriptions$': { json: { text: 'Hallo', segments: [] } },
  'openai POST /v1/chat/': { json: { choices: [{ message: { content: 'Ein Strand.' } }] } },
  'openai GET /v1/models$': { json: { data: [] } },

  'stability POST .*/upscale/creative$': { json: { id: 'job-1' } },
  'stability GET .*/result/[^/]+$': after({ status: 202 }, () => ({ file: 'picture.png' })),
  'stability POST ': { file: 'picture.png', headers: { 'x-seed': '42' } },

  'assemblyai POST /v2/upload$': ({ at }) => ({ json: { upload_url: at('speech.mp3') } }),
  'assemblyai POST /v2/transcript$': { json: { id: 'job-1', status: 'queued' } },
  'assemblyai GET /v2/transcript/': after({ json: { id: 'job-1', status: 'processing' } }, () => ({
    json: { id: 'job-1', status: 'completed', words: SPOKEN, utterances: null },
  })),

  'elevenlabs POST /v1/text-to-voice/design$': { json: { previews: [{ generated_voice_id: 'new' }] } },
  'elevenlabs POST .*/with-timestamps$': { json: { audio_base64: 'SUQzAA==', alignment: null } },
  'elevenlabs POST /v1/speech-to-text$': { json: { text: 'Hallo' } },
  'elevenlabs GET /v1/user/subscription$': { json: { character_count: 1, character_limit: 10 } },
  'elevenlabs POST /v1/text-to-voice$': { json: { voice_id: 'designed' } },
  'elevenlabs POST /v1/(audio-isolation|music|sound-generation|speech-to-speech|text-to)': {
    file: 'speech.mp3',
  },
  'elevenlabs POST /v1/dubbing$': { json: { dubbing_id: 'job-1', expected_duration_sec: 2 } },
  'elevenlabs GET /v1/dubbing/[^/]+/audio/': { file: 'speech.mp3' },
  'elevenlabs GET /v1/dubbing/': after({ json: { status: 'dubbing' } }, () => ({
    json: { status: 'dubbed' },
  })),
  'elevenlabs POST /v1/voices/add$': { json: { voice_id: 'cloned' } },
  'elevenlabs GET /v1/voices$': { json: { voices: [{ voice_id: 'anna', name: 'Anna' }] } },

  'heygen GET /v3/avatars/looks\\?ownership=private': { json: { data: [{ id: 'own', name: 'Ich' }] } },
  'heygen GET /v3/avatars/looks\\?': { json: { data: [{ id: 'mara', name: 'Mara' }], has_more: false } },
  'heygen GET /v3/voices\\?type=private': {
    json: { data: [{ voice_id: 'own-voice', name: 'Meine', language: 'German' }] },
  },
  'heygen GET /v3/voices\\?.*German': {
    json: { data: [{ voice_id: 'lena', name: 'Lena', language: 'German' }], has_more: false },
  },
  'heygen GET /v3/voices\\?.*English': {
    json: { data: [{ voice_id: 'kate', name: 'Kate', language: 'English' }], has_more: false },
  },
  'heygen POST /v3/assets$': ({ at }) => ({ json: { data: { asset_id: 'a', url: at('film.mp4') } } }),
  'heygen POST /v3/video-translations$': { json: { data: { video_translation_ids: ['job-1'] } } },
  'heygen POST /v3/videos$': { json: { data: { video_id: 'job-1', status: 'waiting' } } },
  'heygen GET /v3/(videos|video-translations)/[^/]+$': after(
    { json: { data: { status: 'processing' } } },
    (at) => ({
      json: { data: { status: 'completed', video_url: at('film.mp4') } },
    }),
  ),

  'sync POST ': { json: { id: 'job-1', status: 'PENDING' } },
  'sync GET ': ({ at }) => ({ json: { id: 'job-1', status: 'COMPLETED', outputUrl: at('film.mp4') } }),

  'cloudinary POST ': { json: { public_id: 'film', secure_url: '', duration: 2, format: 'mp4' } },
  // What is made on demand is not there at once.
  'cloudinary GET .*\\.mp4$': after({ status: 423 }, () => ({ file: 'film.mp4' })),
  'cloudinary GET .*\\.jpg$': after({ status: 423 }, () => ({ file: 'picture.png' })),

  'pollinations GET /image/': { file: 'picture.png' },
  'pollinations GET /video/': { file: 'film.mp4' },
}

/** A refusal that a service gives in place of its next answer. */
export interface Refusal extends CloudAnswer {
  service: string
  status: number
  /** "GET" for questions about what was ordered, "POST" for orders. */
  method?: string
}

/** What stands under the first pattern that a request begins with. */
const firstOf = <Value>(table: Readonly<Record<string, Value>>, request: string): Value | undefined =>
  Object.entries(table).find(([pattern]) => new RegExp(`^${pattern}`).test(request))?.[1]

/** What the service would refuse: a key in the wrong place, or an order that it doesn't take. */
function refusalOf({ service, method, path, headers, fields }: CloudRequest): CloudAnswer | null {
  if (!Object.hasOwn(WORDS, service)) return null
  const { wrongKey, wrongOrder } = WORDS[service as PaidService]
  const [header, before] = KEY_PLACES[service as PaidService] ?? []
  if (header && !new RegExp(`^${before}[^ ]`).test(String(headers[header] ?? ''))) return wrongKey
  if (method !== 'POST') return null
  const order = firstOf(ORDERS, `${service} ${path}`)
  const fault = order && faultIn(fields, order)
  return fault ? wrongOrder(fault) : null
}

/** Answers as all services together, and keeps what they were asked. */
export function createCloud(at: Situation['at'], refusals: Refusal[] = []) {
  const requests: CloudRequest[] = []
  /** Those that were not refused: what costs money was paid with them. */
  const taken: CloudRequest[] = []
  /** Changes what is said by a service that isn't to be trusted. */
  const twists: ((said: unknown) => unknown)[] = []
  return {
    twists,
    requests,
    taken,
    /** Refusals to come. */
    refusals,
    answer(request: CloudRequest): CloudAnswer {
      const { service, method, path } = request
      const isSame = (other: CloudRequest) =>
        other.service === service && other.method === method && other.path === path
      const times = requests.filter(isSame).length
      requests.push(request)
      const refused = refusals.findIndex(
        (refusal) => refusal.service === service && (refusal.method ?? method) === method,
      )
      if (refused >= 0) return refusals.splice(refused, 1)[0]!
      const refusal = refusalOf(request)
      if (refusal) return refusal
      taken.push(request)
      const answer = firstOf(ROUTES, `${service} ${method} ${path}`)
      if (!answer) return { status: 404, json: { error: { message: 'Not found' } } }
      return typeof answer === 'function' ? answer({ at, times }) : answer
    },
  }
}
