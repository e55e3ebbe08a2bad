import { toLocalMediaUrl } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { createStore } from '@/common/store'
import { useStoreSelector } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

const playing = createStore<string | null>(null)
let sound: HTMLAudioElement | null = null

export function stopSound(id?: string) {
  if (id && playing.get() !== id) return
  sound?.pause()
  sound = null
  playing.set(null)
}

/** One card sounds at a time. */
export function toggleSound({ id, name, path, url }: MediaItem) {
  const wasPlaying = playing.get() === id
  stopSound()
  const address = toLocalMediaUrl(path || url)
  if (wasPlaying || !address) return
  const next = new Audio(address)
  next.onended = () => stopSound(id)
  const failed = () => {
    // Stopped meanwhile, it is told as a failure too.
    if (sound !== next) return
    stopSound()
    globalToast.error(`„${name}“ lässt sich nicht abspielen.`)
  }
  next.onerror = failed
  sound = next
  playing.set(id)
  next.play().catch(failed)
}

export const useIsSounding = (id: string) => useStoreSelector(playing, (current) => current === id)
