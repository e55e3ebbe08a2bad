/*
 * Computes how each piece of a text looks at a time when several animators act on it together.
 * Each enabled animator splits the text by its own unit and turns an amount, or a value between a
 * start and a target, into transforms for its units. The split with the most units then gives the
 * pieces. Coarser units are laid over these, their transforms are merged, and the result leaves as
 * CSS and as plain numbers. The functions here keep no state between calls.
 */
import type { CSSProperties } from 'react'
import { clamp01 } from '@/common/basics'
import { seededPermutation } from '@/common/random'
import { fromToProperties, isFromTo, wayOf } from './fromTo'
import {
  combineSelectorAmounts,
  offsetKeyframeValue,
  randomShift,
  rangeSelectorAmount,
  splitTextUnits,
  wiggledAmount,
} from './selector'
import type {
  AnimatedTextUnit,
  AnimatorProperties,
  TextAnimator,
  TextRangeSelector,
  UnitTransforms,
} from './types'

const BASES = { character: 'characters', word: 'words', line: 'lines' } as const

/** Both forms of an animator as the full one. */
function fullForm(animator: TextAnimator): { selector: TextRangeSelector; properties: AnimatorProperties } {
  // A range selector wins over the short form, whose range and property fields are then not read.
  if (animator.rangeSelector)
    return { selector: animator.rangeSelector, properties: animator.properties ?? {} }
  const { rangeStart, rangeEnd, rangeShape, rangeType = 'character', randomOrder, seed } = animator
  const { property = 'opacity', targetValue = 100 } = animator
  return {
    selector: {
      start: rangeStart,
      end: rangeEnd,
      shape: rangeShape,
      basedOn: BASES[rangeType],
      randomOrder,
      seed,
    },
    properties: { [property]: targetValue },
  }
}

const TURNED = ['rotation', 'rotationX', 'rotationY', 'rotationZ', 'skew', 'tracking', 'blur'] as const

/**
 * Amount 0 gives the resting look and amount 1 the full values. A scale of 150 at amount 0.5
 * becomes 1.25, and an opacity of 0 at amount 0.25 becomes 0.75.
 */
function transformsAt(properties: AnimatorProperties, amount: number): UnitTransforms & { opacity?: number } {
  const { posX, posY, posZ, scale, scaleX, scaleY, baselineShift, opacity, lineSpacing } = properties
  // Undefined is passed on instead of 0, so that a property the animator does not name stays out
  // of the result.
  const part = (value: number | undefined) => (value === undefined ? undefined : Number(value) * amount)
  const factor = (percent = 100) => (100 + (Number(percent) - 100) * amount) / 100
  // A baseline shift has no transform of its own; it is added to posY as vertical movement.
  const shift = part(baselineShift)
  const isScaled = scale !== undefined || scaleX !== undefined || scaleY !== undefined
  const moved: UnitTransforms & { opacity?: number } = {
    translateX: part(posX),
    translateY: shift === undefined ? part(posY) : (part(posY) ?? 0) + shift,
    translateZ: part(posZ),
    ...(isScaled && { scaleX: factor(scale ?? scaleX), scaleY: factor(scale ?? scaleY) }),
    ...Object.fromEntries(TURNED.map((name) => [name, part(properties[name])])),
    lineSpacing: part(lineSpacing),
    fillColor: properties.fillColor,
    strokeColor: properties.strokeColor,
    strokeWidth: properties.strokeColor ? (properties.strokeWidth ?? 1) : undefined,
    opacity: opacity === undefined ? undefined : 1 - amount * (1 - Number(opacity) / 100),
  }
  // Undefined entries must go: Object.assign in together() would copy them over the values of an
  // earlier animator.
  return Object.fromEntries(Object.entries(moved).filter(([, value]) => value !== undefined))
}

/** The style of a piece that is moved and coloured like this. */
function styleOf(text: string, at: UnitTransforms & { opacity?: number }): CSSProperties {
  const { translateX = 0, translateY = 0, translateZ = 0, scaleX = 1, scaleY = 1 } = at
  const { rotation = 0, rotationX = 0, rotationY = 0, rotationZ = 0, skew = 0, blur = 0 } = at
  // The order matters: perspective has to stand before the 3D functions it affects, and with the
  // translation ahead of turning and scaling, the distance stays in plain pixels. Parts at rest
  // are falsy and fall out.
  const transform = [
    (rotationX || rotationY || rotationZ || translateZ) && 'perspective(800px)',
    (translateX || translateY) && `translate(${translateX}px, ${translateY}px)`,
    translateZ && `translateZ(${translateZ}px)`,
    rotation && `rotate(${rotation}deg)`,
    rotationX && `rotateX(${rotationX}deg)`,
    rotationY && `rotateY(${rotationY}deg)`,
    rotationZ && `rotateZ(${rotationZ}deg)`,
    skew && `skewX(${-skew}deg)`,
    (scaleX !== 1 || scaleY !== 1) && `scale(${scaleX}, ${scaleY})`,
  ].filter(Boolean)
  // CSS transforms do not act on plain inline boxes, hence the inline-block.
  return {
    display: 'inline-block',
    ...(transform.length && { transform: transform.join(' ') }),
    ...(at.opacity !== undefined && { opacity: at.opacity }),
    ...(blur > 0 && { filter: `blur(${blur}px)` }),
    ...(at.tracking && { letterSpacing: `${at.tracking}px` }),
    ...(at.lineSpacing && { lineHeight: 1 + at.lineSpacing / 100 }),
    ...(at.fillColor && { color: at.fillColor }),
    ...(at.strokeColor && { WebkitTextStroke: `${at.strokeWidth}px ${at.strokeColor}` }),
    // A lone blank in a box of its own has no width otherwise.
    ...(/^\s+$/.test(text) && { whiteSpace: 'pre' }),
  }
}

/**
 * A null stands for a unit this animator leaves alone: a skipped blank or one outside a from-to
 * range.
 */
type Moved = { text: string; at: (UnitTransforms & { opacity?: number }) | null }

function moveUnits(
  text: string,
  animator: TextAnimator,
  time: number,
  clipDuration: number,
  thisLayer: { id?: string },
): Moved[] {
  const { selector, properties } = fullForm(animator)
  const units = splitTextUnits(text, selector.basedOn)
  const isByCharacter = !selector.basedOn || selector.basedOn === 'characters'
  // Blanks that are skipped take no place in the order, so the animation does not pause at them.
  // Words under a range selector do count the blanks between them.
  const skipsSpaces = isByCharacter || isFromTo(animator)
  const count = skipsSpaces ? units.filter(({ isSpace }) => !isSpace).length : units.length
  // The lower bound keeps a clip without length from dividing by zero.
  const progress = clamp01(time / Math.max(clipDuration, 0.01))
  // Keyframes replace the plain offset, which otherwise grows evenly: an offset of 50 stands at 25
  // halfway through.
  const offset = animator.offsetKeyframes?.length
    ? offsetKeyframeValue(animator.offsetKeyframes, progress)
    : (animator.offset ?? 0) * progress

  // Counts units that are not blank. It relies on map going through them in order, which keeps the
  // index within 0 to count − 1.
  let counted = 0
  return units.map((unit) => {
    if (skipsSpaces && unit.isSpace) return { text: unit.text, at: null }
    const index = skipsSpaces ? counted++ : unit.index
    if (isFromTo(animator)) {
      // The from-to value is already worked out for this time, so it is applied with the full
      // amount of 1.
      const reached = fromToProperties(animator, index, count, time)
      return { text: unit.text, at: reached && transformsAt(reached, 1) }
    }
    const amountOf = (from: TextRangeSelector) => {
      // When uncovering, units swap places, so each place of the range is still taken exactly
      // once. In other random selectors the units keep their places and their offsets are shifted
      // instead.
      const isShuffled = from.randomOrder && from.uncovers
      const place = isShuffled ? seededPermutation(count, from.seed ?? 0)[index]! : index
      const shift = from.randomOrder && !isShuffled ? randomShift(index, from.seed) : 0
      return rangeSelectorAmount(place, count, from, offset + shift, { time, clipDuration, thisLayer })
    }
    // Additional selectors are measured on the units of the main one, with the same offset, and
    // join in list order. The wiggle comes last and so acts on the combined amount.
    let amount = amountOf(selector)
    for (const additional of animator.additionalSelectors ?? [])
      if (additional.enabled !== false)
        amount = combineSelectorAmounts(amount, amountOf(additional), additional.mode)
    if (animator.wigglySelector) amount = wiggledAmount(amount, index, time, animator.wigglySelector)
    return { text: unit.text, at: transformsAt(properties, amount) }
  })
}

const ADDED = ['translateX', 'translateY', 'translateZ', ...TURNED] as const
const MULTIPLIED = ['scaleX', 'scaleY', 'opacity'] as const

/**
 * Shifts and turns of several animators add up, while scales and opacity multiply: two opacities
 * of 0.5 give 0.25. For what is in neither list, such as colours and line spacing, the last
 * animator that sets it wins.
 */
function together(all: NonNullable<Moved['at']>[]): NonNullable<Moved['at']> {
  // This first merge also settles which keys exist; the loops below only replace values that at
  // least one animator has set.
  const sum = Object.assign({}, ...all) as NonNullable<Moved['at']>
  for (const key of ADDED)
    if (sum[key] !== undefined) sum[key] = all.reduce((total, at) => total + (at[key] ?? 0), 0)
  for (const key of MULTIPLIED)
    if (sum[key] !== undefined) sum[key] = all.reduce((product, at) => product * (at[key] ?? 1), 1)
  return sum
}

/** Where each piece of a text begins; lines come without their breaks. */
function placesOf(text: string, units: readonly Moved[]): number[] {
  let end = 0
  return units.map(({ text: piece }) => {
    // Searching from the end of the previous piece lets repeated words or letters find their own
    // place instead of the first match.
    const place = text.indexOf(piece, end)
    end = place + piece.length
    return place
  })
}

/** For each piece the unit that it lies in: what moves a word moves all of its letters. */
function unitsOver(text: string, pieces: readonly Moved[], units: readonly Moved[]): readonly Moved[] {
  // The animator that supplied the pieces needs no mapping.
  if (units === pieces) return units
  const places = placesOf(text, units)
  let unit = 0
  return placesOf(text, pieces).map((place) => {
    // Both lists of places rise, so one pass is enough. With units at 0, 2 and 3, a piece at 4
    // belongs to the third. Past the last unit the comparison with undefined is false, which ends
    // the loop.
    while (places[unit + 1]! <= place) unit++
    return units[unit]!
  })
}

/** How long the animators take to bring all of a text. */
export function secondsIn(text: string, animators: readonly TextAnimator[]): number {
  const ways = animators
    .filter((animator) => animator.enabled !== false && isFromTo(animator))
    .map((animator) => {
      // Blanks are left out of the count as in moveUnits; otherwise this duration would not match
      // the movement.
      const units = splitTextUnits(text, fullForm(animator).selector.basedOn)
      return wayOf(animator, units.filter(({ isSpace }) => !isSpace).length)
    })
  // The 0 covers an empty list, for which Math.max alone would give −Infinity.
  return Math.max(0, ...ways)
}

/** The pieces of a text under all its animators at a time; null when none animates it. */
export function applyTextAnimators(
  text: string,
  animators: readonly TextAnimator[],
  time: number,
  clipDuration: number,
  /** Hears what is wrong with their code. */
  clipId?: string,
): AnimatedTextUnit[] | null {
  const results = animators
    .filter(({ enabled }) => enabled !== false)
    .map((animator) => {
      // A piece cut 2 seconds into its title and lasting 3 seconds starts at second 2 of 5, so its
      // movement continues across the cut.
      const { headStart = 0, length = clipDuration + headStart } = animator
      return moveUnits(text, animator, time + headStart, length, { id: clipId })
    })
  const pieces = results.reduce<Moved[]>(
    (finest, units) => (units.length > finest.length ? units : finest),
    [],
  )
  if (!pieces.length) return null
  // Each list now has one entry per piece, which lets the same index be read from all of them
  // below.
  const moves = results.map((units) => unitsOver(text, pieces, units))
  return pieces.map(({ text: piece }, i) => {
    const all = moves.flatMap((units) => units[i]!.at ?? [])
    if (!all.length) return { text: piece, style: {}, transforms: {} }
    // Opacity goes into the style only; the returned transforms do not carry it.
    const { opacity, ...transforms } = together(all)
    return { text: piece, style: styleOf(piece, { ...transforms, opacity }), transforms }
  })
}
