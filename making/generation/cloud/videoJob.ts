import { POLL_MS, pollJob } from './pollJob'

export type OnProgress = (percent: number) => void

/** What the cloud's video models are told; each takes what it knows. */
export interface CloudVideoOptions {
  /** The start frame: a web address or a data address. */
  imageUrl?: string
  /** In seconds. */
  duration?: number
  /** As width:height. */
  aspectRatio?: string
  seed?: number
  resolution?: string
  model?: string
  mode?: string
  maxPollSeconds?: number
  /** Gets the job as soon as the service has it: it can be asked about later too. */
  onJob?: (job: object) => void
}

interface VideoService<Name extends string, Job extends { id: string }> {
  submit(prompt: string, options: CloudVideoOptions): Promise<Job>
  /** The finished video's address, once there is one. */
  look(job: Job, index: number, onProgress: OnProgress): Promise<string | undefined>
  /** How the service calls a job's id. */
  idName: Name
  pollSeconds: number
  timedOut(minutes: number): Error
}

/**
 * Submits a shot, waits, and answers where the service keeps it. `resume` waits for a job of before; a callback that
 * throws ends the wait.
 */
export function videoClient<Name extends string, Job extends { id: string }>(
  service: VideoService<Name, Job>,
) {
  const wait = (job: Job, onProgress: OnProgress, seconds = service.pollSeconds) =>
    pollJob({
      look: (index) => service.look(job, index, onProgress),
      looks: Math.max(1, Math.ceil((seconds * 1000) / POLL_MS)),
      timedOut: () => service.timedOut(Math.round(seconds / 60)),
    })
  async function make(prompt: string, options: CloudVideoOptions = {}, onProgress: OnProgress = () => {}) {
    const job = await service.submit(prompt, options)
    options.onJob?.(job)
    onProgress(5)
    const outputUrl = await wait(job, onProgress, options.maxPollSeconds || undefined)
    return { outputUrl, [service.idName]: job.id } as { outputUrl: string } & Record<Name, string>
  }
  const resume = (job: object, onProgress: OnProgress) => wait(job as Job, onProgress)
  return Object.assign(make, { resume })
}
