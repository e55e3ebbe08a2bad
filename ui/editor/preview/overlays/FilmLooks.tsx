import type { ReactNode } from 'react'
import type { EffectInstance } from '@/common/project'
import { cameraMoves, type EffectClip, EffectOverlayLayer, trailOf } from '@/ui/render/overlays'
import type { FramePart } from '../media/wholeFrames'

interface FilmLooksProps {
  /** Those that lie over this moment. */
  looks: readonly EffectClip[]
  time: number
  frame: { width: number; height: number }
  children: ReactNode
}

/** The composed picture under its looks. Its box is always there, so that none of them loads the clips anew. */
export function FilmLooks({ looks, time, frame: { width, height }, children }: FilmLooksProps) {
  const frame = { width, height }
  const camera = cameraMoves(looks, time, frame)
  return (
    <>
      <div
        className={camera ? 'absolute inset-0 isolate' : 'contents'}
        style={camera ? { transform: camera } : undefined}
      >
        {children}
      </div>
      <EffectOverlayLayer effectClips={looks} currentTime={time} frame={frame} />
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
  const echo: EffectInstance = {
    instanceId: 'look-trail',
    effectId: 'echo',
    name: 'Nachlauf',
    enabled: true,
    keyframes: {},
    order: 1000,
    params: {
      numEchoes: trail.count,
      startIntensity: 100 - 50 * trail.strength,
      operator: 'add',
      decay: 100 - 50 * trail.strength,
    },
  }
  return entries.map((entry) =>
    entry.clip.type === 'video'
      ? { ...entry, clip: { ...entry.clip, effectInstances: [...(entry.clip.effectInstances ?? []), echo] } }
      : entry,
  )
}
