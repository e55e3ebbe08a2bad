import { withPatience } from '@/common/async'
import type { CloudVideoProvider, VideoEngine } from '@/common/generation'
import { type CatalogueVoice, openaiVoices } from '@/common/voices'
import { type CloudVideoOptions, generateVideoWithPolling, loadCloud } from '@/making/generation'
import { ElevenLabsClient } from '@/making/voices'
import { explainFailure, isOffline, ServiceError } from '@/making/world/services'
import { isBillingFault } from '../clips/faults'
import type { AutoDeps, VideoClient } from '../deps'

/** A service that refuses as it is too busy, or isn't reached, makes nothing: it gets the same order a minute later. */
export const PATIENCE = {
  pauses: [15_000, 30_000, 60_000, 60_000, 60_000, 60_000] as readonly number[],
  isPassing: (error: unknown) =>
    error instanceof ServiceError && (isOffline(error) || (error.status === 429 && !isBillingFault(error))),
}
const waitingFor = (error: unknown) => {
  const summary = `${explainFailure(error).replace(/\.( .*)?$/s, '')}, es geht gleich weiter…`
  return { stage: 'queue', status: 'running', summary } as const
}

export const patient = (client: VideoClient, pauses = PATIENCE.pauses): VideoClient => ({
  ...client,
  generate(prompt, options, onProgress) {
    let isOrdered = false
    const onJob = (job: object) => {
      isOrdered = true
      options.onJob?.(job)
    }
    return withPatience(() => client.generate(prompt, { ...options, onJob }, onProgress), {
      pauses,
      isPassing: (error) => !isOrdered && PATIENCE.isPassing(error),
      onPause: (error) => options.onEvent?.(waitingFor(error)),
      signal: options.signal,
    })
  },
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
