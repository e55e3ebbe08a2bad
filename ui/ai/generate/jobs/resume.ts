import { loadCloud } from '@/making/generation'
import { waitForAvatar } from '../runners/avatar'
import type { OnRunnerProgress } from '../types'
import type { ServiceJob } from './orders'

type Cloud = Awaited<ReturnType<typeof loadCloud>>
type Resume = (
  cloud: Cloud,
  job: object,
  onProgress: OnRunnerProgress,
  signal: AbortSignal,
) => Promise<string>

const BY_SERVICE: Readonly<Record<ServiceJob['service'], Resume>> = {
  runway: ({ runway }, job, onProgress) => runway.generateVideoWithPolling.resume(job, onProgress),
  kling: ({ kling }, job, onProgress) => kling.generateVideoWithPolling.resume(job, onProgress),
  fal: ({ fal }, job, onProgress) => fal.generateVideoWithPolling.resume(job, onProgress),
  sora: async ({ resumeSoraVideo }, job, onProgress) =>
    (await resumeSoraVideo(job as Parameters<typeof resumeSoraVideo>[0], onProgress)).url,
  heygen: ({ heygen }, job, onProgress, signal) =>
    waitForAvatar(heygen, (job as { id: string }).id, onProgress, signal),
}

/** Waits for what a service was asked for earlier; answers its address. */
export async function resumeJob(
  { service, job }: ServiceJob,
  onProgress: OnRunnerProgress,
  signal: AbortSignal,
): Promise<string> {
  return BY_SERVICE[service](await loadCloud(), job, onProgress, signal)
}
