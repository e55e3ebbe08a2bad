/*
 * Turns a prompt, and a picture if there is one, into a video through a queue: one request files
 * the job, later ones ask how it stands. What submit returns carries the two addresses that look
 * reads, so nothing about a job is kept in this module. Only a completed job has its result
 * fetched, and the address of the video comes from that second answer.
 */
import { isRecord } from '@/common/basics'
import { bodyText, cloudService } from './service'
import { type CloudVideoOptions, videoClient } from './videoJob'

const fal = cloudService({
  service: 'fal',
  label: 'fal.ai',
  base: 'https://queue.fal.run',
  noKey: 'Bitte hinterlege deinen fal.ai API-Key in den Einstellungen.',
})

/** Jobs are asked for below the first two words of their model. */
const JOBS = '/fal-ai/bytedance'
const MODEL = `${JOBS}/seedance/v1.5/pro`

async function submit(prompt: string, options: CloudVideoOptions) {
  const { imageUrl, duration, aspectRatio, resolution, seed } = options
  const endpoint = `${MODEL}/${imageUrl ? 'image-to-video' : 'text-to-video'}`
  // A missing or zero duration becomes "5", while a seed of 0 is still sent, since only null and
  // undefined drop it.
  const answer = await fal.post<{ request_id?: string }>(endpoint, {
    ...(imageUrl && { image_url: imageUrl }),
    prompt,
    // One of the words "4" to "12", and no number.
    duration: String(duration || 5),
    aspect_ratio: aspectRatio || '16:9',
    ...(resolution && { resolution }),
    ...(seed !== undefined && seed !== null && { seed }),
  })
  const { status, body } = answer
  if (!answer.isOk) {
    const what = imageUrl ? 'i2v error' : 'submit error'
    throw fal.fail(`fal.ai Seedance ${what} (${status}): ${bodyText(body)}`, answer)
  }
  const id = fal.idIn(body.request_id)
  const resultAt = `${fal.base}${JOBS}/requests/${id}`
  return { id, statusAt: `${resultAt}/status`, resultAt }
}

export const generateVideoWithPolling = videoClient({
  idName: 'requestId',
  pollSeconds: 360,
  submit,
  timedOut: (minutes) => fal.fail(`Seedance Videogenerierung Timeout (${minutes} Min.)`),
  async look({ statusAt, resultAt }, index, onProgress) {
    const answer = await fal.request<{ status?: string }>(statusAt)
    if (!answer.isOk) throw fal.fail(`fal.ai poll error (${answer.status})`, answer)
    const { status } = answer.body
    // Waiting moves from 5 up to 30, reached at index 13 (5 + 26 = 31, cut to 30); work goes on
    // from there to 95 at most.
    if (status === 'IN_QUEUE') onProgress(Math.min(30, 5 + 2 * index))
    if (status === 'IN_PROGRESS') onProgress(Math.min(95, 30 + 2 * index))
    // Any other status, even an unknown one, ends this look without an address and without an
    // error.
    if (status !== 'COMPLETED') return undefined
    onProgress(98)
    const result = await fal.request<{ video?: { url?: string } }>(resultAt)
    const refusal = `fal.ai result error (${result.status})`
    // These are the words of a model that has failed, and not of a service that is away.
    if (result.status === 500 && isRecord(result.body) && 'detail' in result.body)
      throw fal.failedJob(refusal)
    // Must stay below the check for a failed model, or its 500 would be thrown from here as an
    // ordinary refusal.
    if (!result.isOk) throw fal.fail(refusal, result)
    onProgress(100)
    return fal.addressIn(result.body.video?.url)
  },
})
