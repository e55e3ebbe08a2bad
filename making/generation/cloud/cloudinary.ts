import { apiRequest, getConfig, serializeFormData } from '@/making/world/proxy'
import { apiBodyText, loadMedia, ServiceError } from '@/making/world/services'
import { THUMBNAIL_STYLES } from '../thumbnails'
import { inMemory, type MediaResult } from './service'

const CLOUDINARY_API_BASE_URL = 'https://api.cloudinary.com'
const CLOUDINARY_DELIVERY_BASE_URL = 'https://res.cloudinary.com'
/** Less is an error page. */
const LEAST_BYTES = 500

const fail = (message: string) => new ServiceError('Cloudinary', message)
const stored = (name: string) => globalThis.localStorage?.getItem(`videoeditor_cloudinary_${name}`) ?? ''

interface Config {
  cloudName: string
  uploadPreset: string
  /** Other servers that answer in the service's place. */
  uploads: string
  delivery: string
}

/** What this page has stored, else what the application was set up with. */
export async function cloudinaryConfig(): Promise<Config> {
  const setting = (name: string) => getConfig(name).catch(() => null)
  const [cloud, preset, base] = await Promise.all(
    ['CLOUDINARY_CLOUD_NAME', 'CLOUDINARY_UPLOAD_PRESET', 'CLOUDINARY_BASE'].map(setting),
  )
  return {
    cloudName: stored('cloud') || cloud || '',
    uploadPreset: stored('preset') || preset || '',
    uploads: base || CLOUDINARY_API_BASE_URL,
    delivery: base || CLOUDINARY_DELIVERY_BASE_URL,
  }
}

interface Uploaded {
  publicId: string
  url: string
  duration: number
  width: number
  height: number
  format: string
}

/** Hands a video to the service, which makes everything else of it on demand. */
export async function uploadToCloudinary(file: File): Promise<Uploaded> {
  const { cloudName, uploadPreset, uploads } = await cloudinaryConfig()
  if (!cloudName || !uploadPreset)
    throw fail('Cloudinary nicht konfiguriert. Setze Cloud Name und Upload Preset.')
  const form = new FormData()
  form.append('file', file)
  form.append('upload_preset', uploadPreset)
  form.append('resource_type', 'video')
  const { status, body, transportError } = await apiRequest<Record<string, unknown>>({
    url: `${uploads}/v1_1/${cloudName}/video/upload`,
    method: 'POST',
    formDataFields: await serializeFormData(form),
  })
  if (transportError) throw fail('Cloudinary Upload fehlgeschlagen (Netzwerkfehler)')
  if (status < 200 || status > 299) {
    const told = (body as { error?: { message?: string } } | null)?.error?.message
    throw fail(told || `Cloudinary Upload Fehler (${status})`)
  }
  const answer = typeof body === 'string' ? JSON.parse(apiBodyText(body)) : body
  return {
    publicId: String(answer.public_id),
    url: String(answer.secure_url ?? ''),
    duration: Number(answer.duration) || 0,
    width: Number(answer.width) || 0,
    height: Number(answer.height) || 0,
    format: String(answer.format ?? 'mp4'),
  }
}

export interface CompressionSettings {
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

export interface ThumbnailSettings {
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

/** Where the service delivers a picture out of a video. */
export function cloudinaryThumbnailUrl(place: Place, publicId: string, settings: ThumbnailSettings): string {
  const { timestamp = 'auto', width = 1280, height = 720, crop = 'fill', gravity = 'auto' } = settings
  const { quality = 'auto:best', effects = [], textOverlay: over, border, format = 'jpg' } = settings
  const changes = [
    `so_${timestamp}`,
    `c_${crop},g_${gravity},w_${width},h_${height}`,
    `q_${quality}`,
    ...effects.map((effect) => `e_${effect}`),
    ...(over
      ? [
          [
            `l_text:${over.font ?? 'Arial'}_${over.size ?? 48}_${over.weight ?? 'bold'}:${overlayText(over.text)}`,
            `co_${(over.color ?? '#ffffff').replace('#', 'rgb:')}`,
            `g_${over.gravity ?? 'south'}`,
            `y_${over.y ?? 40}`,
          ].join(','),
        ]
      : []),
    ...(border ? [`bo_${border}`] : []),
  ]
  return addressOf(place, publicId, changes, format)
}

type Phase = 'uploading' | 'compressing' | 'generating' | 'downloading' | 'done'

interface Waiting {
  onProgress?: (progress: { phase: Phase; progress: number }) => void
  signal?: AbortSignal
}

interface Wait extends Waiting {
  phase: 'compressing' | 'generating'
  attempts: number
  everyMs: number
  failure: string
}

/** What is made on demand takes a while; only a successful answer of some size is a result. */
async function whenMade(address: string, { phase, attempts, everyMs, failure, onProgress, signal }: Wait) {
  onProgress?.({ phase: 'downloading', progress: 0 })
  for (let attempt = 0; attempt < attempts; attempt++) {
    signal?.throwIfAborted()
    const answer = await loadMedia(address).catch(() => null)
    if (answer?.ok && answer.blob.size > LEAST_BYTES) return answer.blob
    await new Promise((resolve) => setTimeout(resolve, everyMs))
    onProgress?.({ phase, progress: Math.min(90, (attempt / attempts) * 100) })
  }
  throw fail(failure)
}

const chosen = (options: CompressionSettings, preset: CompressionSettings): CompressionSettings => ({
  quality: options.quality ?? preset.quality ?? 'auto:good',
  maxWidth: options.maxWidth ?? preset.maxWidth,
  maxHeight: options.maxHeight ?? preset.maxHeight,
  codec: options.codec ?? preset.codec,
  bitrate: options.bitrate ?? preset.bitrate,
  fps: options.fps ?? preset.fps,
  format: options.format ?? 'mp4',
})

/** Makes a smaller copy of a video. */
export async function compressVideo(
  file: File,
  options: CompressionSettings & Waiting & { preset?: string } = {},
): Promise<
  MediaResult & { compressUrl: string; originalSize: number; compressedSize: number; savings: number }
> {
  const { onProgress, signal, preset = 'custom' } = options
  onProgress?.({ phase: 'uploading', progress: 0 })
  const { publicId } = await uploadToCloudinary(file)
  onProgress?.({ phase: 'compressing', progress: 0 })
  const settings = chosen(options, COMPRESSION_PRESETS[preset] ?? {})
  const compressUrl = cloudinaryCompressUrl(await cloudinaryConfig(), publicId, settings)
  const blob = await whenMade(compressUrl, {
    onProgress,
    signal,
    phase: 'compressing',
    attempts: 40,
    everyMs: 3000,
    failure: 'Cloudinary Video-Komprimierung fehlgeschlagen oder Timeout',
  })
  onProgress?.({ phase: 'done', progress: 100 })
  const savings = file.size > 0 ? Math.round((1 - blob.size / file.size) * 100) : 0
  return { ...inMemory(blob), compressUrl, originalSize: file.size, compressedSize: blob.size, savings }
}

/** Takes a good picture out of a video, with a look and a text. */
export async function generateThumbnail(
  file: File,
  options: ThumbnailSettings & Waiting & { style?: string } = {},
): Promise<MediaResult & { thumbnailUrl: string; width: number; height: number }> {
  const { onProgress, signal, style, width = 1280, height = 720 } = options
  onProgress?.({ phase: 'uploading', progress: 0 })
  const { publicId } = await uploadToCloudinary(file)
  onProgress?.({ phase: 'generating', progress: 0 })
  const look = THUMBNAIL_STYLES.find(({ id }) => id === style)?.effects ?? []
  const settings = { ...options, effects: [...look, ...(options.effects ?? [])] }
  const thumbnailUrl = cloudinaryThumbnailUrl(await cloudinaryConfig(), publicId, settings)
  const blob = await whenMade(thumbnailUrl, {
    onProgress,
    signal,
    phase: 'generating',
    attempts: 20,
    everyMs: 2000,
    failure: 'Cloudinary Thumbnail-Generierung fehlgeschlagen oder Timeout',
  })
  onProgress?.({ phase: 'done', progress: 100 })
  return { ...inMemory(blob), thumbnailUrl, width, height }
}
