import { formatApiError } from '@/making/world/services'
import { cloudService } from './service'
import { type CloudVideoOptions, videoClient } from './videoJob'

export const runway = cloudService({
  service: 'runway',
  label: 'Runway',
  base: 'https://api.dev.runwayml.com/v1',
  noKey: 'Configure your Runway API key in Settings',
  headers: { 'X-Runway-Version': '2024-11-06' },
})

const RATIOS: Readonly<Record<string, string>> = { '16:9': '1280:720', '9:16': '720:1280' }

function ratioOf(aspectRatio?: string): string {
  const ratio = aspectRatio || '16:9'
  if (Object.hasOwn(RATIOS, ratio)) return RATIOS[ratio]!
  const list = Object.keys(RATIOS).join(', ')
  throw runway.fail(`Runway unterstützt das Format ${ratio} nicht (möglich: ${list}).`)
}

export async function submitTask(path: string, body: object, what: string): Promise<{ jobId: string }> {
  const answer = await runway.post<{ id: string; error?: string }>(path, body)
  if (answer.status === 200 && answer.body.id) return { jobId: answer.body.id }
  if (answer.status === 200) throw runway.fail('Runway returned no job')
  throw runway.fail(answer.body?.error || `Runway ${what} (${answer.status})`, answer)
}

async function submitTextToVideo(prompt: string, options: CloudVideoOptions = {}) {
  runway.requireKey()
  const { model, duration, aspectRatio } = options
  return submitTask(
    '/text_to_video',
    {
      model: model || 'gen4.5',
      promptText: prompt,
      duration: duration || 5,
      ratio: ratioOf(aspectRatio),
    },
    'submit error',
  )
}

async function submitImageToVideo(
  imageUrl: string,
  { prompt, model, duration, aspectRatio }: CloudVideoOptions & { prompt?: string } = {},
) {
  runway.requireKey()
  return submitTask(
    '/image_to_video',
    {
      model: model || 'gen4.5',
      promptImage: imageUrl,
      promptText: prompt || '',
      duration: duration || 5,
      ratio: ratioOf(aspectRatio),
    },
    'image-to-video error',
  )
}

interface Task {
  status: string
  progress?: number
  output?: string[]
  failure?: string
  error?: string
}

export async function pollVideoJob(jobId: string) {
  runway.requireKey()
  const answer = await runway.request<Task>(`/tasks/${jobId}`)
  const { status, body } = answer
  if (status !== 200) throw runway.fail(body?.error || `Runway poll error (${status})`, answer)
  return {
    status: body.status,
    progress: body.progress ?? 0,
    outputUrl: body.output?.[0] ?? null,
    failureReason: body.failure ?? null,
  }
}

export const generateVideoWithPolling = videoClient({
  idName: 'jobId',
  pollSeconds: 300,
  submit: async (prompt, options) => {
    const { imageUrl } = options
    const { jobId } = await (imageUrl
      ? submitImageToVideo(imageUrl, { ...options, prompt })
      : submitTextToVideo(prompt, options))
    return { id: jobId }
  },
  timedOut: () => runway.fail('Video generation timed out'),
  async look({ id }, _index, onProgress) {
    const { status, progress, outputUrl, failureReason } = await pollVideoJob(id)
    if (status === 'FAILED')
      throw runway.failedJob(`Video generation failed: ${failureReason ?? 'Unknown error'}`)
    if (status === 'CANCELLED') throw runway.failedJob('Video generation was cancelled')
    if (status === 'SUCCEEDED' && outputUrl) {
      onProgress(100)
      return outputUrl
    }
    onProgress(Math.min(95, 5 + progress * 90))
    return undefined
  },
})

/** Submits only; `pollVideoJob` tells when the picture is there. */
export async function generateImage(
  prompt: string,
  { model, aspectRatio }: { model?: string; aspectRatio?: string } = {},
): Promise<{ jobId: string }> {
  runway.requireKey()
  const answer = await runway.post<{ id: string }>('/text_to_image', {
    model: model || 'gen4_image_turbo',
    promptText: prompt,
    ratio: RATIOS[aspectRatio ?? ''] ?? '1280:720',
  })
  if (answer.status !== 200) throw runway.fail(formatApiError('Runway image', answer), answer)
  return { jobId: answer.body.id }
}

export const { isAvailable } = runway
