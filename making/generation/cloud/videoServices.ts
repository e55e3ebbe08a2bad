import type { CloudVideoProvider } from '@/common/generation'
import { generateVideoWithPolling as falVideo } from './fal'
import { generateVideoWithPolling as klingVideo } from './kling'
import { generateVideoWithPolling as runwayVideo } from './runway'
import type { CloudVideoOptions, OnProgress } from './videoJob'

interface VideoService {
  generate(prompt: string, options: CloudVideoOptions, onProgress: OnProgress): Promise<{ url: string }>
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
} satisfies Record<CloudVideoProvider, VideoService>
