import type { Sendable } from '@/making/world/media'
import { apiRequest, type FormDataField, fileField, hasKey, type UploadWatch } from '@/making/world/proxy'
import { apiBodyText, JobFailedError, MissingKeyError, ServiceError } from '@/making/world/services'
import { askAgain } from './askAgain'
import { pollJob } from './pollJob'

const HEYGEN_BASE_URL = 'https://api.heygen.com'
const LABEL = 'HeyGen'

export const isHeyGenAvailable = (): boolean => hasKey('heygen')

function requireHeyGenKey(): void {
  if (!isHeyGenAvailable()) throw new MissingKeyError(LABEL, 'Configure your HeyGen API key in Settings')
}

interface HeyGenRequest {
  method?: string
  body?: object
  formDataFields?: FormDataField[]
  apiVersion?: string
}

interface HeyGenAnswer<Body> {
  status: number
  body: Body & { data?: Body }
}

function heygenRequest<Body = Record<string, unknown>>(
  path: string,
  { method = 'GET', body, formDataFields, apiVersion = 'v3' }: HeyGenRequest = {},
  watch?: UploadWatch,
): Promise<HeyGenAnswer<Body>> {
  requireHeyGenKey()
  const request = {
    service: 'heygen',
    url: `${HEYGEN_BASE_URL}/${apiVersion}${path}`,
    method,
    ...(body && { headers: { 'Content-Type': 'application/json' }, body }),
    ...(formDataFields && { formDataFields }),
  }
  return apiRequest<Body & { data?: Body }>(request, watch)
}

const fail = (message: string, { status, body }: { status?: number; body?: unknown } = {}) =>
  new ServiceError(LABEL, message, status, body)

function checked<Body>(
  answer: HeyGenAnswer<Body>,
  what: string,
  tellsBody = true,
): HeyGenAnswer<Body>['body'] {
  const { status, body } = answer
  if (status === 200) return body
  throw fail(`HeyGen ${what} error (${status})${tellsBody ? `: ${apiBodyText(body)}` : ''}`, answer)
}

export interface HeyGenVideo {
  status: string
  video_url?: string
  url?: string
  error?: { message?: string }
}

async function getHeyGenVideo(id: string): Promise<HeyGenVideo> {
  const answer = await heygenRequest<HeyGenVideo>(`/videos/${encodeURIComponent(id)}`)
  if (answer.status < 200 || answer.status > 299)
    throw fail(`HeyGen get video error (${answer.status}): ${apiBodyText(answer.body)}`, answer)
  return answer.body.data ?? answer.body
}

interface Progress {
  status: string
  attempt: number
  maxAttempts: number
}

interface PollOptions {
  onProgress?: (progress: Progress & { video: HeyGenVideo }) => void
  intervalMs?: number
  maxAttempts?: number
  signal?: AbortSignal
}

export async function pollHeyGenVideo(id: string, options: PollOptions = {}): Promise<HeyGenVideo> {
  const { onProgress, intervalMs = 4000, maxAttempts = 300, signal } = options
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    const video = await askAgain(async () => {
      signal?.throwIfAborted()
      return getHeyGenVideo(id)
    }, intervalMs)
    onProgress?.({ status: video.status, attempt, maxAttempts, video })
    if (['completed', 'failed'].includes(video.status)) return video
    await new Promise((resolve) => setTimeout(resolve, intervalMs))
  }
  throw fail('HeyGen video render timed out')
}

export interface AvatarOptions {
  text?: string
  script?: string
  avatarId?: string
  style?: string
  voiceId?: string
  bgColor?: string
  dimension?: { width: number; height: number }
  aspectRatio?: string
}

/** Has a person made of pictures speak a text. */
export async function createAvatarVideo(input: string | AvatarOptions, options: AvatarOptions = {}) {
  const wished = { ...(typeof input === 'string' ? { text: input } : input), ...options }
  const answer = await heygenRequest<{ video_id?: string }>('/video/generate', {
    method: 'POST',
    apiVersion: 'v2',
    body: {
      video_inputs: [
        {
          character: {
            type: 'avatar',
            avatar_id: wished.avatarId || 'default',
            avatar_style: wished.style || 'normal',
          },
          voice: {
            type: 'text',
            input_text: wished.text || wished.script || '',
            voice_id: wished.voiceId || 'de_female_1',
          },
          background: { type: 'color', value: wished.bgColor || '#ffffff' },
        },
      ],
      dimension: wished.dimension ?? { width: 1920, height: 1080 },
      aspect_ratio: wished.aspectRatio ?? null,
    },
  })
  const id = checked(answer, 'create', false).data?.video_id
  return { videoId: id, video_id: id }
}

export async function uploadHeyGenAsset(file: Sendable, watch?: UploadWatch): Promise<string> {
  const formDataFields = [await fileField('file', file, file.name, file.type)]
  const form = { method: 'POST', apiVersion: 'v1', formDataFields }
  const answer = await heygenRequest<{ url?: string }>('/asset', form, watch)
  const body = checked(answer, 'upload')
  const url = body.data?.url ?? body.url
  if (!url) throw fail('Upload fehlgeschlagen.')
  return url
}

interface Translation {
  video_translate_id?: string
  status?: string
  url?: string
  video_url?: string
  message?: string
}

const startVideoTranslation = async (
  video_url: string,
  output_language: string,
  { title = 'Translation' } = {},
) =>
  checked(
    await heygenRequest<Translation>('/video_translate', {
      method: 'POST',
      apiVersion: 'v2',
      body: { video_url, output_language, title },
    }),
    'translate',
  )

const getTranslationStatus = async (id: string) =>
  checked(
    await heygenRequest<Translation>(`/video_translate/${encodeURIComponent(id)}`, { apiVersion: 'v2' }),
    'translation status',
    false,
  )

interface TranslateOptions {
  onProgress?: (progress: Progress) => void
  maxAttempts?: number
  pollInterval?: number
  signal?: AbortSignal
}

/** Has what people say in a video said in another language, by the same voices; answers the job. */
export async function orderTranslation(video: string, language: string, title?: string): Promise<string> {
  const started = await startVideoTranslation(video, language, { title })
  const translateId = started.data?.video_translate_id ?? started.video_translate_id
  if (!translateId) throw fail('No translation ID returned')
  return translateId
}

export async function waitForTranslation(translateId: string, options: TranslateOptions = {}) {
  const { onProgress, maxAttempts = 120, pollInterval = 5000, signal } = options
  return pollJob({
    everyMs: pollInterval,
    looks: maxAttempts,
    async look(index) {
      signal?.throwIfAborted()
      const body = await getTranslationStatus(translateId)
      const status = body.data?.status ?? body.status ?? ''
      onProgress?.({ status, attempt: index + 1, maxAttempts })
      if (['failed', 'error'].includes(status))
        throw new JobFailedError(LABEL, body.data?.message ?? 'HeyGen translation failed')
      if (!['completed', 'success'].includes(status)) return undefined
      const url = body.data?.url ?? body.data?.video_url
      if (!url) throw fail('HeyGen translation completed but no video URL in response')
      return { url, translateId, status }
    },
    timedOut: () => fail('HeyGen translation timed out'),
  })
}
