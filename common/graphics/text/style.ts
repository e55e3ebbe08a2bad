/*
 * Works out the complete typography of a text layer at a given time. Each field comes from its
 * leaf in the 'text' group or, where there is none, from the layer's source, and is then brought
 * into one strict form. Leading needs more care, since its automatic value depends on a size that
 * may itself move. Results for groups without keys are remembered, which relies on groups and
 * sources being replaced and not changed in place.
 */
import { isNumber, listIn } from '@/common/basics'
import { snapFontWeight } from '@/common/fonts'
import { resolvedKeys } from '../keys/roving'
import { propertyValueAt, samplePropertyAt } from '../keys/value'
import { finiteOr } from '../model/checks'
import { findGroup, findLeafProperty, isPropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicLayer, GraphicLeaf, TextSource } from '../model/types'
import {
  DEFAULT_TEXT_STYLE,
  TEXT_ALIGNS,
  TEXT_CAPS,
  TEXT_LINE_HEIGHT,
  type TextAlign,
  type TextCaps,
  type TextField,
} from './fields'

/**
 * Fields that the source may hold in several forms; TextStyle narrows them to one.
 */
type Chosen = 'italic' | 'strokeOverFill' | 'caps' | 'align' | 'box'

export interface TextStyle extends Required<Omit<TextSource, Chosen>>, Pick<TextSource, 'box'> {
  italic: boolean
  strokeOverFill: boolean
  caps: TextCaps
  align: TextAlign
}

/** What jumps from key to key; all else goes over. */
export const STEPPED_FIELDS: ReadonlySet<string> = new Set<TextField>(['content', 'font', 'weight', 'italic'])

const isPositive = (value: unknown): value is number => isNumber(value) && value > 0

/**
 * A leaf wins over the source even if its value turns out unusable; the source is asked only where
 * no leaf exists.
 */
function fieldAt(group: GraphicGroup | null, source: TextSource, field: TextField, t: number): unknown {
  const leaf = findLeafProperty(group, field)
  return leaf ? samplePropertyAt(leaf, t, STEPPED_FIELDS.has(field)) : source[field]
}

/** Keys that leave the distance to the size stand for what it is there, so that the way to them is smooth. */
function keyedLeadingAt(leaf: GraphicLeaf, t: number, sizeAt: (t: number) => number): unknown {
  // With no positive key there is no distance to move to, and undefined becomes 'auto' in compute.
  if (!leaf.keys.some(({ v }) => isPositive(v))) return undefined
  if (leaf.keys.every(({ v }) => isPositive(v))) return propertyValueAt(leaf, t)
  // An automatic key gets the distance its size gives at its own time: with size 50 there it
  // becomes 60, and a next key of 100 is reached from 60, not from 0. The roving mark is taken off
  // the keys that resolvedKeys returns before they are read again.
  const keys = resolvedKeys(leaf).map(({ roving: _, ...key }) =>
    isPositive(key.v) ? key : { ...key, v: TEXT_LINE_HEIGHT * sizeAt(key.t) },
  )
  return propertyValueAt({ ...leaf, keys }, t)
}

function boxOf(group: GraphicGroup | null, source: TextSource, t: number): TextStyle['box'] {
  const leaf = findLeafProperty(group, 'box')
  const value = leaf && propertyValueAt(leaf, t)
  // Width and height come from the same place, never one from the leaf and one from the source. If
  // either is not positive, there is no frame.
  const [w, h] = leaf ? listIn(value) : [source.box?.w, source.box?.h]
  return isPositive(w) && isPositive(h) ? { w, h } : undefined
}

function compute(group: GraphicGroup | null, source: TextSource, t: number): TextStyle {
  const read = (field: TextField) => fieldAt(group, source, field, t)
  const text = (field: 'content' | 'font' | 'color' | 'strokeColor') => {
    const value = read(field)
    return typeof value === 'string' ? value : DEFAULT_TEXT_STYLE[field]
  }
  const number = (field: TextField) => finiteOr(read(field), 0)
  const leadingLeaf = findLeafProperty(group, 'leading')
  // Takes a time of its own because keyedLeadingAt needs the size at each key, not only at t.
  const sizeAt = (at: number) => finiteOr(fieldAt(group, source, 'size', at), DEFAULT_TEXT_STYLE.size)
  // Only a leading with keys takes the special way; a single value is read like any other field.
  const leading = leadingLeaf?.keys.length ? keyedLeadingAt(leadingLeaf, t, sizeAt) : read('leading')
  const italic = read('italic')
  const overFill = read('strokeOverFill')
  const box = boxOf(group, source, t)
  return {
    content: text('content'),
    font: text('font'),
    // Letters of another weight than their font has would be thickened.
    weight: snapFontWeight(text('font'), number('weight') || DEFAULT_TEXT_STYLE.weight),
    italic: italic === true || italic === 'italic',
    size: sizeAt(t),
    color: text('color'),
    strokeColor: text('strokeColor'),
    strokeWidth: number('strokeWidth'),
    strokeOverFill: overFill === true || overFill === 1,
    tracking: number('tracking'),
    leading: isPositive(leading) ? leading : 'auto',
    baselineShift: number('baselineShift'),
    caps: TEXT_CAPS.find((caps) => caps === read('caps')) ?? 'normal',
    align: TEXT_ALIGNS.find((align) => align === read('align')) ?? 'center',
    indentLeft: number('indentLeft'),
    indentRight: number('indentRight'),
    indentFirst: number('indentFirst'),
    spaceBefore: number('spaceBefore'),
    spaceAfter: number('spaceAfter'),
    ...(box && { box }),
  }
}

/**
 * One shared object, so that layers without a text source pass the identity check of the cache.
 */
const NO_SOURCE: TextSource = {}
/**
 * Keyed weakly by group, so an entry can go once its group is no longer used.
 */
const still = new WeakMap<GraphicGroup, { source: TextSource; style: TextStyle }>()

/**
 * Looks at direct leaves only. Keys inside nested groups, such as those of animators, do not
 * hinder the cache, as textAnimatorsAt reads them separately.
 */
const isStill = ({ children }: GraphicGroup) =>
  children.every((entry) => isPropertyGroup(entry) || entry.keys.length === 0)

/** The text and typography that a layer shows at a time; the same record as long as nothing in it moves. */
export function textStyleAt({ root, source }: Pick<GraphicLayer, 'root' | 'source'>, t: number): TextStyle {
  const group = findGroup(root, 'text')
  const text = source?.text ?? NO_SOURCE
  const known = group && still.get(group)
  // The group alone is not enough: fields without a leaf come from the source, so a new source
  // makes the stored style stale.
  if (known && known.source === text) return known.style
  const style = compute(group, text, t)
  // The stored record is handed to later callers as it is, so none of them may change it.
  if (group && isStill(group)) still.set(group, { source: text, style })
  return style
}

/** Whether its paragraphs lie apart or away from the edges of their frame. */
export const hasIndents = ({ indentLeft, indentRight, indentFirst, spaceBefore, spaceAfter }: TextStyle) =>
  [indentLeft, indentRight, indentFirst, spaceBefore, spaceAfter].some((length) => length !== 0)
