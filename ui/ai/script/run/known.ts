import type { ProjectDetails } from '@/common/details'
import { detailsCanonBlock } from '../canon'
import type { ScriptBrief } from '../records'
import { type SeriesBible, seriesContextText } from '../series'

/** What is already told and fixed before a script is written; all of it may be absent. */
export interface KnownStory {
  series?: SeriesBible | null
  projectDetails?: ProjectDetails | null
  /** Further facts, put together by whoever orders the script. */
  worldContext?: string
}

const joined = (...parts: string[]) => parts.filter(Boolean).join('\n\n')

/** The same as text: for the plan, and for the words, where the cast is given apart. */
export function knownTexts(
  { series, projectDetails, worldContext = '' }: KnownStory,
  { episodeNo }: Pick<ScriptBrief, 'episodeNo'>,
  dialogue: boolean,
): { forPlan: string; forWords: string } {
  const facts = joined(worldContext, detailsCanonBlock(projectDetails))
  const soFar = (cast: boolean) => (dialogue ? seriesContextText(series, { cast, episodeNo }) : '')
  return { forPlan: joined(facts, soFar(true)), forWords: joined(facts, soFar(false)) }
}
