import { loadCloud } from '@/making/generation'
import { JobFailedError } from '@/making/world/services'
import type { OnRunnerProgress, Runner } from '../types'

type HeyGen = Awaited<ReturnType<typeof loadCloud>>['heygen']

export async function waitForAvatar(
  heygen: HeyGen,
  videoId: string,
  onProgress: OnRunnerProgress,
  signal?: AbortSignal,
): Promise<string> {
  const video = await heygen.pollHeyGenVideo(videoId, {
    signal,
    onProgress: ({ attempt, maxAttempts }) =>
      onProgress(Math.min(95, 5 + Math.round((attempt / maxAttempts) * 90))),
  })
  if (video.status === 'failed')
    throw new JobFailedError('HeyGen', video.error?.message || 'HeyGen-Rendering fehlgeschlagen.')
  const url = video.video_url || video.url
  if (!url) throw new Error('HeyGen lieferte keine Video-URL.')
  return url
}

export const runAvatarGeneration: Runner = async ({ prompt, signal, onOrdered }, onProgress) => {
  const { heygen } = await loadCloud()
  if (!heygen.isHeyGenAvailable())
    throw new Error(
      'Für sprechende Figuren fehlt der Schlüssel von HeyGen: Trage ihn in den Einstellungen unter „API-Schlüssel“ ein.',
    )
  const { videoId } = await heygen.createAvatarVideo({ text: prompt })
  if (!videoId) throw new Error('HeyGen hat keine Video-ID zurückgegeben.')
  onOrdered?.({ service: 'heygen', job: { id: videoId } })
  onProgress(5)
  const url = await waitForAvatar(heygen, videoId, onProgress, signal)
  onProgress(100)
  return { type: 'video', url }
}
