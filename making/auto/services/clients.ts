import { withPatience } from '@/common/async'
import type { CloudVideoProvider, VideoEngine } from '@/common/generation'
import { type CatalogueVoice, openaiVoices } from '@/common/voices'
import { type CloudVideoOptions, generateVideoWithPolling, loadCloud, sayWaiting } from '@/making/generation'
import { ElevenLabsClient } from '@/making/voices'
import { explainFailure, isOffline, ServiceError } from '@/making/world/services'
import { isBillingFault } from '../clips/faults'
import type { AutoDeps, ClipOptions, Listening, VideoClient } from '../deps'

/** Services count by the minute. */
const PAUSES_MS = [15_000, 30_000, 60_000, 60_000, 60_000, 60_000]

const isPassing = (error: unknown): boolean =>
  error instanceof ServiceError && (isOffline(error) || (error.status === 429 && !isBillingFault(error)))

/** So long nobody waits again after somebody did in vain: one after another they would take hours. */
const IN_VAIN_MS = 600_000
let inVainUntil = 0

/** A service that refuses as it is too busy, or isn't reached, makes nothing: it gets the same order a minute later. */
export async function orderPatiently<Made>(
  order: (onJob: (job: object) => void) => Promise<Made>,
  { signal, onJob, onEvent }: Partial<Listening> & Pick<ClipOptions, 'onJob'>,
): Promise<Made> {
  let isOrdered = false
  const ordered = (job: object) => {
    isOrdered = true
    onJob?.(job)
  }
  // The service's own fault may stand behind the one that people hear.
  const mayPass = (error: unknown) => !isOrdered && (isPassing(error) || isPassing((error as Error).cause))
  try {
    const made = await withPatience(() => order(ordered), {
      pauses: performance.now() < inVainUntil ? [] : PAUSES_MS,
      isPassing: mayPass,
      onPause: (error) =>
        sayWaiting(`${explainFailure(error).replace(/\.( .*)?$/s, '')}, es geht gleich weiter…`, onEvent),
      signal,
    })
    inVainUntil = 0
    return made
  } catch (error) {
    if (mayPass(error)) inVainUntil = performance.now() + IN_VAIN_MS
    throw error
  }
}

export const patient = (client: VideoClient): VideoClient => ({
  ...client,
  generate: (prompt, options, onProgress) =>
    orderPatiently((onJob) => client.generate(prompt, { ...options, onJob }, onProgress), options),
})

export function videoClients(): AutoDeps['clients'] {
  const cloud = (provider: CloudVideoProvider): VideoClient =>
    patient({
      generate: async (prompt, options, onProgress = () => {}) =>
        (await loadCloud()).VIDEO_SERVICES[provider].generate(
          prompt,
          options as CloudVideoOptions,
          onProgress,
        ),
      resume: async (job, onProgress) => (await loadCloud()).VIDEO_SERVICES[provider].resume(job, onProgress),
    })
  return {
    comfy: { generate: generateVideoWithPolling },
    fal: cloud('fal'),
    kling: cloud('kling'),
    runway: cloud('runway'),
  } satisfies Record<VideoEngine['provider'], VideoClient>
}

export async function voicesOf(hasKey: AutoDeps['hasKey']): Promise<CatalogueVoice[]> {
  const openai = openaiVoices(hasKey)
  if (!hasKey('elevenlabs')) return [...openai]
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return [...openai, ...voices.map((voice) => ({ ...voice, provider: 'elevenlabs' }) as CatalogueVoice)]
}
