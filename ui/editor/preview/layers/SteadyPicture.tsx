import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { fitInto } from '@/common/geometry'
import { correctionAt } from '@/common/motion'
import type { Stabilization } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { partShift } from '@/common/timeline'
import { playsReversedCopy } from '../media/address'
import { usePreviewScope } from '../panel/previewScope'
import { blendsFrames } from './DecodedVideo'
import { fitOf } from './effectFrame'
import type { Scene } from './scene'
import { pictureTimeOf } from './style'
import { reframeStyle } from './style/reframe'

const isOn = (record: Stabilization | undefined): record is Stabilization =>
  record?.status === 'applied' && record.corrections.length > 0

/** The move of the picture that a source shows at a time, in pixels of the frame. */
function moveAt(record: Stabilization, time: number, scale: number, hasPicturesBetween = false): string {
  const move = correctionAt(record, time, hasPicturesBetween)
  if (!move) return ''
  const zoom = 1 / (record.cropRect?.width || 1)
  const { translateX, translateY, rotation, scaleX, scaleY } = move
  const way = `translate(${(translateX * scale).toFixed(2)}px, ${(translateY * scale).toFixed(2)}px)`
  return `scale(${zoom.toFixed(5)}) ${way} rotate(${rotation}deg) scale(${scaleX}, ${scaleY})`
}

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
  const record = isOn(clip.stabilization) ? clip.stabilization : null
  const { width = 0, height = 0 } = record ?? {}
  const own = mediaSizeOf(clip)
  const size = width && height ? { width, height } : own
  const drawn = size ? fitInto(size, scene, fitOf(clip)) : scene
  const scale = width ? drawn.width / width : 1
  // The pictures of a copy that runs backwards have times of their own.
  const isPlaying = Boolean(record) && scene.playing && !scene.exportMode && !playsReversedCopy(clip)

  // A playing element repeats its pictures in place of those between.
  const hasPicturesBetween = blendsFrames(clip) && (scene.exportMode || !scene.playing)

  useLayoutEffect(() => {
    if (isPlaying) return
    const move = record && moveAt(record, pictureTimeOf(clip), scale, hasPicturesBetween)
    moved.current!.style.transform = move ?? ''
  })
  // A playing element tells which picture it shows; the playhead may be one ahead of it.
  useLayoutEffect(() => {
    const video = elements.videoElements.get(clip.layerKey)
    if (!isPlaying || !record || !video) return
    let request = 0
    const follow = (_: number, { mediaTime }: { mediaTime: number }) => {
      if (moved.current) moved.current.style.transform = moveAt(record, mediaTime, scale)
      request = video.requestVideoFrameCallback(follow)
    }
    request = video.requestVideoFrameCallback(follow)
    return () => video.cancelVideoFrameCallback(request)
  }, [isPlaying, record, scale, elements, clip.layerKey])

  const shift = partShift(clip, drawn, scene)
  const edge = (own: number, frame: number) => `${Math.max(0, (50 * (frame - own)) / frame).toFixed(3)}%`
  return (
    <div
      className="absolute inset-0"
      style={
        reframeStyle(clip, scene, drawn) ??
        (record
          ? { clipPath: `inset(${edge(drawn.height, scene.height)} ${edge(drawn.width, scene.width)})` }
          : undefined)
      }
    >
      <div
        ref={moved}
        className="group/picture absolute inset-0"
        // The picture's own middle, which lies elsewhere when another part of it is shown.
        style={{ transformOrigin: `calc(50% + ${shift.x}px) calc(50% + ${shift.y}px)` }}
      >
        {children}
      </div>
    </div>
  )
}
