import { getEffectDefinition, HSL_RANGE_IDS, lightTones, type SimpleColor } from '@/common/effects'
import { type EditorState, type EffectInstance, knownText, type MediaItem } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { FEWEST_PINS, type LiquifyMesh } from '@/ui/render/geometry'
import { qualityEffects } from './qualityEffects'

/** Effects of the medium itself come first, then the clip's own, each in its order. */
export function clipEffectInstances(
  clip: Pick<ActiveClip, 'effectInstances' | 'props'>,
  media: Pick<MediaItem, 'masterClipEffects'> | null | undefined,
): readonly EffectInstance[] {
  const own = clip.effectInstances ?? (clip.props?.effectInstances as EffectInstance[] | undefined) ?? []
  const master = media?.masterClipEffects
  return master?.length ? [...master, ...own].map((instance, order) => ({ ...instance, order })) : own
}

/** An effect that isn't in the project. */
export const instance = (
  id: string,
  effectId: string,
  order: number,
  params: Record<string, unknown>,
): EffectInstance => ({
  instanceId: id,
  effectId,
  name: effectId,
  enabled: true,
  params,
  keyframes: {},
  order,
})

function simpleColorEffects(clip: ActiveClip): EffectInstance[] {
  const settings = clip.props?.simpleColor as SimpleColor | undefined
  const { sharpen = 0, sharpenRadius = 1, particles = 0, fade = 0 } = settings?.adjust?.effects ?? {}
  const added: EffectInstance[] = []
  const named = (name: string) => `${clip.id}_simpleColor_${name}`
  if (sharpen > 0)
    added.push(instance(named('sharpen'), 'sharpen', 900, { amount: sharpen, radius: sharpenRadius }))
  if (particles > 0) added.push(instance(named('pixelate'), 'pixelate', 850, { amount: particles }))
  if (fade > 0) added.push(instance(named('fade'), 'fade', 950, { amount: fade }))
  const { table, intensity = 1 } = settings?.lut ?? {}
  const tones = lightTones(settings)
  const paleTones = settings?.adjust?.light?.paleTones
  // What the exposure then makes white or black can still be brought back.
  if (tones) added.push(instance(named('tones'), 'highlightsShadows', 110, tones))
  if (paleTones) added.push(instance(named('paleTones'), 'vibrance', 111, { amount: paleTones }))
  // Before everything else: most tables make a camera's flat picture one that can be graded.
  if (table) added.push(instance(named('lut'), 'importedLut', -1000, { table, intensity }))
  const { values, customHue = 0 } = settings?.hsl ?? {}
  const triples = HSL_RANGE_IDS.map((hue) => {
    const { hue: turn = 0, sat = 0, lum = 0 } = values?.[hue] ?? {}
    return [turn, sat, lum]
  })
  if (triples.some((triple) => triple.some((value) => value !== 0))) {
    const params = Object.fromEntries(
      HSL_RANGE_IDS.map((hue, i) => [`hsl${hue[0]!.toUpperCase()}${hue.slice(1)}`, triples[i]]),
    )
    added.push(
      instance(`${clip.id}_clipHsl`, 'selectiveHsl', 100, { ...params, customHueCenter: customHue / 360 }),
    )
  }
  return added
}

/** What was done by hand on the picture itself; effects come after it. Paint lies where it was seen: on the bent picture. */
function handwork({ id, paintStrokes, puppetPins, meshDensity, props }: ActiveClip): EffectInstance[] {
  const done: EffectInstance[] = []
  const mesh = props?.liquifyMesh as LiquifyMesh | null | undefined
  // The brush pushes what is seen, so it comes after all effects.
  if (mesh && mesh.gridW > 1 && mesh.gridH > 1 && mesh.cells?.some((push) => push !== 0))
    done.push(instance(`${id}_liquify`, 'liquifyMesh', 2000, { mesh: knownText(mesh) }))
  if (paintStrokes?.length)
    done.push(instance(`${id}_paint`, 'paintStrokes', -885, { strokes: knownText(paintStrokes) }))
  if ((puppetPins?.length ?? 0) >= FEWEST_PINS) {
    const params = { pins: knownText(puppetPins!), density: meshDensity ?? '' }
    done.push(instance(`${id}_puppet`, 'puppetWarp', -890, params))
  }
  return done
}

/** Controls for expressions draw nothing. */
const isDrawn = ({ effectId }: EffectInstance) => !getEffectDefinition(effectId)?.isVirtual

/** Everything to draw over a clip's picture, with the effect that the browser is trying on it. */
export function drawnEffects(clip: ActiveClip, trial: EditorState['effectsPreview'] | null | undefined) {
  const instances = clipEffectInstances(clip, clip.mediaItem).filter(isDrawn)
  const quality = qualityEffects(clip).map(({ effectId, order, params, headStart }) => ({
    ...instance(`${clip.id}_${effectId}${order}`, effectId, order, params),
    headStart,
  }))
  const added = [...simpleColorEffects(clip), ...handwork(clip), ...quality]
  const isTried = trial?.active && trial.effectId && trial.clipId === clip.id
  if (!added.length && !isTried) return instances.some(({ enabled }) => enabled) ? instances : NONE
  const values = { isMiddleOnClip: true, ...trial?.params }
  const tried = isTried ? [instance('hover_preview', trial.effectId!, instances.length + 1000, values)] : []
  return [...instances, ...added, ...tried]
}

const NONE: readonly EffectInstance[] = []

/** Switches that show what an effect takes for its own; nobody wants that in a film. */
const NO_VIEWS = { showMask: false, showKey: false }
export const isView = ({ enabled, params }: EffectInstance) =>
  enabled && Boolean(params?.showMask || params?.showKey)

export const withoutViews = (effects: readonly EffectInstance[]): readonly EffectInstance[] =>
  effects.map((one) => (isView(one) ? { ...one, params: { ...one.params, ...NO_VIEWS } } : one))

/** What comes after such an effect would colour what it shows. */
export function upToView(effects: readonly EffectInstance[]): readonly EffectInstance[] {
  const view = effects.find(isView)
  return view ? effects.filter(({ order = 0 }) => order <= (view.order ?? 0)) : effects
}

/** What is drawn before the first use of an effect. */
export function effectsBefore(effectId: string, clip: ActiveClip): readonly EffectInstance[] {
  const ordered = drawnEffects(clip, null).toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
  const at = ordered.findIndex((effect) => effect.effectId === effectId)
  return at < 0 ? ordered : ordered.slice(0, at)
}
