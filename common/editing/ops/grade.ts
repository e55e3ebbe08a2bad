import { getEffectDefinition, type SimpleColor } from '@/common/effects'
import {
  type ClipProps,
  clipsOfFilm,
  type EditorState,
  type EffectInstance,
  type TimelineClip,
} from '@/common/project'
import { isNeutral, OLDER_COLOURS } from '@/common/timeline'
import { copyEffects } from '../effects/instances'
import { effectsFor, takesGrade } from '../effects/takers'
import { withMasksOf } from './effectMasks'

/** All colours of a clip, wherever its tools keep them. */
export interface Grade {
  simpleColor?: SimpleColor
  older?: ClipProps
  effects: EffectInstance[]
  /** Those that its effects act in are among them. */
  bezierMasks?: TimelineClip['bezierMasks']
}

const OLDER: ClipProps = { ...OLDER_COLOURS, vignette: 0 }
const propsWhere = (props: ClipProps = {}, isOlder: boolean): ClipProps =>
  Object.fromEntries(Object.entries(props).filter(([name]) => name in OLDER === isOlder))

/** Wheels, hue curves and the second correction: people know them as colours, clips hold them among the effects. */
const TOOLS = new Set(['liftGammaGain', 'hueCurves', 'hslSecondary'])
const isTool = ({ effectId }: Pick<EffectInstance, 'effectId'>) => TOOLS.has(effectId)

const isColour = ({ effectId }: EffectInstance) =>
  ['color', 'color-correction'].includes(getEffectDefinition(effectId)?.category ?? '')

type Graded = Pick<TimelineClip, 'props' | 'effectInstances' | 'bezierMasks'>

export const gradeOf = ({ props, effectInstances = [], bezierMasks }: Graded): Grade => ({
  simpleColor: props?.simpleColor as SimpleColor | undefined,
  older: propsWhere(props, true),
  effects: effectInstances.filter(isColour),
  bezierMasks,
})

export function hasGrade(clip: Graded): boolean {
  const { simpleColor, older } = gradeOf(clip)
  return (
    !isNeutral(simpleColor) ||
    Object.entries(older ?? {}).some(([name, value]) => value !== OLDER[name]) ||
    (clip.effectInstances ?? []).some(isTool)
  )
}

export const effectsBesideGrade = ({ effectInstances = [] }: Graded): EffectInstance[] =>
  effectInstances.filter((effect) => !isTool(effect))

/** The clip with these colours in place of its own, as far as it can show any. */
export function withGrade(clip: TimelineClip, { simpleColor, older, effects, bezierMasks }: Grade) {
  if (!takesGrade(clip)) return clip
  const masked = withMasksOf(clip, { effectInstances: effects, bezierMasks }, true)
  const { simpleColor: _, ...props } = propsWhere(clip.props, false)
  const others = (clip.effectInstances ?? []).filter((effect) => !isColour(effect))
  return {
    ...masked,
    props: { ...props, ...older, ...(simpleColor && { simpleColor: structuredClone(simpleColor) }) },
    effectInstances: [...others, ...copyEffects(effectsFor(masked, effects))],
  }
}

/** The clip with these effects in place of its own, as far as it can show them. Colours stay that none of them replaces. */
export function withEffects(clip: TimelineClip, effects: readonly EffectInstance[]): TimelineClip {
  const taken = effectsFor(clip, effects)
  if (effects.length > 0 && taken.length === 0) return clip
  const isReplaced = ({ effectId }: EffectInstance) => taken.some((effect) => effect.effectId === effectId)
  const colours = (clip.effectInstances ?? []).filter((effect) => isTool(effect) && !isReplaced(effect))
  return { ...clip, effectInstances: [...colours, ...copyEffects(taken)] }
}

/** A clip that plays its film comes back with its colours. */
const withOriginal = (clip: TimelineClip) => (clip.renderedFrom ? [clip, clip.renderedFrom] : [clip])

const lutOf = ({ props }: Graded) => (props?.simpleColor as SimpleColor | undefined)?.lut

/** The imported tables that clips have, with the names of their files. */
export function importedLuts(clips: readonly TimelineClip[]): [table: string, filename: string][] {
  const luts = clips.flatMap((clip) => lutOf(clip) ?? []).filter(({ table }) => table)
  return [...new Map(luts.map(({ table, filename = 'Eigene LUT' }) => [table!, filename] as const))]
}

/** Tables that no clip names any more don't weigh on the project. */
export function usedTables({ clipboard, colorClipboard, lutTables = {}, ...film }: EditorState) {
  const clips = [...clipsOfFilm(film), ...(clipboard ?? [])]
  const copied = (colorClipboard as Grade | null | undefined)?.simpleColor?.lut
  const used = new Set([...clips.flatMap(withOriginal).map(lutOf), copied].map((lut) => lut?.table))
  return Object.fromEntries(Object.entries(lutTables).filter(([id]) => used.has(id)))
}
