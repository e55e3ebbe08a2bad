/*
 * Changes existing films with Runway: it takes something out, or puts a subject before a plain
 * background. Both tools only word a prompt and leave the work to `changeVideo`, which compresses
 * and uploads the film, orders the change, polls the task and downloads the result. All of that
 * runs through `orderedOnce`, so the same film with the same prompt picks up an open job and does
 * not pay again. Progress passes from upload to waiting to download through fixed marks.
 */
import { desktop } from '@/host/bridge'
import { isOnDisk, type Sendable } from '@/making/world/media'
import type { UploadWatch } from '@/making/world/proxy'
import { unfitToChange } from '../rotoscoping'
import { fittingClip } from './compressClip'
import { fileMark, type Order, orderedOnce } from './orderedOnce'
import { pollJob } from './pollJob'
import { pollVideoJob, submitTask } from './runway'
import { runway } from './runwayService'
import { uploadVideoToRunway } from './runwayUpload'
import { inMemory, type MediaResult } from './service'
import type { OnProgress } from './videoJob'

const GREEN = 'bright solid green (#00ff00) background'
const BACKGROUND_WORDS: Readonly<Record<string, string>> = {
  green: GREEN,
  black: 'solid pure black background',
  white: 'solid pure white background',
  blur: 'heavily blurred version of the original background',
  transparent: 'solid bright green (#00ff00) chroma key background',
}

const MOST_FPS = 30

async function expectLength(file: Sendable): Promise<void> {
  // The length is known only for a file on disk whose facts could be read; anything else passes
  // unchecked.
  const facts = isOnDisk(file) ? await desktop().ffmpeg.getMetadata(file.path) : null
  const unfit = facts?.success && unfitToChange(facts.duration)
  if (unfit) throw new Error(unfit)
}

interface SendOptions extends UploadWatch {
  purpose?: string
  /** Bytes that it may have. */
  limit?: number
  onProgress?: OnProgress
}

/** Brings a film to the service that it shall change; answers the address by which its tasks know it. */
export async function sendVideo(
  file: Sendable,
  { limit, purpose = 'a new film', onProgress = () => {}, ...watch }: SendOptions = {},
): Promise<string> {
  // Comes first, so that an unfit film is refused before time goes into compressing and uploading
  // it.
  await expectLength(file)
  const film = await fittingClip(file, { purpose, limit, mostFps: MOST_FPS }, onProgress)
  onProgress(28)
  return uploadVideoToRunway(film, watch)
}

export async function submitVideoToVideo(videoUri: string, promptText: string): Promise<{ jobId: string }> {
  // The models that make new films change none.
  return submitTask('/video_to_video', { model: 'aleph2', videoUri, promptText }, 'v2v error')
}

/**
 * With the usual pause of 5 seconds before each look this makes 300 seconds, the 5 minutes that
 * the time-out message names.
 */
const LOOKS = 60

type ChangeOptions = Pick<Order<MediaResult>, 'take'> & { onProgress?: OnProgress }

async function changeVideo(
  file: Sendable,
  prompt: string,
  /** What the tool is called, in log and messages. */
  title: string,
  { onProgress = () => {}, take }: ChangeOptions,
): Promise<MediaResult> {
  onProgress(2)
  // Runs only if no job is open for this request. When one is picked up again, upload and order
  // are skipped and progress goes from 2 straight to 35.
  async function order() {
    const video = await sendVideo(file, { purpose: title.toLowerCase(), onProgress })
    onProgress(30)
    const { jobId } = await submitVideoToVideo(video, prompt)
    console.log(`[Runway] ${title} job started: ${jobId}`)
    return jobId
  }
  const wait = (jobId: string) => {
    // Kept outside `look`, so that each new look starts by reporting the last known value and the
    // line does not fall back.
    let reached = 35
    return pollJob({
      looks: LOOKS,
      timedOut: () => runway.fail(`${title} timed out (5 minutes)`),
      async look() {
        // Whoever has stopped it says so here, also while the service is away.
        onProgress(reached)
        const { status, progress, outputUrl, failureReason } = await pollVideoJob(jobId)
        // A failed task is raised as a failed job, not as a trouble of asking, because
        // `orderedOnce` must tell the two apart: a job still under way is kept, a failed one is
        // forgotten.
        if (status === 'FAILED')
          throw runway.failedJob(`${title} failed: ${failureReason ?? 'Unknown error'}`)
        if (status === 'CANCELLED') throw runway.failedJob(`${title} was cancelled`)
        if (!outputUrl) {
          // Maps the service's progress onto 35 to 90: half done gives 62.5.
          reached = Math.min(90, 35 + progress * 55)
          return undefined
        }
        onProgress(95)
        // The download is part of the wait, so the job is still remembered until the film has
        // arrived and `take`, if given, has confirmed it.
        const blob = await runway.download(outputUrl, (code) => `Failed to download result video (${code})`)
        onProgress(100)
        console.log(`[Runway] ${title} complete: ${blob.size} bytes`)
        return inMemory(blob)
      },
    })
  }
  // The content of the file and the full prompt identify the request, so another subject or
  // background is a new order, while a renamed file is not.
  return orderedOnce({ request: ['runway', await fileMark(file), prompt], order, wait, take })
}

/** Takes something out of a clip that the user describes. */
export const removeObjectFromVideo = (
  file: Sendable,
  description: string,
  options: ChangeOptions = {},
): Promise<MediaResult> =>
  changeVideo(
    file,
    `Remove the following from this video, keeping everything else unchanged: ${description}`,
    'Object removal',
    options,
  )

/** Puts what the user names in front of a plain background. */
export function rotoscopeVideo(
  file: Sendable,
  subject: string,
  { background = 'green', ...options }: ChangeOptions & { background?: string } = {},
): Promise<MediaResult> {
  // An unknown background name is treated as green.
  const words = BACKGROUND_WORDS[background] ?? GREEN
  return changeVideo(
    file,
    `Isolate and keep only ${subject} in the foreground with pixel-perfect edges. Replace the entire background with a ${words}. Keep the subject exactly as in the original video with no style changes.`,
    'Rotoscoping',
    options,
  )
}
