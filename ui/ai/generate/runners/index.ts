import { loadCloud, THUMBNAIL_SIZES } from '@/making/generation'
import { setUpCloudinary } from '@/ui/ai/backends'
import type { Runner } from '../types'
import { runImageGeneration } from './image'
import { runMusicGeneration, runSpeechGeneration } from './sound'
import { runVideoGeneration } from './video'

const runThumbnailGeneration: Runner = async ({ attachment, prompt, model, ratio, signal }, onProgress) => {
  if (!attachment) throw new Error('Kein Video ausgewählt')
  const { width, height } = THUMBNAIL_SIZES.find(({ id }) => id === ratio) ?? { width: 1280, height: 720 }
  const text = prompt.trim()
  await setUpCloudinary()
  const { cloudinary } = await loadCloud()
  const { url } = await cloudinary.generateThumbnail(attachment.file, {
    style: model ?? undefined,
    format: 'jpg',
    timestamp: 'auto',
    width,
    height,
    signal,
    ...(text && { textOverlay: { text } }),
    onProgress: ({ phase, progress }) =>
      onProgress(Math.round(phase === 'uploading' ? progress * 0.4 : 40 + progress * 0.6)),
  })
  return { type: 'image', url, downloadName: `thumbnail-${model}.jpg` }
}

const runAvatarGeneration: Runner = async ({ prompt, signal }, onProgress) => {
  const { heygen } = await loadCloud()
  if (!heygen.isHeyGenAvailable())
    throw new Error(
      'Der HeyGen-API-Key ist nicht konfiguriert (HEYGEN_API_KEY). Trage ihn in den Einstellungen ein.',
    )
  const { videoId } = await heygen.createAvatarVideo({ text: prompt })
  if (!videoId) throw new Error('HeyGen hat keine Video-ID zurückgegeben.')
  onProgress(5)
  const video = await heygen.pollHeyGenVideo(videoId, {
    signal,
    onProgress: ({ attempt, maxAttempts }) =>
      onProgress(Math.min(95, 5 + Math.round((attempt / maxAttempts) * 90))),
  })
  if (video.status === 'failed') throw new Error(video.error?.message || 'HeyGen-Rendering fehlgeschlagen.')
  const url = video.video_url || video.url
  if (!url) throw new Error('HeyGen lieferte keine Video-URL.')
  onProgress(100)
  return { type: 'video', url }
}

const RUNNERS: Readonly<Record<string, Runner>> = {
  'ki-bild': runImageGeneration,
  'ki-video': runVideoGeneration,
  'thumbnail-tab': runThumbnailGeneration,
  'ki-tts': runSpeechGeneration,
  'ki-musik-tab': runMusicGeneration,
  'avatar-videos': runAvatarGeneration,
}

export const runnerForTool = (tool: string): Runner | undefined =>
  Object.hasOwn(RUNNERS, tool) ? RUNNERS[tool] : undefined
