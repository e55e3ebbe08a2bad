import type { Entity } from '@/making/script'
import { inFrame } from '../../prompts/people'
import type { Seen } from '../../prompts/seen'
import { labelled, withoutEnd } from '../../prompts/words'
import type { PackKey } from '../views'

/** What a picture has to show. */
export interface JudgeExpectation {
  /** In words. Whether it shows that counts for a shot, and numbers only say what is wrong. */
  shows?: string
  /** Exactly so many. */
  people?: number
  /** False where letters are no fault. */
  noText?: boolean
  /** A thing that must be seen. */
  product?: string
  /** A photo of it, as base64. */
  photo?: string
}

/** Several figures in one picture are what sheets and turnarounds are for. */
const NOT_COUNTED: readonly PackKey[] = ['turnaround', 'sheet']

/** Of one view of a sheet; null for what is not looked at. */
export function viewExpectation(
  { kind, name, animal }: Entity,
  view: PackKey,
  photo?: string,
): JudgeExpectation | null {
  if (kind === 'character')
    return NOT_COUNTED.includes(view) ? null : { people: animal ? undefined : 1, noText: true }
  if (kind === 'environment') return { people: 0, noText: true }
  return { people: 0, product: name, photo, noText: true }
}

/** Of the picture that a shot begins with. */
export function shotExpectation(seen: Seen, photo?: string): JudgeExpectation {
  const { shot, subjects, people, shoulder } = seen
  const thing = subjects.find(({ kind }) => kind === 'object')
  const who = inFrame(seen)
  // Whoever counts people may take a hare in trousers for one, or not; nobody counts hands and crowds.
  const isCounted =
    shot.framing !== 'detail' && !shot.others && !shoulder && !people.some(({ animal }) => animal)
  return {
    shows: `${withoutEnd(shot.action)}${labelled('; in it: ', who)}`,
    people: isCounted ? people.length : undefined,
    ...(thing && { product: thing.name, photo }),
    noText: true,
  }
}
