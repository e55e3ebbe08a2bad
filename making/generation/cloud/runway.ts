/*
 * Orders clips and pictures from Runway and looks after their tasks. An order answers only an id;
 * `pollVideoJob` then asks for the state of that task, and `generateVideoWithPolling` joins both
 * into one wait. Large start frames are uploaded before the order, and prompts are shortened to
 * what a description may hold. `submitTask` and `pollVideoJob` are exported because the tools that
 * change films use the same tasks.
 */
import { formatApiError } from '@/making/world/services'
import { runway } from './runwayService'
import { uploadVideoToRunway } from './runwayUpload'
import { type CloudVideoOptions, videoClient } from './videoJob'

/** Letters that a description may have. */
const MOST_LETTERS = 1000
/** A larger picture is uploaded before the order. */
const LARGEST_WITHIN = 5_000_000
const COMES_TO_LIFE = 'The picture comes to life with natural motion.'

/** What the application adds stands last, and is left out first. */
const fitting = (text: string): string =>
  text.length > MOST_LETTERS ? text.slice(0, MOST_LETTERS).replace(/[.,;\n][^.,;\n]*$/, '') : text

async function pictureAt(address: string): Promise<string> {
  // The limit counts the characters of the data address, not the bytes of the picture; base64
  // makes it about a third longer than those.
  if (!address.startsWith('data:') || address.length <= LARGEST_WITHIN) return address
  const picture = await (await fetch(address)).blob()
  return uploadVideoToRunway(new File([picture], 'start.png', { type: picture.type }))
}

const RATIOS: Readonly<Record<string, string>> = { '16:9': '1280:720', '9:16': '720:1280' }

function ratioOf(aspectRatio?: string): string {
  const ratio = aspectRatio || '16:9'
  // A format without an entry, such as 1:1, is refused with a list of the possible ones, not
  // quietly replaced.
  if (Object.hasOwn(RATIOS, ratio)) return RATIOS[ratio]!
  const list = Object.keys(RATIOS).join(', ')
  throw runway.fail(`Runway unterstützt das Format ${ratio} nicht (möglich: ${list}).`)
}

export async function submitTask(path: string, body: object, what: string): Promise<{ jobId: string }> {
  const answer = await runway.post<{ id: string; error?: string }>(path, body)
  // Only status 200 counts as accepted. In any other case the service's own message is preferred
  // to the general one.
  if (answer.status === 200) return { jobId: runway.idIn(answer.body.id) }
  throw runway.fail(answer.body?.error || `Runway ${what} (${answer.status})`, answer)
}

async function submitVideo(prompt: string, options: CloudVideoOptions): Promise<{ id: string }> {
  const { imageUrl, model, duration, aspectRatio } = options
  // Checked before the body is built, so an unsupported format fails before a large picture is
  // uploaded for nothing.
  const ratio = ratioOf(aspectRatio)
  const body = {
    model: model || 'gen4.5',
    ...(imageUrl && { promptImage: await pictureAt(imageUrl) }),
    promptText: fitting(prompt) || COMES_TO_LIFE,
    duration: duration || 5,
    ratio,
  }
  const { jobId } = await (imageUrl
    ? submitTask('/image_to_video', body, 'image-to-video error')
    : submitTask('/text_to_video', body, 'submit error'))
  return { id: jobId }
}

interface Task {
  status: string
  progress?: number
  output?: string[]
  failure?: string
  error?: string
}

export async function pollVideoJob(jobId: string) {
  const answer = await runway.request<Task>(`/tasks/${jobId}`)
  const { status, body } = answer
  if (status !== 200) throw runway.fail(body?.error || `Runway poll error (${status})`, answer)
  // `outputUrl` is set only for a task that succeeded, so callers can take its presence as the end
  // of the wait. A missing progress counts as 0.
  return {
    status: body.status,
    progress: body.progress ?? 0,
    outputUrl: body.status === 'SUCCEEDED' ? runway.addressIn(body.output?.[0]) : undefined,
    failureReason: body.failure ?? null,
  }
}

export const generateVideoWithPolling = videoClient({
  idName: 'jobId',
  pollSeconds: 300,
  submit: submitVideo,
  timedOut: () => runway.fail('Video generation timed out'),
  async look({ id }, _index, onProgress) {
    const { status, progress, outputUrl, failureReason } = await pollVideoJob(id)
    // These two states are final, so the wait ends with an error at once and does not run into the
    // time-out.
    if (status === 'FAILED')
      throw runway.failedJob(`Video generation failed: ${failureReason ?? 'Unknown error'}`)
    if (status === 'CANCELLED') throw runway.failedJob('Video generation was cancelled')
    // Half done shows as 50, and 95 is the most until the address is there.
    onProgress(outputUrl ? 100 : Math.min(95, 5 + progress * 90))
    return outputUrl
  },
})

/** Submits only; `pollVideoJob` tells when the picture is there. */
export async function generateImage(
  prompt: string,
  { model, aspectRatio }: { model?: string; aspectRatio?: string } = {},
): Promise<{ jobId: string }> {
  // Unlike the clips, a format without an entry here falls back to 1280:720 and raises no error.
  const answer = await runway.post<{ id: string }>('/text_to_image', {
    model: model || 'gen4_image',
    promptText: fitting(prompt),
    ratio: RATIOS[aspectRatio ?? ''] ?? '1280:720',
  })
  if (answer.status !== 200) throw runway.fail(formatApiError('Runway image', answer), answer)
  return { jobId: runway.idIn(answer.body.id) }
}

export const { isAvailable } = runway
