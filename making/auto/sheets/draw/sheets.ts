import type { Picture } from '@/common/media'
import { isDiskFull } from '@/common/reasons'
import type { ReferenceImage } from '@/making/generation'
import { isCancel } from '@/making/model'
import type { Entity, Storyboard } from '@/making/script'
import { failureInWords } from '@/making/world/services'
import { studioStyle, withoutPeople } from '../../prompts/look'
import { joinPresent, labelled } from '../../prompts/words'
import { BLANK } from '../check'
import { cutSheet, ROOM_VIEW_ORDER, type RoomViewKey, SHEET_REGIONS, stitchRoomViews } from '../cut'
import {
  characterSheetPrompt,
  environmentMasterPrompt,
  groupPrompt,
  isDrawnStyle,
  objectSheetPrompt,
  roomFromFilmPrompt,
  sheetNegative,
} from '../prompts'
import { type PackKey, packSeed } from '../views'
import { drawnAlike } from './alike'
import { type DrawOptions, fixLine, type ReferencePack, userNote } from './options'
import { drawPatiently } from './patient'

/** A place as a frame of the reference film shows it. */
export interface RoomView {
  view: RoomViewKey
  /** Seconds. */
  t: number
  frame: Picture
  /** People in it were painted over. */
  masked: boolean
}

interface SheetOptions extends DrawOptions {
  roomFrames?: Readonly<Record<string, readonly RoomView[] | undefined>>
}

interface SheetOrder {
  view: PackKey
  prompt: string
  references?: readonly ReferenceImage[]
}

const MOST_LOOKS = 3

const FEW_COLOURS = /black[- ]and[- ]white|monochrome|sepia|duotone/i

/** Draws one sheet of everybody, everything and each place, and takes it apart into views. */
export async function generateSheetPacks(storyboard: Storyboard, options: SheetOptions): Promise<number> {
  const { engine, draw, shelf, onProgress, onWarning, throwIfCancelled, rejectStill } = options
  const { faces = {}, faceViews = {}, looks = {}, notes = {}, round = 0, roomFrames = {} } = options

  const { styleBible } = storyboard
  const { look } = styleBible
  /**
   * People and things of an anime are drawn, too; a filmed look isn't for sheets, which have their own light and
   * ground, but photographs they are.
   */
  const mannerOf = ({ kind }: Entity) =>
    isDrawnStyle(styleBible) || FEW_COLOURS.test(look)
      ? labelled(
          'STYLE — all that is shown looks like this, also what the supplied pictures show otherwise; a plain background stays as told above: ',
          studioStyle(kind === 'character' ? styleBible : withoutPeople(styleBible)),
        )
      : 'A photograph, not drawn, painted or rendered.'

  async function drawOnce(entity: Entity, order: SheetOrder, attempt = 0, more = '') {
    const { view, references = [] } = order
    // A place that is drawn from words has the whole look.
    const isStyled = entity.kind === 'environment' && references.length === 0
    const prompt = joinPresent([order.prompt, isStyled ? '' : mannerOf(entity)], '\n')
    return drawPatiently(
      references,
      (kept) =>
        draw({
          engine,
          references: kept,
          prompt: joinPresent([prompt, userNote(notes[entity.id]), more], '\n'),
          negative: sheetNegative(look),
          seed: packSeed(storyboard.id, entity.id, view, attempt, notes[entity.id], round),
          aspectRatio: '16:9',
        }),
      () =>
        onWarning(`Bogen "${entity.name}": Grafikspeicher voll — noch ein Versuch.`, {
          entity: entity.id,
          view,
        }),
    )
  }

  async function drawChecked(entity: Entity, order: SheetOrder): Promise<Picture | null> {
    const about = { entity: entity.id, view: order.view }
    const first = await drawOnce(entity, order)
    const fault = first && (await rejectStill?.(first, about))
    if (!fault) return first
    onWarning(`Bogen "${entity.name}" (${order.view}): ${fault.reason} — noch ein Versuch.`, about)
    const second = await drawOnce(entity, order, 1, fixLine(fault.fix))
    // What comes back black twice is no sheet: another model draws it.
    const isBlack = second && (await rejectStill?.(second, about)) === BLANK
    return isBlack ? null : (second ?? (fault === BLANK ? null : first))
  }

  async function characterPack(entity: Entity): Promise<ReferencePack | null> {
    const { id, name, descriptor, wardrobe, change } = entity
    if (entity.heads) {
      const group = await drawChecked(entity, { view: 'master', prompt: groupPrompt(entity, styleBible) })
      return group && { sheet: group, master: group }
    }
    const exact = change
      ? `the exact face, but now: ${change}`
      : 'the exact face, hair, clothes and accessories'
    const face = faces[id]
    const { faceFront, master } = face ? {} : await shelf.packOf(id)
    const given = face ? null : await shelf.givenOf(id)
    const own: ReferenceImage[] = [
      ...(given
        ? [{ ...given, label: `${name} as they really look — the exact face; hair and clothes as told here` }]
        : []),
      ...[faceFront, master].flatMap((before) =>
        before ? [{ ...before, label: `${name} as drawn before — ${exact}` }] : [],
      ),
      ...(face ? [{ ...face, label: `${name} in the reference film — ${exact}` }] : []),
      ...(faceViews[id] ?? []).map((picture, index) => ({
        ...picture,
        label: `${name} in the reference film, another moment (${index + 1}) — ${exact}`,
      })),
    ]
    const references = own.length > 0 ? own : await drawnAlike(entity, storyboard, options)
    const fromFilm = own.length > 0 && !change
    const words = fromFilm ? [] : [`${name}: ${descriptor}`, labelled('Wearing: ', wardrobe)]
    const prompt = joinPresent([characterSheetPrompt(entity, { fromFilm }), ...words], '\n')
    const sheet = await drawChecked(entity, { view: 'sheet', prompt, references })
    return sheet && { sheet, ...(await cutSheet(sheet, SHEET_REGIONS.character, 'character')) }
  }

  async function objectPack(entity: Entity): Promise<ReferencePack | null> {
    const photo = (await shelf.packOf(entity.id)).master
    const given = await shelf.givenOf(entity.id)
    const film = looks[entity.id] ?? []
    const references = (film.length > 0 ? film : [photo, given].flatMap((one) => one ?? []))
      .slice(0, MOST_LOOKS)
      .map((picture, index) => ({
        ...picture,
        label:
          picture === photo
            ? `${entity.name}, ${entity.change ? `exactly this, but now: ${entity.change}` : 'photographed'} — take the object only`
            : picture === given
              ? `${entity.name}, photographed before — its true shape and markings, take the object only`
              : `${entity.name} in the reference film (view ${index + 1}) — take the object only`,
      }))
    const prompt = objectSheetPrompt(entity, { fromFilm: references.length > 0 })
    const sheet = await drawChecked(entity, { view: 'sheet', prompt, references })
    return sheet && { sheet, ...(await cutSheet(sheet, SHEET_REGIONS.object, 'object')) }
  }

  async function placePack(entity: Entity): Promise<ReferencePack | null> {
    const look = looks[entity.id]?.[0] ?? (await shelf.packOf(entity.id)).master
    const given = await shelf.givenOf(entity.id)
    const photo = given
      ? [{ ...given, label: `${entity.name}, photographed — the room only, nobody in it` }]
      : []
    const seen = roomFrames[entity.id] ?? []
    const frames =
      seen.length > 0 ? seen : look ? [{ view: 'master' as const, frame: look, masked: false }] : []
    const views: Partial<Record<RoomViewKey, Picture>> = {}
    for (const { view, frame, masked } of frames) {
      throwIfCancelled()
      const label = `${entity.name} in the reference film — the room only, every person removed${masked ? '; grey patches are holes to fill with the room' : ''}`
      const prompt = roomFromFilmPrompt(entity, { masked })
      const drawn = await drawChecked(entity, { view, prompt, references: [{ ...frame, label }, ...photo] })
      if (drawn) views[view] = drawn
    }
    if (frames.length === 0) {
      const prompt = environmentMasterPrompt(entity, storyboard.styleBible)
      const references = await drawnAlike(entity, storyboard, options)
      const drawn = await drawChecked(entity, { view: 'master', prompt, references })
      if (drawn) views.master = drawn
    }
    const drawn = ROOM_VIEW_ORDER.map((view) => views[view] ?? null)
    const any = drawn.find((picture) => picture !== null)
    if (!any) return null
    return { ...views, sheet: (await stitchRoomViews(drawn)) ?? views.master ?? any }
  }

  const DRAWERS = { character: characterPack, object: objectPack, environment: placePack }
  const left: Entity[] = []
  for (const entity of storyboard.entities)
    if (!(await shelf.known(entity.id)).includes('sheet')) left.push(entity)
  onProgress(0, left.length)
  let drawn = 0
  for (const [index, entity] of left.entries()) {
    throwIfCancelled()
    const failed = { entity: entity.id, view: 'master' as const, failed: true }
    try {
      const pack = await DRAWERS[entity.kind](entity)
      if (pack) {
        await shelf.keep(entity.id, pack)
        drawn += Object.keys(pack).length
      } else onWarning(`Bogen für "${entity.name}" konnte nicht gezeichnet werden.`, failed)
    } catch (error) {
      throwIfCancelled()
      if (isCancel(error) || isDiskFull(error)) throw error
      onWarning(`Bogen für "${entity.name}" fehlgeschlagen: ${failureInWords(error)}`, failed)
    }
    onProgress(index + 1, left.length)
  }
  return drawn
}
