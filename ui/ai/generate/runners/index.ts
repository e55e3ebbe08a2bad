import { lookUp } from '@/common/basics'
import { loadCloud, THUMBNAIL_SIZES } from '@/making/generation'
import { setUpCloudinary } from '@/ui/ai/backends'
import { withFilm } from '@/ui/ai/clipTools'
import type { Runner } from '../types'
import { runAvatarGeneration } from './avatar'
import { runImageGeneration } from './image'
import { runMusicGeneration, runSpeechGeneration } from './sound'
import { runVideoGeneration } from './video'

const runThumbnailGeneration: Runner = async ({ attachment, prompt, model, ratio, signal }, onProgress) => {
  if (!attachment) throw new Error('Kein Video ausgewählt')
  const { width, height } = THUMBNAIL_SIZES.find(({ id }) => id === ratio) ?? { width: 1280, height: 720 }
  const text = prompt.trim()
  await setUpCloudinary()
  const { cloudinary } = await loadCloud()
  const { url } = await withFilm(attachment, (film) =>
    cloudinary.generateThumbnail(film, {
      style: model ?? undefined,
      format: 'jpg',
      timestamp: 'auto',
      width,
      height,
      signal,
      ...(text && { textOverlay: { text } }),
      onProgress: ({ phase, progress }) =>
        onProgress(Math.round(phase === 'uploading' ? progress * 0.4 : 40 + progress * 0.6)),
    }),
  )
  return { type: 'image', url, downloadName: `thumbnail-${model}.jpg` }
}

const RUNNERS: Readonly<Record<string, Runner>> = {
  'ki-bild': runImageGeneration,
  'ki-video': runVideoGeneration,
  'thumbnail-tab': runThumbnailGeneration,
  'ki-tts': runSpeechGeneration,
  'ki-musik-tab': runMusicGeneration,
  'avatar-videos': runAvatarGeneration,
}

export const runnerForTool = (tool: string): Runner | undefined => lookUp(RUNNERS, tool)
