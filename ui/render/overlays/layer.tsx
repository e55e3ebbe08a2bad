import { Fragment } from 'react'
import { numberOr } from '@/common/basics'
import type { EffectClip } from '@/common/timeline'
import { findLook } from './catalogue'
import type { LookMoment, LookParams } from './types'

const momentOf = (clip: EffectClip, time: number, frame: LookMoment['frame']): LookMoment => {
  const { headStart, length } = clip.props?.titleRun ?? { headStart: 0, length: clip.duration }
  const t = headStart + Math.max(0, time - clip.start)
  return { t, p: Math.min(1, t / (length || 1)), frame, id: `look-${clip.id.replace(/[^\w-]/g, '_')}` }
}

/** What a look begins with stands in for what its clip lacks, and for what is no number. */
function paramsOf({ effectId, effectParams }: EffectClip): LookParams {
  const usual: LookParams = findLook(effectId)?.defaults ?? {}
  const params: Record<string, LookParams[string]> = {
    ...usual,
    ...(effectParams as LookParams | undefined),
  }
  for (const [name, initial] of Object.entries(usual))
    if (typeof initial === 'number') params[name] = numberOr(params[name], initial)
  return params
}

const unknown = new Set<string | undefined>()

/** Told once: a look is drawn in each frame. */
function lookOf({ effectId }: EffectClip) {
  const look = findLook(effectId)
  if (!look && !unknown.has(effectId)) {
    unknown.add(effectId)
    console.warn(`[EffectOverlayRenderer] No overlay component found for effectId: ${effectId}`)
  }
  return look
}

interface EffectOverlayLayerProps {
  effectClips: readonly EffectClip[]
  currentTime: number
  frame: LookMoment['frame']
}

export const EffectOverlayLayer = ({ effectClips, currentTime, frame }: EffectOverlayLayerProps) =>
  effectClips.map((clip) => (
    <Fragment key={clip.id}>
      {lookOf(clip)?.draw?.(paramsOf(clip), momentOf(clip, currentTime, frame))}
    </Fragment>
  ))

/** How the looks move the composed picture; empty where none does. */
export const cameraMoves = (clips: readonly EffectClip[], time: number, frame: LookMoment['frame']): string =>
  clips
    .map((clip) => findLook(clip.effectId)?.camera?.(paramsOf(clip), momentOf(clip, time, frame)))
    .filter(Boolean)
    .join(' ')

/** What the looks do to the places of the composed picture: filters to draw beside it, and the style that uses them. */
export function pictureFilters(clips: readonly EffectClip[], time: number, frame: LookMoment['frame']) {
  const filters = clips.flatMap((clip) => {
    const moment = momentOf(clip, time, frame)
    const parts = findLook(clip.effectId)?.filter?.(paramsOf(clip), moment)
    return parts ? [{ id: `${moment.id}-picture`, parts }] : []
  })
  if (filters.length === 0) return null
  const defs = (
    <svg aria-hidden="true" width="0" height="0" className="absolute">
      {filters.map(({ id, parts }) => (
        <filter key={id} id={id} x="0" y="0" width="1" height="1" colorInterpolationFilters="sRGB">
          {parts}
        </filter>
      ))}
    </svg>
  )
  return { defs, filter: filters.map(({ id }) => `url(#${id})`).join(' ') }
}

/** The strongest trail that the looks ask of moving clips. */
export function trailOf(clips: readonly EffectClip[]) {
  const trails = clips.flatMap((clip) => findLook(clip.effectId)?.trail?.(paramsOf(clip)) ?? [])
  return trails.toSorted((a, b) => b.strength - a.strength)[0] ?? null
}
