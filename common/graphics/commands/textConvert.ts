/*
 * Turns point text into box text and back. A plan, either handed in by the caller or worked out by
 * `textConversionOf`, says what has to change: box, texts, alignment and centre. `applyPlan` then
 * writes it step by step, each step on the layer that the one before returned. Checks and change
 * use the same tick, so they agree on which kind a layer has at that moment.
 */
import { isNumber, isRecord } from '@/common/basics'
import { resolvedKeys } from '../keys/roving'
import { fallbackTextMeasurer } from '../layout/cache'
import { convertTextKind, type TextConversion } from '../layout/convert'
import type { TextMeasurer } from '../layout/types'
import { isNumberList } from '../model/checks'
import {
  findGroup,
  findLeafProperty,
  leavesOf,
  movedLeaf,
  updateGroup,
  updatePropertyAt,
  withoutChildren,
} from '../model/tree'
import type { GraphicKey, GraphicLayer, GraphicLeaf, GraphicValue } from '../model/types'
import { TEXT_ALIGNS, type TextAlign } from '../text/fields'
import { textStyleAt } from '../text/style'
import { layersCommand } from './define'
import { layerForPath } from './properties'
import { areTexts } from './textAnimators'
import { commandTick, setValueAtTime } from './values'

type Kind = 'box' | 'point'

/**
 * Both sides must be greater than 0; a box of 0 by 50 is refused.
 */
const isBox = (value: unknown) =>
  isRecord(value) && [value.w, value.h].every((side) => isNumber(side) && side > 0)

/**
 * Plans from outside are checked field by field before use. A box is required when the target is
 * box text, because `applyPlan` reads its sides without asking; for point text it may be missing.
 */
const isPlan = (plan: unknown, to: unknown): plan is TextConversion =>
  isRecord(plan) &&
  isNumberList(plan.centre, 2) &&
  (plan.box === undefined ? to !== 'box' : isBox(plan.box)) &&
  (plan.content === undefined || typeof plan.content === 'string') &&
  Object.values(plan.words ?? {}).every((text) => typeof text === 'string') &&
  (plan.align === undefined || TEXT_ALIGNS.includes(plan.align as TextAlign))

/**
 * A value that is no list counts as the origin. [10, 5] less [4, 8] gives [6, -3].
 */
const minus = (value: GraphicValue | undefined, [dx, dy]: readonly number[]): [number, number] => {
  const [x = 0, y = 0] = Array.isArray(value) ? value : []
  return [x - dx!, y - dy!]
}

/** A point's value and all its keys moved back by an offset; roving keys where they lie. */
export const shiftPointValues = (leaf: GraphicLeaf, offset: readonly number[]) => ({
  value: minus(leaf.value, offset),
  keys: resolvedKeys(leaf).map(({ id, t, v }) => ({ id, t, v: minus(v, offset) })),
})

/**
 * The box is kept in two places, the source text and the property tree, and has to leave both.
 */
const withoutBox = (layer: GraphicLayer): GraphicLayer => {
  const { box: _, ...text } = layer.source?.text ?? {}
  const plain = updateGroup(layer, 'text', (group) => withoutChildren(group, ['box']))
  return { ...plain, source: { ...layer.source, text } }
}

function applyPlan(
  layer: GraphicLayer,
  to: Kind,
  plan: TextConversion,
  tick: number,
  fps: { num: number; den: number },
) {
  const write = (old: GraphicLayer, path: string, change: (leaf: GraphicLeaf) => GraphicLeaf) =>
    updatePropertyAt(layerForPath(old, path), path, change)
  // The new box has one fixed size: keys of an earlier box are dropped, or they would still set
  // its size.
  let next =
    to === 'box'
      ? write(layer, 'text/box', (leaf) => ({ ...leaf, value: [plan.box!.w, plan.box!.h], keys: [] }))
      : withoutBox(layer)
  // Texts are matched to keys by key id. A key that the plan doesn't name keeps its text.
  if (plan.words)
    next = write(next, 'text/content', (leaf) => ({
      ...leaf,
      keys: leaf.keys.map((key) => ({ ...key, v: plan.words![key.id] ?? key.v })),
    }))
  // Comes after the words, so that a plan with both lets `content` win at the tick.
  for (const field of ['content', 'align'] as const) {
    const value = plan[field]
    if (value !== undefined)
      next = write(next, `text/${field}`, (leaf) => setValueAtTime(leaf, value, tick, undefined, fps))
  }
  return updatePropertyAt(next, 'transform/anchor', (leaf) => movedLeaf(leaf, plan.centre))
}

export function textConversionOf(
  layer: GraphicLayer,
  tick: number,
  to: Kind,
  measurer: TextMeasurer,
): TextConversion | null {
  const group = findGroup(layer.root, 'text')
  // The distinct times of all keys in the text group, as the style can differ at each. Without a
  // group the set is empty.
  const times = new Set(group && leavesOf(group).flatMap(({ keys }) => keys.map(({ t }) => t)))
  const later = [...times].map((time) => textStyleAt(layer, time))
  const plan = convertTextKind(textStyleAt(layer, tick), to, measurer, later)
  // Animated content matters only on the way to point text. In the other cases the plan is
  // returned as it is.
  const keys = (to === 'point' && group && findLeafProperty(group, 'content')?.keys) || []
  if (!plan || keys.length === 0) return plan
  // One content would reach just the key at the tick. It is therefore replaced by a text for each
  // key, converted with the style at the time of that key, or the key's old text where that gives
  // none.
  const { content: _, ...rest } = plan
  const wordsAt = ({ t, v }: GraphicKey) =>
    convertTextKind(textStyleAt(layer, t), to, measurer)?.content ?? String(v)
  return { ...rest, words: Object.fromEntries(keys.map((key) => [key.id, wordsAt(key)])) }
}

const convertText = layersCommand<{
  to: Kind
  t?: number
  plans?: Readonly<Record<string, TextConversion>>
}>({
  id: 'text.convert',
  label: 'Text konvertieren',
  needs: ({ to, t, plans }, { comp, view, layers }) => [
    () => areTexts(layers),
    () => to === 'box' || to === 'point',
    () => t === undefined || (Number.isInteger(t) && (t as number) >= 0),
    () => plans === undefined || (isRecord(plans) && Object.values(plans).every((plan) => isPlan(plan, to))),
    () => {
      const tick = commandTick(comp, t as number | undefined, view)
      // One layer of the other kind is enough. In a mixed selection `change` hands back the ones
      // that already fit.
      const isOther = (layer: GraphicLayer) => Boolean(textStyleAt(layer, tick).box) !== (to === 'box')
      return layers.some(isOther) || (to === 'box' ? 'Bereits Absatztext' : 'Bereits Punkttext')
    },
  ],
  change(layer, { to, t, plans }, { comp, view }) {
    const tick = commandTick(comp, t, view)
    if (Boolean(textStyleAt(layer, tick).box) === (to === 'box')) return layer
    const plan = plans?.[layer.id] ?? textConversionOf(layer, tick, to, fallbackTextMeasurer)
    return plan ? applyPlan(layer, to, plan, tick, comp.fps) : layer
  },
})

export const textConvertCommands = [convertText]
