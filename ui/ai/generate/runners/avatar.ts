import { loadCloud } from '@/making/generation'
import type { OnRunnerProgress, Runner } from '../types'

/** Waits for what HeyGen was asked for, now or earlier. */
export async function waitForAvatar(id: string, onProgress: OnRunnerProgress, signal?: AbortSignal) {
  const { heygen } = await loadCloud()
  return heygen.waitForAvatar(id, {
    signal,
    onProgress: ({ attempt, maxAttempts }) =>
      onProgress(Math.min(95, 5 + Math.round((attempt / maxAttempts) * 90))),
  })
}

export const runAvatarGeneration: Runner = async (input, onProgress) => {
  const { prompt: text, model: avatarId, avatarVoice: voiceId, ratio: aspectRatio } = input
  if (!avatarId || !voiceId) throw new Error('Wähle zuerst eine Figur und ihre Stimme.')
  const { heygen } = await loadCloud()
  const id = await heygen.createAvatarVideo({ text, avatarId, voiceId, aspectRatio })
  input.onOrdered?.({ service: 'heygen', job: { id } })
  onProgress(5)
  const url = await waitForAvatar(id, onProgress, input.signal)
  onProgress(100)
  return { type: 'video', url }
}
