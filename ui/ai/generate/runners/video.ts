import { startFrameParams, videoEngineById } from '@/common/generation'
import { loadCloud } from '@/making/generation'
import type { ServiceJob } from '../jobs/orders'
import type { OnRunnerProgress, Runner, RunnerInput } from '../types'
import { inEnglish } from '../words/english'
import { attachedFile } from './attached'

type Cloud = Awaited<ReturnType<typeof loadCloud>>

interface Shot extends RunnerInput {
  /** The picture that it begins with, in the service's own fields. */
  start: ReturnType<typeof startFrameParams>
  onProgress: OnRunnerProgress
  onJob: (job: object) => void
}

const LOOKS = 60

/** Changes a film by words. */
async function fromVideo(
  { runwayTools, runway, pollJob }: Cloud,
  file: File,
  prompt: string,
  onProgress: OnRunnerProgress,
  onJob: (job: object) => void,
) {
  const address = await runwayTools.uploadVideoToRunway(file)
  const { jobId } = await runwayTools.submitVideoToVideo(address, prompt)
  onJob({ id: jobId })
  return pollJob({
    looks: LOOKS,
    timedOut: () => new Error('Zeitüberschreitung bei der Videogenerierung.'),
    async look() {
      const { status, progress, outputUrl, failureReason } = await runway.pollVideoJob(jobId)
      onProgress(Math.min(95, 5 + progress * 90))
      if (status === 'FAILED' || status === 'CANCELLED')
        throw new Error(failureReason || 'Runway-Job fehlgeschlagen.')
      return status === 'SUCCEEDED' && outputUrl ? outputUrl : undefined
    },
  })
}

/** One way for each provider; each answers the film's address. */
const MAKERS: Readonly<Record<string, (cloud: Cloud, shot: Shot) => Promise<string>>> = {
  async openai({ pollinations }, { prompt, duration, ratio, start, onProgress, onJob }) {
    const options = { model: 'sora-2', duration, aspectRatio: ratio, onJob, ...start }
    return (await pollinations.generateVideo(prompt, options, onProgress)).url
  },
  async fal({ fal }, { prompt, duration, ratio, start, onProgress, onJob }) {
    const options = { duration, aspectRatio: ratio, onJob, ...start }
    return (await fal.generateVideoWithPolling(prompt, options, onProgress)).outputUrl
  },
  async comfy(_, { prompt, model, duration, ratio, start, signal, onProgress }) {
    const { generateVideoWithPolling } = await import('@/making/generation')
    const options = {
      model: model!,
      duration,
      aspectRatio: ratio,
      maxPollSeconds: 1800,
      signal,
      ...start,
    }
    return (await generateVideoWithPolling(prompt, options, onProgress)).url
  },
  async kling({ kling }, { prompt, model, duration, ratio, start, onProgress, onJob }) {
    const options = { model: model!, duration, aspectRatio: ratio, onJob, ...start }
    return (await kling.generateVideoWithPolling(prompt, options, onProgress)).outputUrl
  },
  async runway({ runway }, { prompt, model, duration, ratio, start, onProgress, onJob }) {
    const options = { duration: duration <= 7 ? 5 : 10, aspectRatio: ratio, onJob, ...start }
    const chosen = { ...options, ...(model && { model }) }
    return (await runway.generateVideoWithPolling(prompt, chosen, onProgress)).outputUrl
  },
}

/** The recording that a person in the film speaks. */
async function spokenIn(recording: RunnerInput['recording']) {
  const sound = await attachedFile(recording ?? null)
  return sound && { audioBase64: sound.base64, audioMimeType: sound.mimeType }
}

/** Those that can be asked for a film again after the application was closed. */
const SERVICES: Readonly<Record<string, ServiceJob['service'] | undefined>> = {
  openai: 'sora',
  fal: 'fal',
  kling: 'kling',
  runway: 'runway',
}

export const runVideoGeneration: Runner = async (input, onProgress) => {
  const prompt = await inEnglish(input.prompt, input.signal)
  const { attachment, model } = input
  onProgress(5)
  const cloud = await loadCloud()
  const isFilm = attachment?.type === 'video'
  const engine = videoEngineById(model) ?? videoEngineById('gen4.5')!
  const make = MAKERS[engine.provider]!
  const service = isFilm ? 'runway' : SERVICES[engine.provider]
  const onJob = (job: object) => service && input.onOrdered?.({ service, job })
  const url = isFilm
    ? await fromVideo(cloud, attachment.file, prompt, onProgress, onJob)
    : await make(cloud, {
        ...input,
        prompt,
        start: {
          ...startFrameParams(
            engine,
            await attachedFile(attachment),
            null,
            await attachedFile(input.endPicture ?? null),
          ),
          ...(engine.audioDriven && (await spokenIn(input.recording))),
        },
        onProgress,
        onJob,
      })
  onProgress(100)
  return { type: 'video', url: url ?? '' }
}
