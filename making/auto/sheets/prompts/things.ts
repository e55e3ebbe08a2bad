import type { Entity } from '@/making/script'
import { labelled } from '../../prompts/words'
import type { PackView } from '../views'
import {
  FIDELITY,
  linesOf,
  ONE_PICTURE,
  ONE_ROW,
  PLAIN_ROW,
  QUALITY,
  realObjectClause,
  turnaroundFigureClause,
} from './clauses'

const ALONE = 'A clean neutral studio background with soft even lighting. No person, hand or head beside it.'

/** Things are drawn from all sides first. */
export const objectTurnaroundPrompt = ({ name, descriptor, real }: Entity): string =>
  linesOf(
    `A PRODUCT TURNAROUND of ONE object: ${name}, exactly as in the supplied pictures: the same shape, proportions, materials, colours, decoration and markings.`,
    real && realObjectClause(name),
    `${name}: ${descriptor}`,
    'The same object four times side by side, from left to right, evenly spaced, at the same size: (1) from the FRONT, (2) at THREE-QUARTERS, (3) exactly from the SIDE, (4) from the BACK. The whole object in each, nothing overlapping, no hands and nobody beside it.',
    PLAIN_ROW,
    QUALITY,
    ONE_ROW,
  )

export const objectMasterPrompt = ({ name }: Entity): string =>
  linesOf(
    `${name} — the object alone, three-quarter view, whole object in frame, filling it.`,
    'It is exactly the object of the turnaround picture: the same shape, proportions, materials, colours, decoration and markings.',
    FIDELITY,
    ALONE,
    ONE_PICTURE,
  )

/** For engines that look at no pictures, and so draw no turnaround first. */
export const objectFromWordsPrompt = ({ name, descriptor, real }: Entity): string =>
  linesOf(
    `A studio photograph of ONE object: ${name}, alone, three-quarter view, whole object in frame, filling it.`,
    real && realObjectClause(name),
    labelled(`${name}: `, descriptor),
    ALONE,
    ONE_PICTURE,
  )

const SIDES: Readonly<Partial<Record<PackView, string>>> = {
  front: 'seen exactly from the FRONT, whole object in frame',
  side: 'seen exactly from the SIDE, whole object in frame',
  back: 'seen exactly from BEHIND, whole object in frame',
}

/** One side of a thing that has been drawn already. */
export const objectViewPrompt = ({ name }: Entity, view: PackView): string =>
  linesOf(
    `${name}, exactly the object in the supplied pictures: ${SIDES[view] ?? 'a close detail of its most telling part, sharp enough to read its markings'}.`,
    turnaroundFigureClause(view),
    FIDELITY,
    ALONE,
    ONE_PICTURE,
  )

export const objectSheetPrompt = (
  { name, descriptor, real }: Entity,
  { fromFilm = false }: { fromFilm?: boolean } = {},
): string =>
  linesOf(
    `A PRODUCT REFERENCE SHEET of ONE object: ${name}${fromFilm ? ', exactly the one in the supplied pictures' : ''}, with its shape, size, proportions, materials, colours, decoration and markings.`,
    fromFilm
      ? 'Only the object is taken from the pictures: no person, no head, no hands, no room.'
      : real && realObjectClause(name),
    labelled(`${name}: `, descriptor),
    'On one plain light grey seamless background:',
    '- LEFT HALF: the object large, at a three-quarter view from slightly above.',
    '- RIGHT HALF: the same object three more times, smaller, side by side in three equal columns: from the front, from the side, from the back.',
    'All four are exactly the same object. Soft even light, sharp, crisp, finely detailed. No text, no labels, no frames.',
  )
