import { isOnDisk, type Sendable } from '@/making/world/media'
import { apiRequest, fileField, getConfig } from '@/making/world/proxy'
import { loadMedia, ServiceError } from '@/making/world/services'
import { THUMBNAIL_STYLES } from '../thumbnails'
import { askAgain } from './askAgain'
import { fittingClip } from './compressClip'
import { inMemory, type MediaResult, withDefaults } from './service'

const CLOUDINARY_API_BASE_URL = 'https://api.cloudinary.com'
const CLOUDINARY_DELIVERY_BASE_URL = 'https://res.cloudinary.com'
/** Less is an error page. */
const LEAST_BYTES = 500

/** Too many requests, or still at work. */
const IS_BEING_MADE = [420, 423, 429]

const fail = (message: string, status?: number) => new ServiceError('Cloudinary', message, status)
const NOT_SET_UP =
  'Cloudinary nimmt nichts an. Prüfe Cloud-Name und Upload-Preset in den Einstellungen unter „API-Schlüssel“: Es muss für Uploads ohne Signatur freigegeben sein.'
const stored = (name: string) => globalThis.localStorage?.getItem(`videoeditor_cloudinary_${name}`) ?? ''

/** What this page has stored, else what the application was set up with. */
export async function cloudinaryConfig() {
  const setting = (name: string) => getConfig(name).catch(() => null)
  const [cloud, preset, base] = await Promise.all(
    ['CLOUDINARY_CLOUD_NAME', 'CLOUDINARY_UPLOAD_PRESET', 'CLOUDINARY_BASE'].map(setting),
  )
  return {
    cloudName: stored('cloud') || cloud || '',
    uploadPreset: stored('preset') || preset || '',
    // Other servers that answer in the service's place.
    uploads: base || CLOUDINARY_API_BASE_URL,
    delivery: base || CLOUDINARY_DELIVERY_BASE_URL,
  }
}
type Config = Awaited<ReturnType<typeof cloudinaryConfig>>

interface Sending {
  /** Percent. */
  onSent?: (percent: number) => void
  signal?: AbortSignal
}

/** The service takes no larger requests. */
const PIECE_BYTES = 64 * 1024 ** 2

/** A stretch of a file; of one on the disk it is only named. */
const stretchOf = (file: Sendable, from: number, to: number) =>
  isOnDisk(file) ? { path: file.path, range: { from, to } } : file.slice(from, to)

/** Hands a video to the service, which makes everything else of it on demand. */
async function uploadToCloudinary(file: Sendable, { onSent, signal }: Sending = {}) {
  const { cloudName, uploadPreset, uploads } = await cloudinaryConfig()
  if (!cloudName || !uploadPreset)
    throw fail('Cloudinary nicht konfiguriert. Setze Cloud Name und Upload Preset.')
  const { size } = file
  const upload = crypto.randomUUID()

  async function send(from: number) {
    const to = Math.min(size, from + PIECE_BYTES)
    const isPart = size > PIECE_BYTES
    const { status, body, transportError } = await apiRequest<Record<string, unknown>>(
      {
        url: `${uploads}/v1_1/${cloudName}/video/upload`,
        method: 'POST',
        ...(isPart && {
          headers: { 'X-Unique-Upload-Id': upload, 'Content-Range': `bytes ${from}-${to - 1}/${size}` },
        }),
        formDataFields: [
          await fileField('file', stretchOf(file, from, to), file.name, file.type),
          { field: 'upload_preset', value: uploadPreset },
          { field: 'resource_type', value: 'video' },
        ],
      },
      { signal, onSent: ({ sent, total }) => onSent?.((100 * (from + (to - from) * (sent / total))) / size) },
    )
    if (transportError) throw fail('Cloudinary Upload fehlgeschlagen (Netzwerkfehler)', status)
    if (status < 200 || status > 299) {
      const told = (body as { error?: { message?: string } } | null)?.error?.message
      if (status === 401 || /preset/i.test(told ?? '')) throw fail(NOT_SET_UP)
      // A refusal says itself what is wrong; what passes is tried again.
      const isPassing = IS_BEING_MADE.includes(status) || status >= 500
      throw fail(told || `Cloudinary Upload Fehler (${status})`, isPassing ? Math.max(429, status) : 0)
    }
    return body
  }

  let answer = await send(0)
  for (let from = PIECE_BYTES; from < size; from += PIECE_BYTES) answer = await askAgain(() => send(from))
  if (!answer.public_id) throw fail('Cloudinary hat das Video nicht angenommen.')
  return {
    publicId: String(answer.public_id),
    url: String(answer.secure_url ?? ''),
    duration: Number(answer.duration) || 0,
    width: Number(answer.width) || 0,
    height: Number(answer.height) || 0,
    format: String(answer.format ?? 'mp4'),
  }
}

interface CompressionSettings {
  quality?: string | null
  maxWidth?: number | null
  maxHeight?: number | null
  codec?: string | null
  bitrate?: string | null
  fps?: number | null
  audioCodec?: string | null
  format?: string
}

const limits = (quality: string, maxWidth: number, maxHeight: number, fps?: number, bitrate?: string) => ({
  quality,
  maxWidth,
  maxHeight,
  codec: 'h264',
  fps,
  bitrate,
})

export const COMPRESSION_PRESETS: Readonly<Record<string, CompressionSettings>> = {
  'web-optimal': limits('auto:good', 1920, 1080),
  'social-media': limits('auto:good', 1080, 1920, 30),
  email: limits('auto:eco', 854, 480, 24, '1m'),
  'max-compress': limits('auto:low', 640, 360, 24, '500k'),
  'high-quality': limits('auto:best', 3840, 2160),
  custom: {},
}

type Place = Pick<Config, 'cloudName' | 'delivery'>

function addressOf({ cloudName, delivery }: Place, publicId: string, changes: string[], format: string) {
  if (!cloudName) throw fail('Cloudinary Cloud Name nicht konfiguriert')
  return `${delivery}/${cloudName}/video/upload/${changes.join('/')}/${publicId}.${format}`
}

/** Where the service delivers a smaller copy of a video. */
export function cloudinaryCompressUrl(place: Place, publicId: string, settings: CompressionSettings): string {
  const { maxWidth, maxHeight, codec, bitrate, fps, audioCodec, format = 'mp4' } = settings
  const size = [
    ...(maxWidth && maxHeight ? [`c_limit,w_${maxWidth},h_${maxHeight}`] : []),
    ...(maxWidth && !maxHeight ? [`c_scale,w_${maxWidth}`] : []),
    ...(maxHeight && !maxWidth ? [`c_scale,h_${maxHeight}`] : []),
  ]
  const changes = [
    `q_${settings.quality || 'auto:good'}`,
    ...size,
    ...(codec ? [`vc_${codec}`] : []),
    ...(bitrate ? [`br_${bitrate}`] : []),
    ...(fps ? [`fps_${fps}`] : []),
    ...(audioCodec ? [`ac_${audioCodec}`] : []),
    'fl_strip_profile',
  ]
  return addressOf(place, publicId, changes, format)
}

interface ThumbnailSettings {
  timestamp?: 'auto' | number
  width?: number
  height?: number
  crop?: string
  gravity?: string
  quality?: string
  effects?: readonly string[]
  textOverlay?: {
    text: string
    font?: string
    size?: number
    weight?: string
    color?: string
    gravity?: string
    y?: number
  }
  border?: string
  format?: string
}

/** A comma or a slash would end the text; the service wants them written twice over. */
const overlayText = (text: string) => encodeURIComponent(text).replace(/%(2C|2F)/g, '%25$1')

/** Of a letter's height, as bold ones are at most. */
const LETTER_WIDTH = 0.65
const TEXT_MARGIN = 40

/** The text at the foot of a picture; one that is longer than the picture is wide has several lines. */
function textLayer(over: NonNullable<ThumbnailSettings['textOverlay']>, width: number): string {
  const { text, size = 48, color = '#ffffff' } = over
  const room = width - 2 * TEXT_MARGIN
  const isLong = LETTER_WIDTH * size * text.length > room
  const font = `${over.font ?? 'Arial'}_${size}_${over.weight ?? 'bold'}${isLong ? '_center' : ''}`
  return [
    `l_text:${font}:${overlayText(text)}`,
    `co_${color.replace('#', 'rgb:')}`,
    ...(isLong ? ['c_fit', `w_${room}`] : []),
    `g_${over.gravity ?? 'south'}`,
    `y_${over.y ?? TEXT_MARGIN}`,
  ].join(',')
}

/** Where the service delivers a picture out of a video. */
export function cloudinaryThumbnailUrl(place: Place, publicId: string, settings: ThumbnailSettings): string {
  const { timestamp = 'auto', width = 1280, height = 720, crop = 'fill', gravity = 'auto' } = settings
  const { quality = 'auto:best', effects = [], textOverlay: over, border, format = 'jpg' } = settings
  const changes = [
    `so_${timestamp}`,
    `c_${crop},g_${gravity},w_${width},h_${height}`,
    `q_${quality}`,
    ...effects.map((effect) => `e_${effect}`),
    ...(over ? [textLayer(over, width)] : []),
    ...(border ? [`bo_${border}`] : []),
  ]
  return addressOf(place, publicId, changes, format)
}

type Phase = 'uploading' | 'compressing' | 'generating' | 'downloading' | 'done'

interface Waiting {
  onProgress?: (progress: { phase: Phase; progress: number }) => void
  signal?: AbortSignal
}

interface Wait<Made> extends Waiting {
  phase: 'compressing' | 'generating'
  attempts: number
  everyMs: number
  failure: string
  /** Answers what is there, with its size; only one of some bytes is a result. */
  look: () => Promise<(Made & { size: number }) | null>
}

/** What is made on demand takes a while. */
async function whenMade<Made>(wait: Wait<Made>): Promise<Made & { size: number }> {
  const { phase, attempts, everyMs, failure, look, onProgress, signal } = wait
  onProgress?.({ phase: 'downloading', progress: 0 })
  for (let attempt = 0; attempt < attempts; attempt++) {
    signal?.throwIfAborted()
    const made = await look()
    if (made && made.size > LEAST_BYTES) return made
    await new Promise((resolve) => setTimeout(resolve, everyMs))
    onProgress?.({ phase, progress: Math.min(90, (attempt / attempts) * 100) })
  }
  throw fail(failure)
}

function notYet(status: number | string, told?: string): null {
  if (typeof status === 'string' || status >= 500 || IS_BEING_MADE.includes(status)) return null
  throw fail(told || `Cloudinary gibt das Ergebnis nicht heraus (${status}). Versuche es später noch einmal.`)
}

/** The size of a finished film, by its first bytes: it may be too large for the page. */
async function sizeOfFilm(url: string, signal?: AbortSignal): Promise<{ size: number } | null> {
  const headers = { Range: `bytes=0-${2 * LEAST_BYTES}` }
  const {
    status,
    headers: told,
    body,
  } = await apiRequest<Uint8Array>({ url, headers, responseType: 'arraybuffer' }, { signal })
  if (status !== 200 && status !== 206) return notYet(status, told['x-cld-error'])
  const whole = Number(/\/(\d+)$/.exec(told['content-range'] ?? '')?.[1])
  return { size: whole || body.length }
}

/** The limits lie down: an upright film would keep a third of its pixels. */
const turned = ({ maxWidth, maxHeight, ...preset }: CompressionSettings): CompressionSettings =>
  maxWidth && maxHeight
    ? { ...preset, maxWidth: Math.min(maxWidth, maxHeight), maxHeight: Math.max(maxWidth, maxHeight) }
    : { ...preset, maxWidth, maxHeight }

function upload(file: Sendable, { onProgress, signal }: Waiting) {
  onProgress?.({ phase: 'uploading', progress: 0 })
  const onSent = (progress: number) => {
    // Some news may still be on its way when it is stopped.
    if (!signal?.aborted) onProgress?.({ phase: 'uploading', progress })
  }
  return uploadToCloudinary(file, { onSent, signal })
}

/** The service changes no larger films on demand. */
export const LARGEST_FILM = 100 * 1024 ** 2
const USUAL_LOOKS = 40
/** A long film takes its time: one more look for so many bytes. */
const BYTES_PER_LOOK = 8 * 1024 ** 2

/** Where the service has a smaller film, with what that saves in percent. */
export async function compressVideo(
  file: Sendable,
  options: CompressionSettings & Waiting & { preset?: string; isUpright?: boolean } = {},
) {
  const { onProgress, signal, preset = 'custom', isUpright } = options
  if (file.size > LARGEST_FILM)
    throw fail('Cloudinary komprimiert nur Dateien bis 100 MB. Nimm einen kürzeren Clip.')
  const { publicId } = await upload(file, options)
  onProgress?.({ phase: 'compressing', progress: 0 })
  const usual = COMPRESSION_PRESETS[preset] ?? {}
  const { audioCodec: _, ...settings } = withDefaults(isUpright ? turned(usual) : usual, options)
  const url = cloudinaryCompressUrl(await cloudinaryConfig(), publicId, settings)
  const { size } = await whenMade({
    onProgress,
    signal,
    phase: 'compressing',
    attempts: USUAL_LOOKS + Math.floor(file.size / BYTES_PER_LOOK),
    everyMs: 3000,
    failure: 'Cloudinary Video-Komprimierung fehlgeschlagen oder Timeout',
    look: () => sizeOfFilm(url, signal),
  })
  onProgress?.({ phase: 'done', progress: 100 })
  const savings = file.size > 0 ? Math.round((1 - size / file.size) * 100) : 0
  return { url, originalSize: file.size, compressedSize: size, savings }
}

/** Takes a good picture out of a video, with a look and a text. */
export async function generateThumbnail(
  file: Sendable,
  options: ThumbnailSettings & Waiting & { style?: string } = {},
): Promise<MediaResult & { thumbnailUrl: string; width: number; height: number }> {
  const { onProgress, signal, style, width = 1280, height = 720 } = options
  const most = { purpose: 'Cloudinary', limit: LARGEST_FILM }
  const { publicId } = await upload(await fittingClip(file, most, () => signal?.throwIfAborted()), options)
  onProgress?.({ phase: 'generating', progress: 0 })
  const look = THUMBNAIL_STYLES.find(({ id }) => id === style)?.effects ?? []
  const settings = { ...options, effects: [...look, ...(options.effects ?? [])] }
  const thumbnailUrl = cloudinaryThumbnailUrl(await cloudinaryConfig(), publicId, settings)
  const { blob } = await whenMade({
    onProgress,
    signal,
    phase: 'generating',
    attempts: 20,
    everyMs: 2000,
    failure: 'Cloudinary Thumbnail-Generierung fehlgeschlagen oder Timeout',
    async look() {
      const loaded = await loadMedia(thumbnailUrl)
      return loaded.ok ? { blob: loaded.blob, size: loaded.blob.size } : notYet(loaded.status)
    },
  })
  onProgress?.({ phase: 'done', progress: 100 })
  return { ...inMemory(blob), thumbnailUrl, width, height }
}
