import { isNumber, isRecord, listIn } from '@/common/basics'
import { cutOffNotes, faultOfStart, type Move, percentsFrom, slantNotes, standsThere } from '../moves/course'
import { type MoveProperty, moveNamed, SHAPE_ANIMATION_PROPS, SHAPE_EASINGS, type ShapeKind } from './tables'

export interface ShapeAnimation extends Move {
  property: MoveProperty
  easing: (typeof SHAPE_EASINGS)[number]
}

/** Only an outline can be drawn on or become wider. */
export const needsOutline = (moves: readonly ShapeAnimation[]) =>
  moves.some(({ property }) => property === 'strokeWidth' || property === 'trimEnd')

export const LAYER_MOVES = Object.keys(SHAPE_ANIMATION_PROPS) as MoveProperty[]
export const CLIP_MOVES = LAYER_MOVES.filter((name) => SHAPE_ANIMATION_PROPS[name].length > 0)

/** What is told in percent, with its largest value. */
const PERCENT: Partial<Record<MoveProperty, number>> = { opacity: 100, scale: 500, trimEnd: 100 }

export const isPercentMove = (property: unknown) => moveNamed(String(property)) in PERCENT

function lengthOf({ duration, end }: Record<string, unknown>, start: number): number {
  if (isNumber(duration) && duration > 0) return duration
  if (isNumber(end) && end > start) return end - start
  return isNumber(duration) ? Math.max(0, duration) : 1
}

/** What is there when a move begins, in seconds from the start of what moves, if that says so itself. */
type CurrentValue = (property: MoveProperty, start: number) => number | null | undefined

const USUAL: Partial<Record<MoveProperty, number>> = {
  opacity: 100,
  scale: 100,
  trimEnd: 100,
  strokeWidth: 4,
}

/** A move as a model describes it, complete; null when it can't be one. */
function normalizeShapeAnimation(
  input: unknown,
  kind: ShapeKind,
  label: string,
  messages: string[],
  current: CurrentValue,
  length: number,
  names: readonly MoveProperty[],
): ShapeAnimation | null {
  const refuse = (message: string) => {
    messages.push(`${label}: ${message}`)
    return null
  }
  if (!isRecord(input)) return refuse('Animation muss ein Objekt sein.')
  const property = names.find((name) => name === moveNamed(String(input.property)))
  if (!property) return refuse(`unbekannte Eigenschaft "${input.property}". Erlaubt: ${names.join(', ')}.`)
  if ((property === 'width' || property === 'height') && kind !== 'rectangle')
    return refuse(`"${property}" lässt sich nur bei Rechtecken animieren — nutze "scale".`)
  const start = isNumber(input.start) ? Math.max(0, input.start) : 0
  const late = faultOfStart(start, length)
  if (late) return refuse(late)
  const most = PERCENT[property]
  const ends = {
    from: isNumber(input.from) ? input.from : undefined,
    to: [input.to, input.value].find(isNumber),
  }
  const { from = current(property, start), to } = most ? percentsFrom(ends, most) : ends
  if (to === undefined || !isNumber(from))
    return refuse('"to" (and "from", unless it starts from the current value) must be numbers.')
  if (ends.from === undefined && from === to) return refuse(standsThere(property, to))
  const easing = SHAPE_EASINGS.find((name) => name === input.easing) ?? 'ease-in-out'
  const duration = lengthOf(input, start)
  messages.push(...cutOffNotes(`${label}: ${property}`, { start, duration, to }, length))
  return { property, from, to, start, duration, easing }
}

/** A list of moves of what lasts so many seconds; one without a start value goes on from where the last of its property ended. */
export function normalizeShapeAnimations(
  inputs: unknown,
  kind: ShapeKind,
  label: string,
  messages: string[],
  own: CurrentValue,
  length: number,
  names = CLIP_MOVES,
): ShapeAnimation[] {
  const moves: ShapeAnimation[] = []
  const now = (property: string, start: number) =>
    own(property as MoveProperty, start) ?? USUAL[property as MoveProperty] ?? 0
  const before: CurrentValue = (property, start) =>
    moves.findLast((move) => move.property === property)?.to ?? now(property, start)
  const list = listIn(inputs)
  list.forEach((input, index) => {
    const move = normalizeShapeAnimation(input, kind, `${label}[${index}]`, messages, before, length, names)
    if (move) moves.push(move)
  })
  messages.push(...slantNotes(moves, now))
  return moves
}
