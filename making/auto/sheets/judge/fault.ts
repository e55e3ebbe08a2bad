import { counted } from '@/common/basics'
import type { JudgeExpectation } from './expectation'
import { otherObjects } from './question'
import type { JudgeVerdict } from './verdict'

/** Why a picture is wrong, for the user, and what its next attempt is told. */
export interface PictureFault {
  reason: string
  /** Empty where no words help. */
  fix: string
}

function peopleFix(expected: number): string {
  if (expected === 0)
    return 'There must be NO person in the picture — the figure in it is a fault; draw the scene with nobody in it.'
  return expected === 1
    ? 'Exactly ONE person in the picture, seen once — a second figure, a reflection, a duplicate or a second view of the same person is a fault.'
    : `Exactly ${expected} people in the picture, each seen once — any further figure or duplicate is a fault.`
}

/** Who or what is missing or too many. */
function countFault({ people, product }: JudgeExpectation, verdict: JudgeVerdict): PictureFault | null {
  const seen = verdict.people
  if (people !== undefined && seen !== null && seen !== people)
    return {
      reason: `zeigt ${counted(seen, 'Person', 'Personen')} statt ${people}`,
      fix: peopleFix(people),
    }
  if (product && verdict.productVisible === false)
    return {
      reason: `zeigt „${product}" nicht`,
      fix: `${product} must be clearly visible in the picture.`,
    }
  return null
}

export function judgeFault(expectation: JudgeExpectation, verdict: JudgeVerdict): PictureFault | null {
  const { shows, noText, product, photo } = expectation
  const fault = shows && verdict.shows !== false ? null : countFault(expectation, verdict)
  if (fault) return fault
  if (shows && verdict.shows === false)
    return { reason: 'zeigt etwas anderes als das Drehbuch', fix: `The picture must show this: ${shows}.` }
  if (noText !== false && verdict.text)
    return {
      reason: 'enthält Schrift',
      fix: 'Nothing is written over the picture: no captions, subtitles or watermarks. Signs and labels that belong to what it shows stay.',
    }
  if (product && photo && verdict.productMatches === false)
    return {
      reason: `„${product}" sieht nicht aus wie das echte Produkt`,
      fix: `${product} must look exactly like the attached photograph of it — the same container, the same label design, the same colours; do not redesign it.`,
    }
  return null
}

/** Who stands on the other side and what is missing; that is noted and costs no picture. */
export function placementFaults(
  expectation: JudgeExpectation,
  { sides = [], objectsVisible = [] }: JudgeVerdict,
): { swapped: string[]; missing: string[] } | null {
  const opposite = { left: 'right', right: 'left' } as const
  const swapped = (expectation.placed ?? [])
    .filter(({ side }, index) => sides[index] === opposite[side])
    .map(({ name }) => name)
  const missing = otherObjects(expectation)
    .filter((_, index) => objectsVisible[index] === false)
    .map(({ name }) => name)
  return swapped.length + missing.length > 0 ? { swapped, missing } : null
}
