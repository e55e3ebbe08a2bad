import { oneLine } from '@/common/basics'
import { actionWith } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { inWords } from '@/common/reasons'
import { isCancel } from '@/making/model'
import type { AssetSearch, FoundMedia } from '../../plan/assets'
import type { StickerSlot } from '../../plan/ready'
import { alreadyInProject, queryKey } from '../inserts/reuse'
import { SOURCES, type SourceContext, type SourceId } from '../inserts/sources'
import { outsideItem } from '../item'
import type { OutsideDeps, OutsideMedia } from '../types'

export const stickerQuery = ({ named, person, query }: StickerSlot): string =>
  oneLine(named) || oneLine(person) || oneLine(query)

/** A sticker is never the same as an insert, which has its background. */
const stickerKey = (slot: StickerSlot): string =>
  `${queryKey({ query: stickerQuery(slot) })}|${slot.framed ? 'framed' : 'sticker'}`

export const stickerAspect = ({ box, frame_aspect }: StickerSlot): number =>
  box && box.h > 0 ? (box.w / box.h) * (frame_aspect || 9 / 16) : 1

const STICKER_SOURCES: readonly SourceId[] = ['webImage', 'stockPhoto', 'aiImage']

async function pictureFor(slot: StickerSlot, context: SourceContext) {
  const errors: string[] = []
  for (const source of STICKER_SOURCES)
    try {
      const media = await SOURCES[source].find(slot, context)
      if (media?.url) return { media, source, errors }
    } catch (error) {
      if (isCancel(error)) throw error
      errors.push(`${SOURCES[source].label}: ${inWords(error).replace(/\.$/, '')}`)
    }
  return { media: null, source: null, errors }
}

const itemOf = (slot: StickerSlot, picture: OutsideMedia, from: OutsideMedia, source: string): MediaItem => ({
  ...outsideItem(slot.name!, picture, source),
  attribution: from.attribution,
  sticker: true,
  outsideQuery: stickerKey(slot),
})

interface Resolve extends AssetSearch {
  stickers: readonly StickerSlot[]
  deps: OutsideDeps
}

export async function resolveStickers(wish: Resolve): Promise<FoundMedia<StickerSlot>> {
  const { projectPath, existing, onStatus, deps } = wish
  const answer: FoundMedia<StickerSlot> = { actions: [], found: [], missed: [], log: [] }
  const stickers = wish.stickers.filter(({ name }) => name)
  const reused = alreadyInProject(stickers, existing, stickerKey)
  const used = new Set<string>()
  for (const [index, slot] of stickers.entries()) {
    const known = reused.get(slot.name!)
    if (known) {
      answer.actions.push(...known.actions)
      answer.found.push({ ...slot, reused: true })
      answer.log.push(`${slot.name}: schon im Projekt — nicht neu gesucht`)
      continue
    }
    deps.signal?.throwIfAborted()
    const query = stickerQuery(slot)
    const place = `Sticker ${index + 1}/${stickers.length}: „${query}“ wird`
    onStatus?.(`${place} gesucht…`)
    const aspect = stickerAspect(slot)
    const context = { deps, projectPath, portrait: aspect < 1, used, found: null }
    const { media, source, errors } = await pictureFor({ ...slot, query, aspect }, context)
    if (!media) {
      answer.missed.push({ ...slot, error: errors.join('; ') || 'kein Bild gefunden' })
      answer.log.push(`${slot.name}: kein Bild gefunden für „${query}“`)
      continue
    }
    try {
      if (!slot.framed) onStatus?.(`${place} freigestellt…`)
      const picture = slot.framed ? media : await deps.cutOut(media, projectPath)
      if (picture !== media) await deps.removeAsset(projectPath, media.id).catch(() => {})
      answer.actions.push(actionWith('ADD_MEDIA', itemOf(slot, picture, media, source)))
      answer.found.push({ ...slot, source, title: media.title ?? '' })
      const how = slot.framed ? 'mit Hintergrund' : 'freigestellt'
      answer.log.push(
        `${slot.name}: „${query}“ aus ${SOURCES[source].label}, ${how} ${picture.width}×${picture.height}`,
      )
    } catch (error) {
      // With its background it is no sticker, and nobody else needs it.
      await deps.removeAsset(projectPath, media.id).catch(() => {})
      if (isCancel(error)) throw error
      const reason = `Freistellen fehlgeschlagen: ${inWords(error)}`
      answer.missed.push({ ...slot, error: reason })
      answer.log.push(`${slot.name}: ${reason}`)
    }
  }
  return answer
}
