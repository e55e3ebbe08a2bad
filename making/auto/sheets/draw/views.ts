import type { Picture } from '@/common/media'
import type { Entity, Storyboard } from '@/making/script'
import { failureInWords } from '@/making/world/services'
import { joinPresent } from '../../prompts/words'
import { neededPackViews } from '../needed'
import { QUALITY } from '../prompts'
import { PACK_VIEWS, type PackView, packSeed, viewAspect } from '../views'
import { drawnAlike } from './alike'
import { fixLine, type ReferencePack, userNote } from './options'
import { type Job, negativeFor, orderFor, type ViewOptions } from './order'
import { drawPatiently } from './patient'

/** Draws whatever is missing of the pictures that the shots of a film call for, each by itself. */
export async function generatePackViews(storyboard: Storyboard, options: ViewOptions): Promise<number> {
  const { engine, ratioId, draw, shelf, notes = {}, round = 0, looks = {}, faces = {} } = options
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
    const isFirst = engine.refImages && view === 'master' && !faces[entity.id]
    const alike = isFirst ? await drawnAlike(entity, storyboard, options) : []
    const about = { entity: entity.id, view }
    const title = `Referenzbild "${view}" für "${entity.name}"`
    const attempt = (number: number, more = '') =>
      drawPatiently(
        [...alike, ...order.references],
        (references) =>
          draw({
            engine,
            references,
            prompt: joinPresent([order.prompt, QUALITY, userNote(notes[entity.id]), more], '\n'),
            negative: negativeFor(job, storyboard, order.isFromFilm),
            seed: packSeed(storyboard.id, entity.id, view, number, notes[entity.id], round),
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
      onWarning(`${title} fehlgeschlagen: ${failureInWords(error)}`, { ...about, failed: true })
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
