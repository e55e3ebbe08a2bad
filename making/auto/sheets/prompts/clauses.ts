/*
 * Sentences that several picture prompts share, kept in one place so that people, objects and film
 * pictures are asked for in the same words. Some are constants, others depend on the style, the
 * gear or the view. The prompt builders pick from them and put them together with `linesOf`. They
 * have to agree within one prompt: a clause that forbids several figures can't stand beside one
 * that asks for a row.
 */
import { type Entity, isDrawnLook, type ReferenceItem, type StyleBible } from '@/making/script'
import { joinPresent, labelled } from '../../prompts/words'
import { type PackView, TURNAROUND_FIGURES } from '../views'

/**
 * Takes false as well, so that a prompt can write a line as `condition && text`.
 */
export const linesOf = (...lines: (string | false)[]): string => joinPresent(lines, '\n')

/**
 * For prompts that want a single view. It forbids turnaround sheets by name, so those use
 * `ONE_ROW` instead.
 */
export const ONE_PICTURE =
  'No text, no labels, no captions, no watermark, no border, no collage, no turnaround sheet: never several views or figures in one image.'
/**
 * For pictures with several figures on purpose: it forbids frames and scenery, but not a second
 * view.
 */
export const ONE_ROW =
  'No text, no labels, no captions, no numbers, no arrows, no watermark, no border, no frames between the figures, no scenery.'
export const FIDELITY =
  'Do not redesign, beautify or stylise the subject, and make it neither older nor younger. Add nothing, remove nothing, and invent nothing that the reference does not show.'
export const QUALITY =
  'A clean, sharp, crisp, finely detailed high-resolution picture in sharp focus, without noise, grain, blur or compression artefacts.'
/** Pixels are what pixel art is made of. */
export const sheetNegative = (look: string): string =>
  `noise, film grain, grainy, blurry, soft focus, jpeg artifacts, ${/pixel/i.test(look) ? '' : 'pixelated, low resolution, '}oversharpened halos`
/** Of a look that was read off a film, the medium is told by itself. */
export const isDrawnStyle = ({ look, medium = '' }: Pick<StyleBible, 'look' | 'medium'>): boolean =>
  isDrawnLook(`${look}. ${medium}`)
/** A photograph is never a drawing. */
export const studioPicture = (style: StyleBible): string =>
  `A studio ${isDrawnStyle(style) ? 'picture' : 'photograph'}`
/**
 * Has no full stop, because callers add one or go on with ", minimal perspective distortion".
 * `styleFrameWording` searches for "soft even studio lighting" and "neutral studio background" in
 * finished prompts; other words here would keep the studio light where a style picture should give
 * it.
 */
export const STUDIO =
  'A neutral studio background with no environment, soft even studio lighting, eye-level camera, natural realistic proportions'
/**
 * Says "light", not "lighting", and names no studio, so `styleFrameWording` leaves this sentence
 * as it is.
 */
export const PLAIN_ROW = 'Plain light grey seamless background, soft even light, no perspective distortion.'
/**
 * Sets the pose of a master picture. Views drawn later name their own angle and must not carry
 * this sentence.
 */
export const ONE_FIGURE =
  'One full-length figure, head to toe, one view only: explicitly not a turnaround, not a character sheet, no second copy of the person. Standing at ease, facing the camera at roughly a three-quarter angle, neutral expression.'

/**
 * Gives reality the last word, since a descriptor may hold details that the real thing lacks.
 */
export const realObjectClause = (name: string): string =>
  `This is a real ${name}. Draw it as such a thing looks in reality: its true colours, markings, shape and proportions. The description only adds detail; where it contradicts reality, reality wins.`

/**
 * Goes with the descriptor in the same prompt and settles which of the two wins.
 */
export const realPersonClause = (name: string): string =>
  `This is the real ${name} — the actual, publicly known person. Draw their real face, hair, build, age and skin. The description only adds to it; where it contradicts, the real likeness wins. Invent no scar, mark or feature that they lack.`

/**
 * Ends both forms of `carryClause`, so it holds with and without gear.
 */
const NOTHING_BEHIND =
  'Nothing is attached to the back or shoulders that is not listed: no chair back, throne, wings, spikes, frame, cables or structure behind the body.'

/** Picture models like to arm people. */
export const carryClause = ({ gear }: Pick<Entity, 'gear'>): string =>
  gear.trim()
    ? `Every carried item listed is worn or held as the character would carry it, and fully visible. Nothing else is carried: no other weapon, bag, pack, bow or quiver. ${NOTHING_BEHIND}`
    : `The hands are empty. Nothing is carried, worn on the back or slung: no bag, backpack, weapon, bow, quiver, pack or satchel. ${NOTHING_BEHIND}`

/**
 * Compared in lower case, so a role "Worn" counts too. Items with these roles stay with the
 * person.
 */
const ON_THE_BODY = ['held', 'worn']

/** What stands around somebody in a film is not a part of them. */
export function onlyThePersonClause(items: readonly ReferenceItem[] = []): string {
  // An item "crown" with the role "worn" drops out of this list and so stays on the person; an
  // item "throne" with another role is named as something to leave out.
  const around = items
    .filter(({ role }) => !ON_THE_BODY.includes(role.toLowerCase()))
    .map(({ name, usedBy }) => name + labelled(' (', usedBy, ')'))
  // Starts with a space because it is appended straight to a finished sentence.
  return ` Only the PERSON is taken from picture 1: any chair, throne, wall, machine or structure behind or around them is furniture or the room and is left out${labelled(' — in this film: ', around.join('; '))}.`
}

export function turnaroundFigureClause(view: PackView): string {
  // A view that has no figure in the turnaround gives an empty clause, so callers can put it in
  // for each view without asking first.
  const figure = TURNAROUND_FIGURES[view]
  return figure
    ? `The turnaround picture shows the subject four times. This picture shows ONLY its ${figure} figure, at exactly that angle, with that face, those clothes and colours: alone, large, filling the picture. One figure, one view.`
    : ''
}
