import { clamp01, isRecord, numberOr, recordIn, tenths } from '@/common/basics'
import type { TimelineClip } from './clip'
import { mapList, withField } from './eachClip'

type SavedRecord = Readonly<Record<string, unknown>>

const TONES = Array.from({ length: 33 }, (_, i) => i / 32)
const brighter = (tone: number, factor: number) => clamp01(tone * Math.max(0, factor))
const apart = (tone: number, factor: number) => clamp01((tone - 0.5) * Math.max(0, factor) + 0.5)

type Sliders = [exposure: number, contrast: number]

const seenWith = ([exposure, contrast]: Sliders) =>
  TONES.map((tone) => apart(brighter(tone, 1 + 0.008 * exposure), 1 + 0.007 * contrast))

const WAYS = [-1, 0, 1].flatMap((x) => [-1, 0, 1].map((y) => [x, y] as const))

/** The exposure and contrast that look most like the sliders for light, shadows and white once did beside them. */
function sameLight(start: Sliders, [highlights, shadows, whites]: readonly number[]): Sliders {
  const wanted = seenWith(start).map((tone) =>
    brighter(apart(brighter(tone, 1 + 0.003 * highlights!), 1 - 0.0025 * shadows!), 1 + 0.004 * whites!),
  )
  const off = (sliders: Sliders) =>
    seenWith(sliders).reduce((sum, tone, i) => sum + (tone - wanted[i]!) ** 2, 0)
  // For one of them alone that is exact.
  let best: Sliders = [start[0] + 0.375 * highlights! + 0.5 * whites!, start[1] - (0.25 / 0.7) * shadows!]
  for (let step = 32; step > 0.04 && off(best) > 1e-6; step /= 2)
    for (let last: Sliders | null = null; last !== best; ) {
      last = best
      const near = WAYS.map(([x, y]): Sliders => [last![0] + x * step, last![1] + y * step])
      best = near.reduce((one, other) => (off(other) < off(one) - 1e-9 ? other : one), best)
    }
  return [tenths(best[0]), tenths(best[1])]
}

const ONCE = ['highlights', 'shadows', 'whites'] as const

function litAsSeen(adjust: SavedRecord): SavedRecord {
  if (!isRecord(adjust.light) || !ONCE.some((name) => name in (adjust.light as object))) return adjust
  const { highlights, shadows, whites, ...light } = adjust.light
  const once = [highlights, shadows, whites].map((value) => numberOr(value))
  if (once.every((value) => value === 0)) return { ...adjust, light }
  const [exposure, contrast] = sameLight([numberOr(light.exposure), numberOr(light.contrast)], once)
  return { ...adjust, light: { ...light, exposure, contrast } }
}

const partOf = (adjust: SavedRecord, name: string) => recordIn(adjust[name])

/** "Sättigung" was grey from -67 on, and "Dynamik" the same slider at half its strength: one value tells both. */
function colouredAsSeen(adjust: SavedRecord): SavedRecord {
  const { saturation, ...color } = partOf(adjust, 'color')
  const { vibrance, ...light } = partOf(adjust, 'light')
  if (saturation === undefined && vibrance === undefined) return adjust
  const share = Math.max(0, 1 + 0.015 * numberOr(saturation)) * (1 + 0.0075 * numberOr(vibrance))
  const richness = tenths((100 * (share - 1)) / (share > 1 ? 1.5 : 1))
  return { ...adjust, color: { ...color, richness }, ...(adjust.light !== undefined && { light }) }
}

const adjustAsSeen = (adjust: SavedRecord) => colouredAsSeen(litAsSeen(adjust))

/** A change of what lies under names, one inside the other, and in all entries of lists on the way. */
function inside<Value>(
  value: Value,
  names: readonly string[],
  change: (value: SavedRecord) => unknown,
): Value {
  if (Array.isArray(value)) return mapList(value, (entry) => inside(entry, names, change)) as Value
  if (!isRecord(value)) return value
  const [name, ...others] = names
  return (name ? withField(value, name, inside(value[name], others, change)) : change(value)) as Value
}

const negative = (value: unknown) => (numberOr(value) === 0 ? value : -numberOr(value))

interface Turned {
  once: string
  name: string
  now(value: unknown): unknown
}

/** Values of effects that once went the other way. */
const TURNED: Readonly<Record<string, Turned | undefined>> = {
  // More white darkened a picture.
  whitesBlacks: { once: 'whites', name: 'white', now: negative },
  // It showed the more, the further it was, where all other wipes hide.
  radialWipe: { once: 'transition', name: 'completion', now: (value) => 100 - numberOr(value) },
}

function effectAsSeen(effect: SavedRecord): SavedRecord {
  const { params, keyframes } = effect
  const turned = TURNED[String(effect.effectId)]
  if (!turned) return effect
  const { once, name, now } = turned
  const renamed = (values: unknown, change: (value: unknown) => unknown) => {
    if (!isRecord(values) || !(once in values)) return values
    const { [once]: value, ...others } = values
    return { ...others, [name]: change(value) }
  }
  const keys = (list: unknown) => mapList(list, (key) => ({ ...key, value: now(key.value) }))
  return withField(withField(effect, 'params', renamed(params, now)), 'keyframes', renamed(keyframes, keys))
}

/** The same on a layer of a graphic, which holds an effect's values as a list. */
function layerEffectAsSeen(effect: SavedRecord): SavedRecord {
  if (!Array.isArray(effect.children)) return effect
  const leaves = effect.children as SavedRecord[]
  const turned = TURNED[String(leaves.find(({ matchName }) => matchName === '_effectId')?.value)]
  if (!turned) return effect
  const { once, name, now } = turned
  const change = ({ value, keys, ...leaf }: SavedRecord) => ({
    ...leaf,
    matchName: name,
    value: now(value),
    keys: mapList(keys, (key) => ({ ...key, v: now(key.v) })),
  })
  const children = mapList(leaves, (leaf) => (leaf.matchName === once ? change(leaf) : leaf))
  return withField(effect, 'children', children)
}

const LAYER_EFFECTS = ['graphicDocument', 'items', 'comp', 'layers', 'root', 'children', 'children']

/** Effects from older projects and lists, looking as they did. */
export const effectsAsSeen = <List>(effects: List): List => inside(effects, [], effectAsSeen)

/** Clips of earlier versions, as bright and colourful as they were. */
export function lightAsSeen(clip: TimelineClip): TimelineClip {
  const changes: [names: string[], change: (value: SavedRecord) => unknown][] = [
    [['props', 'simpleColor', 'adjust'], adjustAsSeen],
    [['props', 'simpleColor', 'beforeLook', 'adjust'], adjustAsSeen],
    [['props', 'effectInstances'], effectAsSeen],
    [['effectInstances'], effectAsSeen],
    [LAYER_EFFECTS, layerEffectAsSeen],
  ]
  return changes.reduce((now, [names, change]) => inside(now, names, change), clip)
}

/** Effects of media, which lie on all of their clips, and of the graphic. */
export const effectsBesideClips = (file: SavedRecord): SavedRecord =>
  inside(
    inside(file, ['media', 'masterClipEffects'], effectAsSeen),
    ['editorExtensions', ...LAYER_EFFECTS],
    layerEffectAsSeen,
  )
