import { inTime } from '@/common/async'
import type { ImageProvider } from '@/common/generation'
import { loadCloud } from '@/making/generation'
import { inEnglish } from '@/making/model'
import { ServiceError } from '@/making/world/services'
import type { Runner } from '../types'
import { attachedFile } from './attached'
import { waitingIn } from './waiting'

const SIZES: Readonly<Record<string, { width: number; height: number }>> = {
  '1:1': { width: 1024, height: 1024 },
  '16:9': { width: 1344, height: 768 },
  '9:16': { width: 768, height: 1344 },
  '4:3': { width: 1152, height: 896 },
  '3:4': { width: 896, height: 1152 },
}

/** What comes later is paid for all the same, and lost. */
const LONGEST_S = 600

/** Ends the wait, not the service's work. */
const withTimeLimit = <Result>(work: Promise<Result>, label: string): Promise<Result> =>
  inTime(work, LONGEST_S * 1000, () => {
    throw new ServiceError(label, `${label}: keine Antwort nach ${LONGEST_S} Sekunden (time-out)`)
  })

export const runImageGeneration: Runner = async (input, onProgress) => {
  const { prompt, model, ratio, attachment, signal } = input
  const { width, height } = SIZES[ratio] ?? SIZES['1:1']!
  const working = await inEnglish(prompt, signal)
  const id = model ?? ''
  const [provider, name] = id.includes(':') ? (id.split(/:(.*)/s) as [string, string]) : ['bfl', id]
  const reference = await attachedFile(attachment)
  const instruction = reference
    ? `Use the provided image as a visual reference. Generate a new image based on it with the following instructions: ${working}`
    : working
  const cloud = await loadCloud()

  const draw: Record<ImageProvider | 'hf', () => Promise<{ url?: string; blob?: Blob }>> = {
    bfl: () =>
      cloud.flux.generateImage(working, {
        width,
        height,
        aspectRatio: ratio,
        ...(name && { model: name }),
        referenceImageBase64: reference?.base64,
        onJob: (job) => input.onOrdered?.({ service: 'bfl', job, type: 'image' }),
      }),
    // Its jobs count their own time, once it is their turn.
    async comfy() {
      const local = await import('@/making/generation')
      const references = reference ? [{ base64: reference.base64, mimeType: reference.mimeType }] : []
      const waiting = { signal, onEvent: waitingIn(onProgress) }
      return local.generateImage(working, { model: id, aspectRatio: ratio, references, ...waiting })
    },
    openai: () =>
      withTimeLimit(
        cloud.openai.generateImage(instruction, {
          model: name,
          size: `${width}x${height}`,
          referenceImageFile: reference?.file,
        }),
        'OpenAI',
      ),
    stability: () =>
      withTimeLimit(
        reference
          ? cloud.stability.imageToImage(reference.file, working, { strength: 0.7 })
          : cloud.stability.generateImage(working, { aspectRatio: ratio }),
        'Stability',
      ),
    hf: () => withTimeLimit(cloud.huggingface.generateImage(instruction, name), 'HuggingFace'),
  }
  const drawn = Object.entries(draw).find(([known]) => known === provider)?.[1]
  if (!drawn) throw new Error(`Unbekannter Bildgenerator: ${provider}`)
  const { url = '' } = await drawn()
  return { type: 'image', url }
}
