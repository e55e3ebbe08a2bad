import type { BlendModeName } from '@/common/project'
import { type ActiveClip, matteIdsOf } from '@/common/timeline'
import { BLEND_PASSES, blendModeOf } from '@/ui/render/blend-modes'
import type { FramePart } from '../media/wholeFrames'
import type { Matte } from './matte'

/** Ways to mix that cut out all that lies below, and what they leave. */
const CUTS: Readonly<Record<string, Matte['type']>> = {
  'stencil-alpha': 'alpha',
  'stencil-luma': 'luma',
  'silhouette-alpha': 'alpha-inverted',
  'silhouette-luma': 'luma-inverted',
}

const modeOf = (clip: ActiveClip) => blendModeOf(clip.blendMode)
const fills = (mode: BlendModeName) =>
  BLEND_PASSES[mode].some(({ ground, inNegative }) => ground || inNegative)

/**
 * Looks and some ways to mix take a ground that is there everywhere. A composition that has none gets mattes instead, so that the
 * film below it is seen where its clips leave it free.
 */
export function onClearGround(
  entries: readonly FramePart[],
  hasLooks: boolean,
): {
  entries: readonly FramePart[]
  mattes: readonly Matte[]
} {
  const cutters = new Set(entries.flatMap(({ clip }) => matteIdsOf(clip)))
  const shown = entries.flatMap(({ clip, isHidden }) => (isHidden || cutters.has(clip.id) ? [] : [clip]))
  const pictures = shown.filter((clip) => !(modeOf(clip) in CUTS))
  const highest = Math.max(...pictures.map(({ zIndex }) => zIndex))
  // Below other clips it would cut these too.
  const cuts = shown.filter((clip) => modeOf(clip) in CUTS && clip.zIndex > highest)
  const mattes = cuts.map((clip): Matte => ({ clips: [clip], type: CUTS[modeOf(clip)]!, isSeen: false }))
  if (hasLooks || shown.some((clip) => !cuts.includes(clip) && fills(modeOf(clip))))
    mattes.push({ clips: pictures, type: 'alpha', isSeen: true })
  return { entries: cuts.length > 0 ? entries.filter(({ clip }) => !cuts.includes(clip)) : entries, mattes }
}
