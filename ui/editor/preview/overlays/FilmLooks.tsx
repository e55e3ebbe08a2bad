import type { ReactNode } from 'react'
import type { ActiveClip } from '@/common/timeline'
import {
  cameraMoves,
  type EffectClip,
  EffectOverlayLayer,
  pictureFilters,
  trailOf,
} from '@/ui/render/overlays'
import { instance } from '../layers/clipEffects'
import type { Scene } from '../layers/scene'
import type { FramePart } from '../media/wholeFrames'

interface FilmLooksProps {
  /** Those that lie over this moment. */
  looks: readonly EffectClip[]
  time: number
  frame: Pick<Scene, 'width' | 'height' | 'drawsApart'>
  /** Pixels of the film that show as one on the screen. */
  unit: number
  children: ReactNode
}

/** The composed picture under its looks. Its box is always there, so that none of them loads the clips anew. */
export function FilmLooks({ looks, time, frame: scene, unit, children }: FilmLooksProps) {
  const frame = { width: scene.width, height: scene.height, dot: unit / devicePixelRatio }
  const camera = cameraMoves(looks, time, frame)
  const filters = pictureFilters(looks, time, frame)
  return (
    <>
      {filters?.defs}
      <div
        className={camera || filters ? 'absolute inset-0 isolate' : 'contents'}
        style={{ transform: camera || undefined, filter: filters?.filter }}
      >
        {children}
      </div>
      {!scene.drawsApart && <EffectOverlayLayer effectClips={looks} currentTime={time} frame={frame} />}
    </>
  )
}

/** Lets earlier pictures of moving clips shine through, where a look asks for it. */
export function withTrails(
  entries: readonly FramePart[],
  looks: readonly EffectClip[],
): readonly FramePart[] {
  const trail = trailOf(looks)
  if (!trail?.count) return entries
  const echo = instance('look-trail', 'echo', 1000, {
    numEchoes: trail.count,
    startIntensity: 100 - 50 * trail.strength,
    operator: 'add',
    decay: 100 - 50 * trail.strength,
  })
  const trailing = (clip: ActiveClip): ActiveClip => ({
    ...clip,
    ...(clip.type === 'video' && { effectInstances: [...(clip.effectInstances ?? []), echo] }),
    nested: clip.nested?.map((picture) => ({ ...picture, clips: picture.clips.map(trailing) })),
  })
  return entries.map((entry) => ({ ...entry, clip: trailing(entry.clip) }))
}
