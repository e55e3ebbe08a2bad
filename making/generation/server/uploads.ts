/*
 * Puts images, recordings and clips into the input folder of the ComfyUI server and answers the
 * name under which the server stored them. The kind picks a default type, a filename prefix and
 * the words for the error message. Each upload is tried once more if the server was away. Outside
 * a job the image and video servers may differ, and then the file is sent to both.
 */
import { bytesOf } from '@/common/media'
import type { StageListener } from '../lane'
import { comfyBaseUrlFor, isBaseHeld, withComfyBase } from './bases'
import { comfyRequest, REQUEST_TIMEOUTS_MS, reached } from './request'
import { retryAfterServerBack } from './waitForServer'

export interface MediaData {
  base64: string
  mimeType?: string
}

interface UploadKind {
  mime: string
  prefix: string
  what: string
}

/**
 * The const assertion keeps the keys literal, so the kind parameter accepts just these names.
 */
const UPLOADS = {
  image: { mime: 'image/png', prefix: 'zq_ref', what: 'das Startbild' },
  audio: { mime: 'audio/mpeg', prefix: 'zq_voice', what: 'die Aufnahme' },
  voiceSample: { mime: 'audio/wav', prefix: 'zq_voiceref', what: 'die Stimmprobe' },
  motion: { mime: 'video/mp4', prefix: 'zq_motion', what: 'die Vorlage' },
  layout: { mime: 'video/mp4', prefix: 'zq_layout', what: 'die 3D-Skizze' },
  clip: { mime: 'video/webm', prefix: 'zq_clip', what: 'den Clip' },
  upscaleSource: { mime: 'video/mp4', prefix: 'zq_upsrc', what: 'den Clip' },
} as const satisfies Record<string, UploadKind>

/**
 * Subtypes whose file extension differs; others serve as the extension themselves.
 */
const EXTENSIONS: Readonly<Record<string, string>> = { jpeg: 'jpg', mpeg: 'mp3' }

async function uploadInputFile(
  { base64, mimeType }: MediaData,
  { mime, prefix, what }: UploadKind,
): Promise<string> {
  const contentType = mimeType || mime
  // Parameters are cut off: 'video/webm;codecs=vp9' gives 'webm'. A type without a slash falls
  // back to the subtype of the kind's default.
  const subtype = (contentType.split('/')[1] || mime.split('/')[1]!).replace(/;.*$/, '')
  // A voice recording of type 'audio/mpeg' becomes zq_voice_<milliseconds>.mp3.
  const filename = `${prefix}_${Date.now()}.${EXTENSIONS[subtype] ?? subtype}`
  const answer = reached(
    await comfyRequest<{ name?: string; subfolder?: string } | null>(
      '/upload/image',
      {
        method: 'POST',
        formDataFields: [
          { field: 'image', value: bytesOf(base64), filename, contentType },
          { field: 'type', value: 'input' },
          { field: 'overwrite', value: 'false' },
        ],
      },
      REQUEST_TIMEOUTS_MS.submit,
    ),
  )
  if (answer.status !== 200) throw new Error(`ComfyUI hat ${what} abgelehnt (${answer.status}).`)
  // The name comes from the answer and not from filename, because with overwrite off the server
  // may store the file under another one.
  const { name, subfolder } = answer.body ?? {}
  if (!name) throw new Error('ComfyUI: kein Dateiname in der Upload-Antwort.')
  return subfolder ? `${subfolder}/${name}` : name
}

interface UploadOptions {
  onEvent?: StageListener
}

export async function uploadToServers(
  file: MediaData,
  kind: keyof typeof UPLOADS,
  { onEvent }: UploadOptions = {},
): Promise<string> {
  // Looks up the active server when it runs, not here, so the same closure can serve under
  // different bases.
  const upload = () => retryAfterServerBack(() => uploadInputFile(file, UPLOADS[kind]), onEvent)
  // Within a job it is clear which server; otherwise either of them may draw with it.
  if (isBaseHeld() || (await comfyBaseUrlFor('image')) === (await comfyBaseUrlFor('video'))) return upload()
  const name = await withComfyBase('image', { onEvent }, upload)
  await withComfyBase('video', { onEvent }, upload)
  return name
}

/**
 * Takes a partial file so that missing data raises here, before a request is made.
 */
export async function uploadImage(file: Partial<MediaData>, options?: UploadOptions): Promise<string> {
  if (!file?.base64) throw new Error('ComfyUI-Upload: kein Bild übergeben.')
  return uploadToServers(file as MediaData, 'image', options)
}

/**
 * The same check for a recording, with its own message and the 'audio' kind.
 */
export async function uploadAudio(file: Partial<MediaData>, options?: UploadOptions): Promise<string> {
  if (!file?.base64) throw new Error('ComfyUI-Upload: keine Aufnahme übergeben.')
  return uploadToServers(file as MediaData, 'audio', options)
}
