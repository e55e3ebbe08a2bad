import { messageOf } from '@/common/basics'
import { isCancel } from '@/making/model'
import type { Entity, Storyboard } from '@/making/script'
import type { Picture, ReferenceImage } from '../../deps'
import { cleanStyleText } from '../../prompts/look'
import { joinPresent, labelled } from '../../prompts/words'
import { neededPackViews } from '../needed'
import {
  BASE_NEGATIVE,
  objectFromFilmClause,
  packViewPrompt,
  personFromFilmClause,
  placeFromFilmClause,
  QUALITY,
  styleFrameWording,
} from '../prompts'
import { packReferenceLabel, pickStyleFrame } from '../references'
import { PACK_VIEWS, type PackView, packSeed, VIEW_NEGATIVES, viewAspect } from '../views'
import { type DrawOptions, fixLine, type ReferencePack, type StyleFrame, userNote } from './options'
import { drawPatiently } from './patient'

interface ViewOptions extends DrawOptions {
  styleFrames?: readonly StyleFrame[]
}

interface Job {
  entity: Entity
  view: PackView
}

/** The first picture of an entity: all others follow it. */
const rootView = ({ kind }: Entity): PackView => (kind === 'object' ? 'turnaround' : 'master')

/** What one view is drawn from; null when the picture that it follows is missing. */
function orderFor(
  { entity, view }: Job,
  pack: ReferencePack,
  { styleBible, referenceItems }: Storyboard,
  { engine, looks = {}, faces = {}, faceViews = {}, styleFrames = [] }: ViewOptions,
): { prompt: string; references: ReferenceImage[]; isFromFilm: boolean } | null {
  const { id, name, kind } = entity
  const takesPictures = engine.refImages
  const isPerson = kind === 'character'
  const film = takesPictures && !isPerson && view === rootView(entity) ? (looks[id] ?? []) : []
  const face = takesPictures && isPerson ? faces[id] : undefined
  const others = face ? (faceViews[id] ?? []) : []
  const isFromFace = Boolean(face) && view === 'master'
  const asked = packViewPrompt(entity, view, styleBible, { fromFace: isFromFace })
  // A thing of which there is a photo looks like it from all sides.
  const from: readonly PackView[] = view === 'turnaround' && pack.master ? ['master'] : asked.from

  let { prompt } = asked
  let references: ReferenceImage[]
  if (film.length > 0) {
    prompt += `\n${isPerson || kind === 'environment' ? placeFromFilmClause(film.length) : objectFromFilmClause(entity, film.length)}`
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
    if (from.length > 0 && references.length === 0) return null
    if (view === 'turnaround' || view.startsWith('face')) {
      if (face)
        references.push({
          ...face,
          label: `${name} in the reference film — the exact real face and likeness`,
        })
      if (others[0])
        references.push({
          ...others[0],
          label: `${name} in the reference film, another moment — the exact real face and likeness`,
        })
    }
  }

  const isStyled = takesPictures && film.length === 0 && view === 'master' && kind !== 'object'
  const style = isStyled ? pickStyleFrame(styleFrames, entity, view) : null
  if (style) {
    references.push({ ...style, role: 'style', label: 'STYLE ONLY — the look of the reference film' })
    prompt = joinPresent(
      [
        styleFrameWording(prompt)
          .replace(/^STYLE: .*$/m, '')
          .replace(/\n{2,}/g, '\n'),
        labelled('STYLE (as in the style picture): ', cleanStyleText(styleBible)),
      ],
      '\n',
    )
  }
  return { prompt, references, isFromFilm: film.length > 0 }
}

const EXCESS = /(?:or )?excessive detail/g

/** What must not be seen in a view. */
function negativeFor({ entity, view }: Job, { styleBible }: Storyboard, isFromFilm: boolean): string {
  const emptied = { object: '', environment: 'people, person, crowd, figure', character: '' }
  const fromFilm = {
    object: 'person, hands, people, subtitles, text',
    environment: 'people, person, crowd, close-up face, subtitles, text',
    character: '',
  }
  return joinPresent([
    styleBible.negative
      .replace(EXCESS, '')
      .replace(/(?:\s*,)+\s*/g, ', ')
      .replace(/^, |, $/g, ''),
    entity.never.join(', '),
    VIEW_NEGATIVES[view],
    BASE_NEGATIVE,
    (isFromFilm ? fromFilm : emptied)[entity.kind],
  ])
}

/** Draws whatever is missing of the pictures that the shots of a film call for, each by itself. */
export async function generatePackViews(storyboard: Storyboard, options: ViewOptions): Promise<number> {
  const { engine, ratioId, draw, shelf, notes = {}, looks = {}, faces = {} } = options
  const { throwIfCancelled, onProgress, onWarning, rejectStill } = options
  const needed = neededPackViews(storyboard)
  const groups: { entity: Entity; views: PackView[] }[] = []
  for (const [id, views] of needed) {
    const entity = storyboard.entities.find((one) => one.id === id)!
    const known = await shelf.known(id)
    const wanted = PACK_VIEWS[entity.kind].filter(
      (view) => views.has(view) && !known.includes(view) && (engine.refImages || view === 'master'),
    )
    if (wanted.length > 0) groups.push({ entity, views: wanted })
  }
  const total = groups.reduce((sum, { views }) => sum + views.length, 0)
  let done = 0
  let drawn = 0
  onProgress(0, total)
  const unseen = groups.filter(({ entity }) => faces[entity.id] || looks[entity.id]?.length)
  if (!engine.refImages && unseen.length > 0)
    onWarning(
      `${engine.name || 'Dieses Bildmodell'} nimmt keine Bilder an — ${unseen.map(({ entity }) => entity.name).join(', ')} werden nach Worten gezeichnet, nicht aus der Vorlage.`,
      { entity: unseen[0]!.entity.id, view: 'master' },
    )

  async function drawView(job: Job, pack: ReferencePack): Promise<Picture | null> {
    const { entity, view } = job
    const order = orderFor(job, pack, storyboard, options)
    if (!order) return null
    const about = { entity: entity.id, view }
    const title = `Referenzbild "${view}" für "${entity.name}"`
    const attempt = (number: number, more = '') =>
      drawPatiently(
        order.references,
        (references) =>
          draw({
            engine,
            references,
            prompt: joinPresent([order.prompt, QUALITY, userNote(notes[entity.id]), more], '\n'),
            negative: negativeFor(job, storyboard, order.isFromFilm),
            seed: packSeed(storyboard.id, entity.id, view, number),
            aspectRatio: viewAspect(entity.kind, view, ratioId),
          }),
        () => onWarning(`${title}: Grafikspeicher voll — noch ein Versuch.`, about),
      )
    try {
      let picture = await attempt(0)
      const fault = picture && (await rejectStill?.(picture, about))
      if (fault) {
        onWarning(`${title}: ${fault.reason} — noch ein Versuch.`, about)
        picture = await attempt(1, fixLine(fault.fix))
        const still = picture && (await rejectStill?.(picture, about))
        if (still?.reason.includes('schwarz')) {
          onWarning(`${title} ${still.reason} und wird nicht verwendet.`, { ...about, failed: true })
          return null
        }
        if (still) onWarning(`${title} ${still.reason} — wird trotzdem verwendet.`, about)
      }
      if (!picture) onWarning(`${title} konnte nicht gelesen werden.`, { ...about, failed: true })
      return picture
    } catch (error) {
      throwIfCancelled()
      if (isCancel(error)) throw error
      onWarning(`${title} fehlgeschlagen: ${messageOf(error)}`, { ...about, failed: true })
      return null
    }
  }

  for (const { entity, views } of groups) {
    const pack = await shelf.packOf(entity.id)
    for (const view of views) {
      throwIfCancelled()
      const picture = await drawView({ entity, view }, pack)
      if (picture) {
        pack[view] = picture
        await shelf.keep(entity.id, { [view]: picture })
        drawn++
      }
      onProgress(++done, total)
    }
  }
  return drawn
}
