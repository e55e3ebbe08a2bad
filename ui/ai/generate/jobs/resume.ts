import { loadCloud } from '@/making/generation'
import { waitForAvatar } from '../runners/avatar'
import type { OnRunnerProgress } from '../types'
import type { ServiceJob } from './orders'

/** Waits for what a service was asked for earlier; answers its address. */
export async function resumeJob(
  { service, job }: ServiceJob,
  onProgress: OnRunnerProgress,
  signal: AbortSignal,
): Promise<string> {
  const { heygen, VIDEO_SERVICES } = await loadCloud()
  if (service === 'heygen') return waitForAvatar(heygen, (job as { id: string }).id, onProgress, signal)
  return VIDEO_SERVICES[service].resume(job, onProgress)
}
