/*
 * Puts together what an image engine needs to draw one view of an entity: prompt, reference
 * pictures and negative. `orderFor` takes its references from one of three sources: stills of a
 * reference film, a person’s face in that film, or views already in the pack. A style frame may
 * then be added to a master view, with its own wording in the prompt. The returned `isFromFilm` is
 * what `negativeFor` expects as its last argument.
 */
import type { ReferenceImage } from '@/making/generation'
import type { Entity, Storyboard } from '@/making/script'
import { cleanStyleText, withoutPeople } from '../../prompts/look'
import { joinPresent, labelled } from '../../prompts/words'
import {
  objectFromFilmClause,
  packViewPrompt,
  personFromFilmClause,
  placeFromFilmClause,
  sheetNegative,
  styleFrameWording,
} from '../prompts'
import { packReferenceLabel, pickStyleFrame } from '../references'
import { type PackView, VIEW_NEGATIVES } from '../views'
import type { DrawOptions, ReferencePack, StyleFrame } from './options'

export interface ViewOptions extends DrawOptions {
  styleFrames?: readonly StyleFrame[]
}

export interface Job {
  entity: Entity
  view: PackView
}

/** The first picture of an entity: all others follow it. */
const rootView = ({ kind }: Entity): PackView => (kind === 'object' ? 'turnaround' : 'master')

/** What one view is drawn from; null when the picture that it follows is missing. */
export function orderFor(
  { entity, view }: Job,
  pack: ReferencePack,
  { styleBible, referenceItems }: Storyboard,
  { engine, looks = {}, faces = {}, faceViews = {}, styleFrames = [] }: ViewOptions,
): { prompt: string; references: ReferenceImage[]; isFromFilm: boolean } | null {
  const { id, name, kind } = entity
  const takesPictures = engine.refImages
  const isPerson = kind === 'character'
  // Film stills serve only the first view of a thing or place: the turnaround of an object, the
  // master of an environment. People come in through `faces` instead.
  const film = takesPictures && !isPerson && view === rootView(entity) ? (looks[id] ?? []) : []
  const face = takesPictures && isPerson ? faces[id] : undefined
  // Further moments of a person count only beside a main face; without one they are ignored.
  const others = face ? (faceViews[id] ?? []) : []
  const isFromFace = Boolean(face) && view === 'master'
  const asked = packViewPrompt(entity, view, styleBible, { fromFace: isFromFace, fromWords: !takesPictures })
  // A thing of which there is a photo looks like it from all sides.
  const from: readonly PackView[] = view === 'turnaround' && pack.master ? ['master'] : asked.from

  // The first source that applies wins: with film stilIs at hand, pictures in the pack are not
  // used for this view.
  let { prompt } = asked
  let references: ReferenceImage[]
  if (film.length > 0) {
    prompt += `\n${kind === 'object' ? objectFromFilmClause(entity, film.length) : placeFromFilmClause(film.length)}`
    references = film.map((picture, index) => ({
      ...picture,
      label:
        kind === 'object'
          ? `${name} in the reference film (view ${index + 1}) — take the object only`
          : `the place in the reference film (view ${index + 1}) — for the room only, its people left out, every person removed`,
    }))
  } else if (isFromFace) {
    prompt += `\n${personFromFilmClause(referenceItems, { hasMore: others.length > 0 })}`
    references = [
      { ...face!, label: 'the person in the reference film' },
      ...others.map((picture, index) => ({
        ...picture,
        label: `the same person in the reference film, another moment and angle (${index + 1})`,
      })),
    ]
  } else {
    // Sources without a picture in the pack are skipped, so one of several is enough.
    references = (takesPictures ? from : []).flatMap((source) => {
      const picture = pack[source]
      if (!picture) return []
      return kind === 'environment'
        ? {
            ...picture,
            role: 'material' as const,
            label: `${name} seen in ANOTHER direction — take its materials, colours, banners and light only, not its view`,
          }
        : { ...picture, label: packReferenceLabel(entity, source) }
    })
    // This comes before the film’s face is added below; afterwards the list would no longer be
    // empty and a missing pack picture would go unnoticed.
    if (from.length > 0 && references.length === 0) return null
    if (view === 'turnaround' || view.startsWith('face')) {
      if (face)
        references.push({
          ...face,
          label: `${name} in the reference film — the exact real face and likeness`,
        })
      // `others` is empty without a face, so this picture never comes without the one above.
      if (others[0])
        references.push({
          ...others[0],
          label: `${name} in the reference film, another moment — the exact real face and likeness`,
        })
    }
  }

  // A master drawn from a film face is styled too; one drawn from film stills is not, nor is any
  // object.
  const isStyled = takesPictures && film.length === 0 && view === 'master' && kind !== 'object'
  const style = isStyled ? pickStyleFrame(styleFrames, entity, view) : null
  if (style) {
    references.push({ ...style, role: 'style', label: 'STYLE ONLY — the look of the reference film' })
    // The prompt’s first line starting with "STYLE: " gives way to a cleaned one at the end, and
    // the blank line it leaves is closed up. For a place, the style text also goes through
    // `withoutPeople`.
    prompt = joinPresent(
      [
        styleFrameWording(prompt)
          .replace(/^STYLE: .*$/m, '')
          .replace(/\n{2,}/g, '\n'),
        labelled(
          'STYLE (as in the style picture): ',
          cleanStyleText(isPerson ? styleBible : withoutPeople(styleBible)),
        ),
      ],
      '\n',
    )
  }
  // True only for film stills; an order drawn from a person’s face in the film reports false.
  return { prompt, references, isFromFilm: film.length > 0 }
}

/** Sheets are clean and sharp, and taken in a studio, whatever the film is not. */
const OF_SHEETS = /(?:or )?excessive detail|[^,]*\b(?:clean|crisp|sharp|sharpness|studio)\b[^,]*/g

export function negativeFor({ entity, view }: Job, { styleBible }: Storyboard, isFromFilm: boolean): string {
  const emptied = { object: '', environment: 'people, person, crowd, figure', character: '' }
  const fromFilm = {
    object: 'person, hands, people, subtitles, text',
    environment: 'people, person, crowd, close-up face, subtitles, text',
    character: '',
  }
  // Taking out whole phrases leaves stray commas, which the next two steps repair: "grain, sharp
  // focus, blur" becomes "grain,, blur" and then "grain, blur". Only the style’s own negative is
  // filtered so; the entity’s `never` list stays as it is.
  return joinPresent([
    styleBible.negative
      .replace(OF_SHEETS, '')
      .replace(/(?:\s*,)+\s*/g, ', ')
      .replace(/^, |, $/g, ''),
    entity.never.join(', '),
    VIEW_NEGATIVES[view],
    sheetNegative(styleBible.look),
    (isFromFilm ? fromFilm : emptied)[entity.kind],
  ])
}
