import { useEffect } from 'react'
import { toLocalMediaUrl } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { createStore } from '@/common/store'
import { useStoreSelector } from '@/ui/editor/state'
import { alone, IconButton } from '@/ui/shell/kit'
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
function toggleSound({ id, name, path, url }: MediaItem) {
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

/** Plays a sound, as long as its card is there. */
export function SoundButton({ sound, title }: { sound: MediaItem; title?: string }) {
  const { id } = sound
  const isPlaying = useStoreSelector(playing, (current) => current === id)
  useEffect(() => () => stopSound(id), [id])
  return (
    <IconButton
      icon={isPlaying ? 'pause' : 'play'}
      size="xs"
      active={isPlaying}
      title={title ?? (isPlaying ? 'Pause' : 'Abspielen')}
      onClick={alone(() => toggleSound(sound))}
    />
  )
}
