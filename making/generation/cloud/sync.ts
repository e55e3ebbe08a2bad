/*
 * Makes the mouths in a video follow another recording by way of Sync.so. The clip is brought
 * under a size limit and uploaded with the audio in one form; the job is then looked at in steps
 * until it names an address, from which the result is loaded. Ordering and waiting are two
 * separate halves handed to orderedOnce and joined only by the job's id, so the waiting half needs
 * neither file.
 */
import type { Sendable } from '@/making/world/media'
import { serializeFormData } from '@/making/world/proxy'
import { apiBodyText } from '@/making/world/services'
import { compressClip, MEBIBYTE, megabytes } from './compressClip'
import { fileMark, type Order, orderedOnce } from './orderedOnce'
import { pollJob } from './pollJob'
import { cloudService, inMemory, type MediaResult } from './service'

/** A larger video is made smaller first. */
export const SYNC_DIRECT_LIMIT = 18 * MEBIBYTE
/**
 * Compression aims at 18 MiB, but a result of up to 20 is still sent. The message in smallEnough
 * names this figure in words.
 */
const LARGEST = 20 * MEBIBYTE
/**
 * With the patience below this makes 300,000 / 10,000 = 30 looks.
 */
const POLL_MS = 10_000
const PATIENCE_MS = 5 * 60_000

const sync = cloudService({
  service: 'sync',
  label: 'Sync.so',
  base: 'https://api.sync.so/v2',
  noKey: 'Sync.so API-Key erforderlich. Bitte in den Einstellungen hinterlegen.',
})
export const isSyncAvailable = sync.isAvailable

interface LipSyncJob {
  id: string
  status: string
  error?: string
  outputUrl?: string
}

interface LipSyncOptions extends Pick<Order<MediaResult>, 'take'> {
  model?: string
  syncMode?: string
  signal?: AbortSignal
}

export async function createLipSyncJob(
  video: Blob,
  audio: Blob,
  options: LipSyncOptions = {},
): Promise<LipSyncJob> {
  const { model = 'lipsync-2', syncMode = 'cut_off' } = options
  console.log(
    `[Sync] Uploading via multipart (model: ${model}, video: ${megabytes(video.size)}MB, audio: ${megabytes(audio.size)}MB)`,
  )
  const form = new FormData()
  form.append('model', model)
  form.append('video', video, 'input.mp4')
  form.append('audio', audio, 'input.wav')
  // The default mode is not sent; another goes as JSON text, since a form field holds no object.
  if (syncMode !== 'cut_off') form.append('options', JSON.stringify({ sync_mode: syncMode }))
  const answer = await sync.request<LipSyncJob & { message?: string }>('/generate', {
    method: 'POST',
    formDataFields: await serializeFormData(form),
  })
  if ([200, 201].includes(answer.status)) return answer.body
  console.error(`[Sync] API error response (${answer.status}):`, answer.body)
  throw sync.fail(answer.body?.message || answer.body?.error || `Sync.so Fehler (${answer.status})`, answer)
}

export async function pollLipSyncJob(id: string): Promise<LipSyncJob> {
  const answer = await sync.request<LipSyncJob>(`/generate/${id}`)
  if (answer.status === 200) return answer.body
  throw sync.fail(`Sync.so Poll-Fehler (${answer.status}): ${apiBodyText(answer.body)}`, answer)
}

async function smallEnough(video: Sendable, onProgress: (percent: number) => void): Promise<Blob> {
  const compression = { purpose: 'lip sync', limit: SYNC_DIRECT_LIMIT }
  const small = await compressClip(video, compression, onProgress)
  if (small.size <= LARGEST) return small
  throw sync.fail(
    `Video ist nach Komprimierung noch ${megabytes(small.size)}MB groß. Bitte verwende ein kürzeres oder niedrig aufgelöstes Video (max. 20MB).`,
  )
}

/** Draws the mouths of a video anew, so that they say another recording. */
export async function lipSyncVideo(
  video: Sendable,
  audio: Blob,
  options: LipSyncOptions = {},
  onProgress: (percent: number) => void = () => {},
): Promise<MediaResult & { outputUrl: string }> {
  onProgress(1)
  // Handed over, not called here: whether it runs is up to orderedOnce. idIn throws where the
  // answer has no id, so there is no waiting for a job that cannot be named.
  async function order() {
    const small = await smallEnough(video, onProgress)
    onProgress(30)
    const { id, status } = await createLipSyncJob(small, audio, options)
    console.log(`[Sync] Job created: ${id}, status: ${status}`)
    return sync.idIn(id)
  }
  return orderedOnce({
    request: ['sync', await fileMark(video), await fileMark(audio), options.syncMode],
    order,
    wait: (id) => waitForLipSync(id, options, onProgress),
    take: options.take,
  })
}

async function waitForLipSync(
  id: string,
  { signal }: LipSyncOptions,
  onProgress: (percent: number) => void,
): Promise<MediaResult & { outputUrl: string }> {
  onProgress(35)
  const begin = Date.now()
  const outputUrl = await pollJob({
    everyMs: POLL_MS,
    looks: PATIENCE_MS / POLL_MS,
    timedOut: () => sync.fail('Lip-Sync hat zu lange gedauert (Timeout nach 5 Minuten).'),
    async look() {
      // An abort is noticed at the next look, before another request goes out; it does not break
      // off one under way.
      signal?.throwIfAborted()
      const job = await pollLipSyncJob(id)
      // A guess from the time alone: after 90 s, 55 × 0.63 is about 35, shown as 70. It cannot
      // pass 90, so the 95 that follows is still a step forward.
      onProgress(35 + Math.round(55 * (1 - Math.exp(-(Date.now() - begin) / 90_000))))
      if (job.status === 'FAILED')
        throw sync.failedJob(`Lip-Sync fehlgeschlagen: ${job.error || 'Unbekannter Fehler'}`)
      if (job.status === 'REJECTED')
        throw sync.failedJob('Lip-Sync wurde abgelehnt. Bitte prüfe die Eingabedateien.')
      // Any other status gives undefined, as there is no result yet. A finished job without a
      // usable address throws in addressIn.
      return job.status === 'COMPLETED' ? sync.addressIn(job.outputUrl) : undefined
    },
  })
  onProgress(95)
  const blob = await sync.download(outputUrl, (status) => `Lip-Sync Download-Fehler (${status})`)
  onProgress(100)
  // The url belongs to the copy in memory, outputUrl is where the service keeps its own.
  return { ...inMemory(blob), outputUrl }
}
