/*
 * Orders a clip from OpenAI, waits for it and hands it over as a blob with an object address. The
 * wished length and ratio are first mapped to values from the tables here; then a job is created,
 * with the start frame, if any, cropped to the clip's size. The job is asked after until it ends,
 * and its bytes are loaded by its id. The waiting half also stands alone, so a caller that kept a
 * job can pick it up without ordering again.
 */
import { serializeFormData } from '@/making/world/proxy'
import { apiBodyText, loadMedia, MissingKeyError } from '@/making/world/services'
import { askAgain } from './askAgain'
import { openai } from './openaiService'
import { POLL_MS } from './pollJob'
import { blobOf, bodyText, inMemory, type MediaResult } from './service'
import type { CloudVideoOptions, OnProgress } from './videoJob'

/**
 * Ascending order matters: soraSeconds moves on only for a strictly smaller distance, so 6, as far
 * from 4 as from 8, stays at 4.
 */
const LENGTHS = [4, 8, 12, 16, 20]
const SIZES: Readonly<Record<string, string>> = {
  '16:9': '1280x720',
  '9:16': '720x1280',
  '1:1': '1080x1080',
}
/**
 * Checked before each pause in waitFor, so the last look may come a little later. The message
 * there names ten minutes in words and must change with it.
 */
const TIMEOUT_MS = 600_000
const LEAST_BYTES = 1000

interface SoraOptions extends Pick<CloudVideoOptions, 'model' | 'duration' | 'aspectRatio' | 'onJob'> {
  /** The start frame: a data address or a web address. */
  image?: string
}

/** The nearest length that the model makes; between two the shorter. */
export const soraSeconds = (wished: number): number =>
  LENGTHS.reduce((best, length) => (Math.abs(length - wished) < Math.abs(best - wished) ? length : best))

/** The middle of a picture that fills the size. */
async function coverPicture(picture: Blob, width: number, height: number): Promise<File> {
  console.log(`[Sora] Resizing reference image to ${width}x${height}...`)
  const bitmap = await createImageBitmap(picture)
  // The larger factor makes the picture cover both sides. For 1000 × 1000 into 1280 × 720 it is
  // 1.28, so the cut is 1000 × 562.5, taken from y = 218.75.
  const scale = Math.max(width / bitmap.width, height / bitmap.height)
  const [cutWidth, cutHeight] = [width / scale, height / scale]
  const canvas = new OffscreenCanvas(width, height)
  const [x, y] = [(bitmap.width - cutWidth) / 2, (bitmap.height - cutHeight) / 2]
  canvas.getContext('2d')!.drawImage(bitmap, x, y, cutWidth, cutHeight, 0, 0, width, height)
  bitmap.close()
  const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 })
  return new File([blob], 'reference.jpg', { type: 'image/jpeg' })
}

export interface Job {
  id: string
  status: string
  progress?: number
  failure_reason?: string
}

/**
 * Without a start frame JSON goes out, with one a multipart form. It runs outside askAgain, since
 * a repeated call would order a second clip.
 */
async function submit(prompt: string, { model, image }: SoraOptions, seconds: number, size: string) {
  if (!image) return openai.post<Job>('/videos', { model, prompt, seconds, size })
  const loaded = await loadMedia(image)
  if (!loaded.ok) throw new Error(`HTTP ${loaded.status}`)
  const [width, height] = size.split('x').map(Number) as [number, number]
  const form = new FormData()
  form.append('model', model!)
  form.append('prompt', prompt)
  form.append('seconds', String(seconds))
  form.append('size', size)
  form.append('input_reference', await coverPicture(loaded.blob, width, height))
  return openai.request<Job>('/videos', { method: 'POST', formDataFields: await serializeFormData(form) })
}

/** A step whose own failure says nothing to the user. */
async function orFail<Value>(step: Promise<Value>, message: string): Promise<Value> {
  // Catches only what is thrown, such as a broken connection. An answer with a bad status passes
  // through, so the callers still check the status themselves.
  try {
    return await step
  } catch (error) {
    console.error('[Sora]', error)
    throw openai.fail(message)
  }
}

async function look(id: string): Promise<Job> {
  const answer = await orFail(openai.request<Job>(`/videos/${id}`), 'Sora Netzwerkfehler beim Statuscheck.')
  if (answer.status === 200) return answer.body
  throw openai.fail(`Sora Poll-Fehler (${answer.status}): ${bodyText(answer.body)}`, answer)
}

async function download(id: string) {
  const answer = await orFail(
    openai.request(`/videos/${id}/content?variant=video`, { responseType: 'arraybuffer' }),
    'Sora Netzwerkfehler beim Video-Download.',
  )
  if (answer.status === 200) return answer
  throw openai.fail(`Sora Download-Fehler (${answer.status}): ${apiBodyText(answer.body)}`, answer)
}

async function waitFor(created: Job, onProgress: OnProgress): Promise<Job> {
  // Counts from here, not from the job's creation, so a resumed job gets the whole time anew.
  const begin = Date.now()
  let job = created
  while (job.status !== 'completed' && job.status !== 'failed') {
    if (Date.now() - begin > TIMEOUT_MS)
      throw openai.fail('Sora Videogenerierung hat zu lange gedauert (Timeout nach 10 Minuten).')
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
    job = await askAgain(() => look(created.id))
    const waited = (Date.now() - begin) / 1000
    // Stands in while the service reports no progress or 0. It nears 80 ever more slowly: after
    // 120 s it is about 51, shown as 61. A reported 40 is shown as 44, a reported 100 as 95.
    const guess = 80 * (1 - Math.exp(-waited / 120))
    onProgress(10 + Math.round(job.progress ? 0.85 * job.progress : guess))
    console.log(`[Sora] Job ${job.id} status: ${job.status}`)
  }
  return job
}

/** Makes a clip with OpenAI's video model and loads it. */
export async function generateSoraVideo(
  prompt: string,
  options: SoraOptions,
  onProgress: OnProgress,
): Promise<MediaResult> {
  // Checked before the submit, because orFail would turn the client's MissingKeyError into a
  // message about the network.
  if (!openai.isAvailable())
    throw new MissingKeyError(
      'OpenAI',
      'Sora 2 erfordert einen OpenAI API-Key. Bitte hinterlege ihn in den Einstellungen.',
    )
  const seconds = soraSeconds(options.duration || 5)
  const size = SIZES[options.aspectRatio || '16:9'] ?? '1280x720'
  onProgress(5)
  const hasImage = Boolean(options.image)
  console.log(
    `[Sora] Creating video job (model: ${options.model}, ${seconds}s, size: ${size}, image: ${hasImage})`,
  )
  const { host } = new URL(openai.base)
  const created = await orFail(
    submit(prompt, options, seconds, size),
    `Sora Netzwerkfehler: Verbindung zu ${host} fehlgeschlagen. Prüfe deine Internetverbindung.`,
  )
  if (created.status !== 200 && created.status !== 201)
    throw openai.fail(`Sora Fehler (${created.status}): ${bodyText(created.body)}`, created)
  if (!created.body?.id) throw openai.fail('Sora returned no job')
  console.log(`[Sora] Job created: ${created.body.id}, status: ${created.body.status}`)
  options.onJob?.({ id: created.body.id, status: created.body.status })
  onProgress(10)
  return resumeSoraVideo(created.body, onProgress)
}

/** Waits for a clip that the service works on already, and loads it. */
export async function resumeSoraVideo(created: Job, onProgress: OnProgress): Promise<MediaResult> {
  const job = await waitFor(created, onProgress)
  // A failed job ends the loop in waitFor just as a finished one does, so the two are told apart
  // here, before a download is tried.
  if (job.status === 'failed')
    throw openai.failedJob(
      `Sora Videogenerierung fehlgeschlagen: ${job.failure_reason || 'Unbekannter Fehler'}`,
    )
  onProgress(95)
  console.log('[Sora] Downloading video...')
  const blob = blobOf(await askAgain(() => download(job.id)), 'video/mp4')
  // Stands before inMemory, so a clip refused for its size leaves no object address behind.
  if (blob.size < LEAST_BYTES)
    throw openai.fail(`Sora hat ein leeres Video zurückgegeben (${blob.size} bytes)`)
  onProgress(100)
  console.log(`[Sora] Video received: ${blob.size} bytes, type: ${blob.type}`)
  return inMemory(blob)
}
