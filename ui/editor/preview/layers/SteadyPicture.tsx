import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { fittedPicture, pictureTimeOf, reframeStyle, steadyingOf, steadyMove } from '@/common/layout'
import { type ActiveClip, blendsFrames } from '@/common/timeline'
import { playsReversedCopy } from '../media/address'
import { usePreviewScope } from '../panel/previewScope'
import type { Scene } from './scene'

const mediaSizeOf = ({ mediaItem }: ActiveClip) =>
  mediaItem?.width && mediaItem.height ? { width: mediaItem.width, height: mediaItem.height } : null

interface SteadyPictureProps {
  clip: ActiveClip
  scene: Scene
  children: ReactNode
}

/**
 * Moves a picture against the shaking of its camera and cuts its format, inside of the place that the clip has. Its boxes are always
 * there, so that switching it on loads nothing anew.
 */
export function SteadyPicture({ clip, scene, children }: SteadyPictureProps) {
  const { elements } = usePreviewScope()
  const moved = useRef<HTMLDivElement>(null)
  const record = steadyingOf(clip)
  const { width = 0, height = 0 } = record ?? {}
  const own = mediaSizeOf(clip)
  const size = width && height ? { width, height } : own
  const drawn = size ? fittedPicture(clip, size, scene) : { ...scene, x: 0, y: 0 }
  const scale = width ? drawn.width / width : 1
  // The pictures of a copy that runs backwards have times of their own.
  const isPlaying = Boolean(record) && scene.playing && !scene.exportMode && !playsReversedCopy(clip)

  // A playing element repeats its pictures in place of those between.
  const hasPicturesBetween = blendsFrames(clip) && (scene.exportMode || !scene.playing)

  useLayoutEffect(() => {
    if (isPlaying) return
    const time = pictureTimeOf(clip, hasPicturesBetween)
    const move = record && steadyMove(record, time, scale, hasPicturesBetween)
    moved.current!.style.transform = move ?? ''
  })
  // A playing element tells which picture it shows, now and then 2 ms too early; the playhead may be one ahead of it.
  useLayoutEffect(() => {
    const video = elements.videoElements.get(clip.layerKey)
    if (!isPlaying || !record || !video) return
    let request = 0
    const follow = (_: number, { mediaTime }: { mediaTime: number }) => {
      if (moved.current) moved.current.style.transform = steadyMove(record, mediaTime + 0.002, scale)
      request = video.requestVideoFrameCallback(follow)
    }
    request = video.requestVideoFrameCallback(follow)
    return () => video.cancelVideoFrameCallback(request)
  }, [isPlaying, record, scale, elements, clip.layerKey])

  const reframed = reframeStyle(clip, scene, drawn)
  const edge = (own: number, frame: number) => `${Math.max(0, (50 * (frame - own)) / frame).toFixed(3)}%`
  return (
    <div
      className="absolute inset-0"
      style={
        reframed
          ? { clipPath: reframed.clipPath, transform: reframed.transform }
          : record
            ? { clipPath: `inset(${edge(drawn.height, scene.height)} ${edge(drawn.width, scene.width)})` }
            : undefined
      }
    >
      <div
        ref={moved}
        className="group/picture absolute inset-0"
        // The picture's own middle, which lies elsewhere when another part of it is shown.
        style={{ transformOrigin: `calc(50% + ${drawn.x}px) calc(50% + ${drawn.y}px)` }}
      >
        {children}
      </div>
    </div>
  )
}
