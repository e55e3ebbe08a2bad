/*
 * Writes the prompts for characters: a master picture, a turnaround, single views, a group, and
 * one wide sheet that replaces the separate pictures. The master sets how somebody looks, from
 * words or from a supplied face, and the later prompts point to "the supplied pictures" instead of
 * describing the person again. Those therefore need such pictures to be attached. Sentences on
 * background, gear and quality come from the shared clauses, so that all pictures of one person
 * fit together.
 */
import type { Entity, StyleBible } from '@/making/script'
import { studioStyle } from '../../prompts/look'
import { groupOf } from '../../prompts/people'
import { labelled } from '../../prompts/words'
import type { PackView } from '../views'
import {
  carryClause,
  FIDELITY,
  linesOf,
  ONE_FIGURE,
  ONE_PICTURE,
  ONE_ROW,
  QUALITY,
  realPersonClause,
  STUDIO,
  studioPicture,
  turnaroundFigureClause,
} from './clauses'

/** Those who are always seen together are drawn together, in one picture. */
export const groupPrompt = ({ name, descriptor, wardrobe, gear, ...group }: Entity, styleBible: StyleBible) =>
  linesOf(
    `${studioPicture(styleBible)} of a group of ${groupOf(group)} side by side, full length from head to toe, each another one with a face of their own: ${name}.`,
    `${name}: ${descriptor}`,
    labelled('Wearing: ', wardrobe),
    labelled('With: ', gear),
    `${STUDIO}.`,
    'No text, no labels, no border, no collage: one picture, everybody in it once.',
  )

/** Somebody as they are; all other pictures follow this one. */
export function characterMasterPrompt(
  entity: Entity,
  styleBible: StyleBible,
  { fromFace = false }: { fromFace?: boolean } = {},
): string {
  // `must` and `real` only matter when the person is drawn from words; with a supplied face the
  // picture decides.
  const { name, descriptor, wardrobe, gear, must, real } = entity
  // Shared by both forms of the master. The limit to one person, seen once, stands at the end in
  // each case.
  const ending = [
    labelled('STYLE: ', studioStyle(styleBible)),
    'Exactly one person in the picture, seen once.',
    ONE_PICTURE,
  ]
  // Leaves out descriptor, wardrobe and the "Always" list, because picture 1 already shows them
  // and words could contradict it. Gear is still named, as `carryClause` speaks of the items
  // listed.
  if (fromFace)
    return linesOf(
      `${studioPicture(styleBible)} of ONE person: ${name}, exactly the person in picture 1: the same face, hair, age, build, clothes, colours and accessories.`,
      labelled('With: ', gear),
      ONE_FIGURE,
      carryClause(entity),
      `${STUDIO}.`,
      ...ending,
    )
  // Without a picture the words have to carry everything, so the look is described in full. The
  // clause on a real person stands before the descriptor, which it ranks below the true likeness.
  // The line on face, clothing and footwear asks for all that later views will have to copy.
  return linesOf(
    `${studioPicture(styleBible)} of ONE person: ${name}.`,
    real && realPersonClause(name),
    `${name}: ${descriptor}`,
    labelled('Wearing: ', wardrobe),
    labelled('With: ', gear),
    labelled('Always: ', must.join('; '), '.'),
    ONE_FIGURE,
    carryClause(entity),
    `${STUDIO}, minimal perspective distortion.`,
    'Face, hairstyle, body proportions, clothing construction, colours, accessories and footwear are all clearly visible and precisely defined.',
    ...ending,
  )
}

/**
 * Needs the master as a supplied picture, since neither descriptor nor wardrobe is given here. The
 * four angles have a fixed order from left to right: front, three-quarter, profile, back.
 * `turnaroundFigureClause` later points to one of these figures, so number and angles have to stay
 * in line with it. It ends with `ONE_ROW`, because `ONE_PICTURE` would forbid the very row that is
 * asked for.
 */
export const characterTurnaroundPrompt = (entity: Entity): string =>
  linesOf(
    `A CHARACTER TURNAROUND of ONE person: ${entity.name}, exactly as in the supplied pictures: the same face, hair, age, build, clothes, colours, headwear, glasses and accessories.`,
    labelled('With: ', entity.gear),
    'The same person four times side by side, from left to right, evenly spaced, at the same size and height, full length, standing straight, arms relaxed, neutral expression: (1) from the FRONT, facing the camera; (2) a THREE-QUARTER view, turned 45 degrees to the left; (3) an exact SIDE PROFILE, turned 90 degrees, facing the left edge, with one eye, nose and chin in profile; (4) from the BACK, the back of the head and the clothes, no face.',
    'All four are unmistakably the same person with identical face, hairstyle, colours, materials and accessories, each seen correctly from its own side.',
    carryClause(entity),
    'Plain light grey seamless background, soft even light, eye-level camera, no perspective distortion.',
    QUALITY,
    ONE_ROW,
  )

/**
 * Same layout as the sheet of a person, with two heads on the left and four whole figures on the
 * right, six in all. The pose is that of its kind instead of standing straight with arms relaxed.
 * Gear is introduced as worn, and `carryClause` is left out because it speaks of hands, bags and
 * weapons.
 */
const animalSheetPrompt = ({ name, gear }: Entity): string =>
  linesOf(
    `A CHARACTER REFERENCE SHEET of ONE animal: ${name}, with the body, limbs and posture of its kind, never like a human.`,
    labelled('Wearing: ', gear),
    'One wide picture on one plain light grey seamless background:',
    '- LEFT THIRD: two large close-ups of the head, one above the other with a clear gap: above exactly from the front, below at three-quarters.',
    '- RIGHT TWO THIRDS: the same animal four times, whole, side by side in four equal columns with clear gaps, at the same size, standing still as its kind does: from the FRONT; at THREE-QUARTERS; in exact SIDE PROFILE; from the BACK.',
    'All six show unmistakably the same animal with identical head, body, markings and colours. Nothing touches or overlaps, and the background is empty up to all four corners.',
    'Soft even light, eye-level camera, no perspective distortion.',
    QUALITY,
    ONE_ROW,
  )

/**
 * With `fromFilm` the first sentence ties the person to the supplied pictures; without it only the
 * name stands there. The descriptor is not part of this text in either case. Thirds, equal
 * columns, clear gaps and an empty background are needed for cutting: figures that touch or
 * overlap could not be separated cleanly, so a change of the layout has to be made in `cutSheet`
 * as well.
 */
const personSheetPrompt = (entity: Entity, fromFilm: boolean): string =>
  linesOf(
    `A CHARACTER REFERENCE SHEET of ONE person: ${entity.name}${fromFilm ? ', exactly the person in the supplied pictures: the same face, hair, age, build, clothes, colours, headwear, glasses and accessories' : ''}.`,
    labelled('With: ', entity.gear),
    'One wide picture on one plain light grey seamless background:',
    '- LEFT THIRD: two large close-ups of the face, one above the other with a clear gap: above the face exactly from the front, below the face at three-quarters.',
    '- RIGHT TWO THIRDS: the same person four times, full length from head to toe, side by side in four equal columns with clear gaps, at the same size, standing straight, arms relaxed: from the FRONT; at THREE-QUARTERS; in exact SIDE PROFILE; from the BACK, no face.',
    'All six show unmistakably the same person with identical face, hairstyle, clothes and colours. Nothing touches or overlaps, and the background is empty up to all four corners.',
    carryClause(entity),
    'Soft even light, eye-level camera, no perspective distortion.',
    QUALITY,
    ONE_ROW,
  )

/** Six figures whose places are known: `cutSheet` takes them apart again. */
export const characterSheetPrompt = (entity: Entity, { fromFilm }: { fromFilm: boolean }): string =>
  entity.animal ? animalSheetPrompt(entity) : personSheetPrompt(entity, fromFilm)

/**
 * Views that are missing here are asked for as a close detail of clothes and accessories. Master
 * and turnaround have prompts of their own and don't come this way through `packViewPrompt`. The
 * names matter as well: only views that start with "body" get `carryClause`, since a close-up of
 * the face shows neither hands nor back. The view from behind says "no face", so that none is
 * drawn on the back of the head.
 */
const CLOSE_UPS: Readonly<Partial<Record<PackView, string>>> = {
  faceFront:
    'a close-up of the face and shoulders, exactly from the FRONT, looking into the camera, filling the picture',
  face34: 'a close-up of the face and shoulders at a THREE-QUARTER angle, filling the picture',
  bodyFront: 'the full figure from head to toe, exactly from the FRONT',
  bodyProfile: 'the full figure from head to toe, in exact SIDE PROFILE',
  bodyBack: 'the full figure from head to toe, from BEHIND: the back of the head and the clothes, no face',
}

/** One side of somebody who has been drawn already. */
export const characterViewPrompt = (entity: Entity, view: PackView): string =>
  linesOf(
    `${entity.name}, exactly the person in the supplied pictures: ${CLOSE_UPS[view] ?? 'a close detail of their clothes and accessories'}.`,
    turnaroundFigureClause(view),
    FIDELITY,
    view.startsWith('body') && carryClause(entity),
    `${STUDIO}.`,
    'Exactly one person in the picture, seen once.',
    ONE_PICTURE,
  )
