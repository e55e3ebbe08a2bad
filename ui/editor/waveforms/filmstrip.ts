import { useEffect, useSyncExternalStore } from 'react'
import { awaitsProxy, smallPictureUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { createListeners } from '@/common/store'
import { clipFile, mediumTime, sourceTimeAt } from '@/common/timeline'
import { listen } from '@/ui/shell/kit'

interface FilmFrame {
  /** Source seconds. */
  time: number
  url: string
}

const strips = new Map<string, FilmFrame[]>()
const asked = new Set<string>()
/** Milliseconds after which one that was missing may be there: the drive was away, or the film still written. */
const ASKS_AGAIN_AFTER = 5000
const { subscribe, tell } = createListeners()

async function loadStrip(key: string, mediaId: string, path: string, projectPath: string, duration: number) {
  asked.add(key)
  try {
    const answer = await globalThis.desktopApi!.cacheAPI.getFilmstrip(projectPath, mediaId, path, duration)
    // The medium has got another file meanwhile.
    if (!asked.has(key)) return void loadStrip(key, mediaId, path, projectPath, duration)
    if (!answer.success || !answer.frames.length) return miss(key)
    strips.set(
      key,
      answer.frames.map((frame) => ({ time: frame.time, url: smallPictureUrl(frame.path) })),
    )
    tell()
  } catch (error) {
    console.warn('[Filmstrip]', mediaId, error)
    miss(key)
  }
}

export function forgetFilmstrip(mediaId: string) {
  for (const key of asked) if (key.includes(`\n${mediaId}\n`) && asked.delete(key)) strips.delete(key)
  tell()
}

const miss = (key: string) => void setTimeout(() => strips.has(key) || asked.delete(key), ASKS_AGAIN_AFTER)

/** Small pictures of a video's whole source; the clips of one medium share them. */
export function useFilmstrip(
  clip: TimelineClip,
  media: MediaItem | undefined,
  projectPath: string | null,
): FilmFrame[] | undefined {
  const path = clip.type === 'video' ? clipFile(clip, media) : null
  const duration = media?.duration || clip.originalDuration || clip.duration
  const mediaId = clip.mediaId || media?.id || clip.id
  // While a needed light copy is being made, the heavy original is left alone.
  const waits = media ? awaitsProxy(media) : false
  const key = path && projectPath && !waits ? `${projectPath}\n${mediaId}\n${path}\n${media?.size}` : null
  const frames = useSyncExternalStore(subscribe, () => (key ? strips.get(key) : undefined))
  useEffect(() => {
    if (!key || frames || !globalThis.desktopApi || !path || !projectPath) return
    const ask = () => {
      if (!asked.has(key)) void loadStrip(key, mediaId, path, projectPath, duration)
    }
    ask()
    // People come back from bringing the file back.
    return listen(window, { focus: ask })
  }, [frames, key, mediaId, path, projectPath, duration])
  return frames
}

const DEFAULT_ASPECT = 16 / 9

/** The frames side by side between two pixel positions inside a clip, as one background. */
export function filmBackground(
  clip: TimelineClip,
  frames: readonly FilmFrame[],
  media: MediaItem | undefined,
  { pxPerSec, fromPx, toPx, height }: { pxPerSec: number; fromPx: number; toPx: number; height: number },
): React.CSSProperties {
  const aspect = media?.width && media.height ? media.width / media.height : DEFAULT_ASPECT
  const tile = height * aspect
  const first = Math.floor(fromPx / tile)
  const last = Math.ceil(toPx / tile)
  const images: string[] = []
  const places: string[] = []
  for (let i = first; i < last; i++) {
    const time = Math.min(clip.duration, ((i + 0.5) * tile) / pxPerSec)
    const source = mediumTime(clip, sourceTimeAt(clip, time, media?.duration))
    const frame = frames.reduce((near, other) =>
      Math.abs(other.time - source) < Math.abs(near.time - source) ? other : near,
    )
    images.push(`url("${frame.url}")`)
    places.push(`${i * tile - fromPx}px 0`)
  }
  return {
    backgroundImage: images.join(','),
    backgroundPosition: places.join(','),
    backgroundSize: `${tile}px 100%`,
    backgroundRepeat: 'no-repeat',
  }
}
