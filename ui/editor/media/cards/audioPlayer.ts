import { toLocalMediaUrl } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { createStore, useStoreSelector } from '@/ui/editor/state'

const playing = createStore<string | null>(null)
let sound: HTMLAudioElement | null = null

export function stopSound(id?: string) {
  if (id && playing.get() !== id) return
  sound?.pause()
  sound = null
  playing.set(null)
}

/** One card sounds at a time. */
export function toggleSound({ id, path, url }: MediaItem) {
  const wasPlaying = playing.get() === id
  stopSound()
  const address = toLocalMediaUrl(path || url)
  if (wasPlaying || !address) return
  const next = new Audio(address)
  const ended = () => {
    if (sound === next) stopSound()
  }
  next.onended = ended
  next.onerror = ended
  sound = next
  playing.set(id)
  next.play().catch(ended)
}

export const useIsSounding = (id: string) => useStoreSelector(playing, (current) => current === id)
