/*
 * Fills slots with media from outside. One web search is asked for all slots whose chain begins
 * there, and its picks are handed out by position. Then the slots walk their own chains side by
 * side, each until a source yields media with an id. They share one set of used hits, so that a
 * stock item goes to one slot only, while an error of a source is noted at its slot and the next
 * source follows.
 */
import { inWords } from '@/common/reasons'
import { isCancel, unlessStopped } from '@/making/model'
import { type SlotPick, withListNeighbours } from '@/making/research'
import type { OutsideMedia, Slot } from '../types'
import { chainFor, SOURCES, type SourceContext, type SourceId } from './sources'

export interface SlotResult {
  slot: Slot
  /** The first that was asked. */
  asked: string
  source: SourceId | null
  media: OutsideMedia | null
  /** What the web search found and refused. */
  web: SlotPick | null
  errors: string[]
}

export type SearchPlace = Pick<SourceContext, 'deps' | 'projectPath' | 'portrait' | 'onStatus'>

interface Place {
  at: number
  count: number
}

async function tryChain(slot: Slot, { at, count }: Place, context: SourceContext): Promise<SlotResult> {
  const chain = chainFor(slot)
  const kind = slot.kind ? 'Bild' : 'Außenclip'
  const result: SlotResult = {
    slot,
    asked: SOURCES[chain[0]!].label,
    source: null,
    media: null,
    web: context.found,
    errors: [],
  }
  for (const source of chain) {
    context.deps.signal?.throwIfAborted()
    const { label, find } = SOURCES[source]
    // With a pick from the shared search at hand, no request goes out here, so there is nothing to
    // announce.
    if (source !== 'webSearch' || !context.found)
      context.onStatus?.(`${kind} ${at + 1}/${count}: ${label} für „${slot.query ?? ''}“…`)
    try {
      const media = await find(slot, context)
      // The source may have searched by itself and set this, so it is read after the call.
      result.web = context.found
      if (media?.id) return { ...result, source, media }
    } catch (error) {
      // A stop must end the whole search; noted as an error, it would start the next source.
      if (isCancel(error)) throw error
      result.errors.push(`${label}: ${inWords(error).replace(/\.$/, '')}`)
      continue
    }
    if (source === 'webSearch' && context.found?.decision.reject_fallback) {
      // Whatever the words find elsewhere shows something else too.
      result.errors.push('nichts davon passt zu dem, was dort gesagt wird')
      break
    }
  }
  return result
}

/** Looks for all slots at once, each through its own sources. */
export async function searchSlots(slots: readonly Slot[], place: SearchPlace): Promise<SlotResult[]> {
  const { deps, projectPath, onStatus } = place
  const known = withListNeighbours(slots) as Slot[]
  // Picks are matched by index in this list. A slot outside it has index -1, reads undefined and
  // gets null.
  const onWeb = known.filter((slot) => chainFor(slot)[0] === 'webSearch')
  const picks =
    onWeb.length > 0
      ? await deps
          .webSearch(onWeb, projectPath, onStatus)
          .catch(unlessStopped([], '[proOutsideClips] web search failed, each slot searches on its own:'))
      : []
  const used = new Set<string>()
  return Promise.all(
    known.map((slot, at) =>
      tryChain(
        slot,
        { at, count: known.length },
        { ...place, used, found: picks[onWeb.indexOf(slot)] ?? null },
      ),
    ),
  )
}
