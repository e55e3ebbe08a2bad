import { type CatalogueVoice, OPENAI_VOICES } from '@/common/voices'
import { generateVideoWithPolling, loadCloud } from '@/making/generation'
import { ElevenLabsClient } from '@/making/voices'
import type { AutoDeps, VideoClient } from '../deps'

type SoraJob = Parameters<Awaited<ReturnType<typeof loadCloud>>['resumeSoraVideo']>[0]
type Made = ReturnType<VideoClient['generate']>

/** Services of the cloud load with the first clip that one of them makes. */
export function videoClients(): AutoDeps['clients'] {
  const cloud = (name: 'fal' | 'kling' | 'runway'): VideoClient => ({
    async generate(prompt, options, onProgress) {
      const client = (await loadCloud())[name]
      return client.generateVideoWithPolling(prompt, options as never, onProgress) as Made
    },
    resume: async (job, onProgress) =>
      (await loadCloud())[name].generateVideoWithPolling.resume(job, onProgress),
  })
  return {
    comfy: { generate: generateVideoWithPolling },
    fal: cloud('fal'),
    kling: cloud('kling'),
    runway: cloud('runway'),
    openai: {
      generate: async (prompt, options, onProgress) =>
        (await loadCloud()).pollinations.generateVideo(prompt, options as never, onProgress) as Made,
      resume: async (job, onProgress) =>
        (await (await loadCloud()).resumeSoraVideo(job as SoraJob, onProgress)).url,
    },
  }
}

/** The voices of services that have a key. */
export async function voicesOf(hasKey: AutoDeps['hasKey']): Promise<CatalogueVoice[]> {
  const openai = hasKey('openai') ? OPENAI_VOICES : []
  if (!hasKey('elevenlabs')) return [...openai]
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return [...openai, ...voices.map((voice) => ({ ...voice, provider: 'elevenlabs' }) as CatalogueVoice)]
}
