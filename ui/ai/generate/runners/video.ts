import { videoEngineById } from '@/common/generation'
import { loadCloud } from '@/ui/ai/generation'
import type { OnRunnerProgress, Runner, RunnerInput } from '../types'
import { translatePrompt } from '../words/translate'
import { attachedPicture } from './attached'

type Cloud = Awaited<ReturnType<typeof loadCloud>>

interface Shot extends RunnerInput {
  picture: Awaited<ReturnType<typeof attachedPicture>>
  onProgress: OnRunnerProgress
}

const LOOKS = 60
const LOOK_MS = 5000

/** Changes a film by words. */
async function fromVideo(
  { runwayTools, runway }: Cloud,
  file: File,
  prompt: string,
  onProgress: OnRunnerProgress,
) {
  const address = await runwayTools.uploadVideoToRunway(file)
  const { jobId } = await runwayTools.submitVideoToVideo(address, prompt)
  for (let look = 0; look < LOOKS; look++) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS))
    const { status, progress, outputUrl, failureReason } = await runway.pollVideoJob(jobId)
    onProgress(Math.min(95, 5 + (progress ?? 0) * 90))
    if (status === 'SUCCEEDED' && outputUrl) return outputUrl
    if (status === 'FAILED' || status === 'CANCELLED')
      throw new Error(failureReason || 'Runway-Job fehlgeschlagen.')
  }
  throw new Error('Zeitüberschreitung bei der Videogenerierung.')
}

/** One way for each provider; each answers the film's address. */
const MAKERS: Readonly<Record<string, (cloud: Cloud, shot: Shot) => Promise<string>>> = {
  async openai({ pollinations }, { prompt, duration, ratio, picture, onProgress }) {
    const options = { model: 'sora-2', duration, aspectRatio: ratio, image: picture?.dataUrl }
    return (await pollinations.generateVideo(prompt, options, onProgress)).url
  },
  async fal({ fal }, { prompt, duration, ratio, picture, onProgress }) {
    const options = { duration, aspectRatio: ratio, imageUrl: picture?.dataUrl }
    return (await fal.generateVideoWithPolling(prompt, options, onProgress)).outputUrl
  },
  async comfy(_, { prompt, model, duration, ratio, picture, onProgress }) {
    const { generateVideoWithPolling } = await import('@/ui/ai/generation')
    const options = {
      ...{ model: model!, duration, aspectRatio: ratio, maxPollSeconds: 1800 },
      ...(picture && { imageBase64: picture.base64, imageMimeType: picture.mimeType }),
    }
    return (await generateVideoWithPolling(prompt, options, onProgress)).url
  },
  async kling({ kling }, { prompt, model, duration, ratio, picture, onProgress }) {
    const options = { model: model!, duration, aspectRatio: ratio, imageUrl: picture?.dataUrl }
    return (await kling.generateVideoWithPolling(prompt, options, onProgress)).outputUrl
  },
  async runway({ runway }, { prompt, model, duration, ratio, picture, onProgress }) {
    const options = { duration: duration <= 7 ? 5 : 10, aspectRatio: ratio, imageUrl: picture?.dataUrl }
    const chosen = { ...options, ...(model && { model }) }
    return (await runway.generateVideoWithPolling(prompt, chosen, onProgress)).outputUrl
  },
}

export const runVideoGeneration: Runner = async (input, onProgress) => {
  const prompt = translatePrompt(input.prompt)
  const { attachment, model } = input
  onProgress(5)
  const cloud = await loadCloud()
  const isFilm = attachment?.type === 'video'
  const make = MAKERS[videoEngineById(model)?.provider ?? 'runway']!
  const url = isFilm
    ? await fromVideo(cloud, attachment.file, prompt, onProgress)
    : await make(cloud, { ...input, prompt, picture: await attachedPicture(attachment), onProgress })
  onProgress(100)
  return { type: 'video', url: url ?? '' }
}
