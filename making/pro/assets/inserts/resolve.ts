import { messageOf } from '@/common/basics'
import { actionWith } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import { unlessStopped } from '@/making/model'
import type { AssetSearch, FoundMedia } from '../../plan/assets'
import { outsideItem } from '../item'
import type { OutsideDeps, OutsideMedia, Slot } from '../types'
import { type Fitted, fitToBoxes } from './fit'
import { alreadyInProject, queryKey, type Removals } from './reuse'
import { type SlotResult, searchSlots } from './search'
import { SOURCES, type SourceId } from './sources'

interface Resolve extends AssetSearch {
  clips: readonly Slot[]
  /** The film stands upright. */
  portrait?: boolean
  deps: OutsideDeps
  removals?: Removals
}

interface Told {
  /** What the web search says of the slot. */
  web: string
  source: SourceId | null
  media: OutsideMedia | null
  errors: readonly string[]
}

/** What became of a slot, in one line for people. */
function slotLog({ name, query = '' }: Slot, { web, source, media, errors }: Told): string {
  const head = name ? `${name}: ` : ''
  if (source === 'webSearch' && web) return head + web
  const searched = web ? web.replace(/ → genommen:[\s\S]*$/, '') : `gesucht: „${query}“`
  if (media && source)
    return `${head}${searched} → genommen: „${media.title || query}“ (${SOURCES[source].label})`
  return `${head}${searched} → genommen: nichts${errors.length > 0 ? ` (${errors.join('; ')})` : ''}`
}

function decisionOf({ slot, source, web, errors, media }: SlotResult, crop?: object) {
  const { name, query = '', queries = [], topic = '', named = '' } = slot
  return {
    name,
    query,
    queries,
    topic,
    named,
    source: source && SOURCES[source].label,
    title: media?.title ?? '',
    ...web?.decision,
    ...(crop && { crop }),
    taken: media !== null,
    ...(errors.length > 0 && { errors }),
  }
}

async function fitted(results: readonly SlotResult[], to: { deps: OutsideDeps; projectPath: string }) {
  const found = results.flatMap(({ slot, media, source }) =>
    media ? [{ slot, media, isSeen: source === 'webSearch' }] : [],
  )
  const unfitted: Fitted[] = found.map(({ media }) => ({ media }))
  const all = await fitToBoxes(found, to).catch(
    unlessStopped(unfitted, '[proOutsideClips] boxes not fitted, using the pictures as they are:'),
  )
  return new Map(found.map(({ slot }, at) => [slot, all[at]!]))
}

/** Finds a picture or clip for each gap of a plan and brings it into the project under the gap's name. */
export async function resolveOutsideClips(wish: Resolve): Promise<FoundMedia<Slot>> {
  const { projectPath, existing, onStatus, deps, portrait = true, removals } = wish
  const answer: FoundMedia<Slot> = { actions: [], found: [], missed: [], log: [] }
  const clips = wish.clips.filter(({ name }) => name)
  const reused = alreadyInProject(clips, existing, queryKey)
  const removed = removals?.keys(existing) ?? new Set<string>()
  const open: Slot[] = []
  for (const slot of clips) {
    const known = reused.get(slot.name!)
    if (known) {
      answer.actions.push(...known.actions)
      answer.found.push({ ...slot, source: 'im Projekt', title: known.item.name, reused: true })
      answer.log.push(`${slot.name}: schon im Projekt — nicht neu gesucht`)
    } else if (removed.has(queryKey(slot))) {
      answer.missed.push({ ...slot, wasRemoved: true, error: 'von dir entfernt, bleibt weg' })
      answer.log.push(`${slot.name}: von dir entfernt — bleibt weg`)
    } else open.push(slot)
  }
  if (open.length === 0) return answer

  const results = await searchSlots(open, { deps, projectPath, portrait, onStatus })
  const fits = await fitted(results, { deps, projectPath })
  const decisions: object[] = []
  const added: MediaItem[] = []
  for (const result of results) {
    const { slot, source, web, errors, asked } = result
    const fit = fits.get(slot)
    const line = slotLog(slot, { web: web?.log ?? '', source, media: result.media, errors })
    answer.log.push(line)
    decisions.push(decisionOf(result, fit?.crop))
    if (!fit || !source) {
      const error = errors.join('; ') || 'nichts gefunden'
      answer.missed.push({ ...slot, error })
      continue
    }
    onStatus?.(line)
    const { media } = fit
    const item: MediaItem = {
      ...outsideItem(slot.name!, media, source),
      thumbnail: media.thumbnail ?? undefined,
      attribution: media.attribution,
      outsideClip: true,
      outsideQuery: queryKey(slot),
      ...(media.sourceUrl && { sourceUrl: media.sourceUrl }),
      ...(media.fit && { fitContain: true }),
    }
    added.push(item)
    answer.actions.push(actionWith('ADD_MEDIA', item))
    const label = media.webSource ?? SOURCES[source].label
    answer.found.push({ ...slot, source: label, title: media.title ?? '', asked })
  }
  removals?.add(added)
  await deps.saveDecisions(projectPath, decisions).catch((error) => {
    console.warn('[proOutsideClips] picture decisions not saved:', messageOf(error))
  })
  return answer
}
