/*
 * Gathers the spines of the separate kinds into one table and picks the right one for a video type
 * and episode number. Callers go through `spineFor`, which answers null for a type that has no
 * spine.
 */
import type { StorySpine } from '../types'
import { ADVERT_SPINE } from './advert'
import { DOC_SPINE } from './doc'
import { EXPLAIN_SPINE } from './explain'
import { LESSON_SPINE } from './lesson'
import { NATUREDOC_SPINE } from './naturedoc'
import { NEWS_SPINE } from './news'
import { SERIES_NEXT_SPINE, SERIES_SPINE } from './series'
import { STORY_SPINE } from './story'
import { TRAVEL_SPINE } from './travel'
import { VLOG_SPINE } from './vlog'

export { DOC_SPINE } from './doc'

/**
 * The keys are what `spineFor` looks up, and they need not equal a spine's own `id`: the entry
 * `series_next` carries the id `series`.
 */
export const STORY_SPINES: Readonly<Record<string, StorySpine>> = {
  story: STORY_SPINE,
  doc: DOC_SPINE,
  naturedoc: NATUREDOC_SPINE,
  lesson: LESSON_SPINE,
  explain: EXPLAIN_SPINE,
  advert: ADVERT_SPINE,
  vlog: VLOG_SPINE,
  news: NEWS_SPINE,
  travel: TRAVEL_SPINE,
  series: SERIES_SPINE,
  series_next: SERIES_NEXT_SPINE,
}

/**
 * The default of 1 covers only an undefined episode number; null reaches the comparison and counts
 * as 0 there.
 */
export function spineFor(
  typeId?: string | null,
  { episodeNo = 1 }: { episodeNo?: number | string | null } = {},
): StorySpine | null {
  // Episode "3" becomes 3 and selects `series_next`; 1, null or text that is no number stays with
  // `series`.
  const id = typeId === 'series' && Number(episodeNo) > 1 ? 'series_next' : (typeId ?? '')
  // An own-key check keeps ids such as "toString" from finding something inherited from the object
  // prototype.
  return Object.hasOwn(STORY_SPINES, id) ? STORY_SPINES[id]! : null
}
