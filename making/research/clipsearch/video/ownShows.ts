/*
 * Recognises the user's own videos among the candidates by title or channel. Titles come from the
 * slots; channel names are learned from candidates and search results whose title matches one of
 * them, and a candidate is then tested against both. The learned channels and the titles already
 * searched for live in the session, so later calls build on them.
 */
import { oneLine } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { WebSearchDeps } from '../deps/types'
import type { SearchSession } from '../session'
import { unique } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'

/** Fewer words of a title say nothing. */
const OWN_TITLE_WORDS = 4
const OWN_TITLE_SHARE = 0.7
const LEAST_CHANNEL = 5

/** The user's own videos and the channels that carry them: no insert may show those. */
interface OwnShows {
  titles: string[]
  channels: Set<string>
}

const titleWords = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/\.[a-z0-9]{2,4}$/, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

export function sameVideoTitle(title: string, ownTitle: string): boolean {
  // Measured against the user's title alone: `My Trip To Rome 2024.mp4` has 5 words, so 4 of them
  // in the other title reach the 3.5 needed, while `Rome trip` has only 2.
  const own = unique(titleWords(ownTitle))
  const said = new Set(titleWords(title))
  return (
    own.length >= OWN_TITLE_WORDS &&
    own.filter((word) => said.has(word)).length >= OWN_TITLE_SHARE * own.length
  )
}

export async function ownShowOf(
  slots: readonly InsertSlot[],
  candidates: readonly ClipCandidate[],
  { youtube }: Pick<WebSearchDeps, 'youtube'>,
  session: SearchSession,
): Promise<OwnShows> {
  const titles = unique(slots.flatMap(({ own_videos = [] }) => own_videos.map(oneLine)).filter(Boolean))
  const channels = session.ownChannels
  if (titles.length === 0) return { titles, channels }
  const learn = ({ title, channel }: { title: string; channel?: string }) => {
    const key = titleWords(channel ?? '').join(' ')
    if (key && titles.some((own) => sameVideoTitle(title, own))) channels.add(key)
  }
  candidates.forEach(learn)
  const asked = titles.filter((title) => youtube && !session.ownAsked.has(title))
  // Marked before the searches start, so that an overlapping call doesn't ask for the same title.
  // A failed search isn't repeated either.
  for (const title of asked) session.ownAsked.add(title)
  await Promise.all(
    asked.map(async (title) => {
      for (const found of await youtube!(title).catch(unlessStopped([]))) learn(found)
    }),
  )
  return { titles, channels }
}

export function fromOwnShow({ title, channel }: ClipCandidate, { titles, channels }: OwnShows): boolean {
  if (titles.length === 0) return false
  if (titles.some((own) => sameVideoTitle(title, own))) return true
  if (channels.has(titleWords(channel ?? '').join(' '))) return true
  // The spaces around both make only whole words match. Names under 5 characters count only as an
  // exact channel, above.
  const said = ` ${titleWords(title).join(' ')} `
  return [...channels].some((name) => name.length >= LEAST_CHANNEL && said.includes(` ${name} `))
}
