import type { CloudVideoProvider } from '@/common/generation'
import { generateVideoWithPolling as falVideo } from './fal'
import { generateVideoWithPolling as klingVideo } from './kling'
import { generateVideoWithPolling as runwayVideo } from './runway'
import { generateSoraVideo, type Job, resumeSoraVideo } from './sora'
import type { CloudVideoOptions, OnProgress } from './videoJob'

interface VideoService {
  generate(
    prompt: string,
    options: CloudVideoOptions & { image?: string },
    onProgress: OnProgress,
  ): Promise<{ url: string }>
  /** Waits for a clip that was ordered before, and is paid: answers its address. */
  resume(job: object, onProgress: OnProgress): Promise<string>
}

interface PollingClient {
  (prompt: string, options: CloudVideoOptions, onProgress: OnProgress): Promise<{ outputUrl: string }>
  resume(job: object, onProgress: OnProgress): Promise<string>
}

const polled = (client: PollingClient): VideoService => ({
  generate: async (...order) => ({ url: (await client(...order)).outputUrl }),
  resume: client.resume,
})

/** Whoever has clips made in the cloud, asks for those of before or knows them by name reads this. */
export const VIDEO_SERVICES = {
  fal: polled(falVideo),
  kling: polled(klingVideo),
  runway: polled(runwayVideo),
  openai: {
    generate: (prompt, options, onProgress) =>
      generateSoraVideo(prompt, { ...options, model: options.model || 'sora-2' }, onProgress),
    resume: async (job, onProgress) => (await resumeSoraVideo(job as Job, onProgress)).url,
  },
} satisfies Record<CloudVideoProvider, VideoService>
