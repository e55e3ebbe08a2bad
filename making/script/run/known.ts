import type { ProjectDetails } from '@/common/details'
import { detailsCanonBlock } from '../canon/prompt'
import type { ScriptBrief } from '../records'
import { referenceStoryBlock } from '../reference/block'
import type { ReferenceStory } from '../reference/types'
import type { SeriesBible } from '../series/bible'
import { seriesContextText } from '../series/context'

/** What is already told and fixed before a script is written; all of it may be absent. */
export interface KnownStory {
  series?: SeriesBible | null
  projectDetails?: ProjectDetails | null
  /** The film that the video is made after. */
  referenceStory?: ReferenceStory | null
  /** The video goes on where that film ended, instead of telling it again. */
  referenceContinues?: boolean
  /** Further facts, put together by whoever orders the script. */
  worldContext?: string
}

const joined = (...parts: string[]) => parts.filter(Boolean).join('\n\n')

/** The same as text: for the plan, and for the words, where the cast is given apart. */
export function knownTexts(
  { series, projectDetails, referenceStory, referenceContinues, worldContext = '' }: KnownStory,
  { episodeNo, language }: Pick<ScriptBrief, 'episodeNo' | 'language'>,
  dialogue: boolean,
): { forPlan: string; forWords: string } {
  const film = referenceStoryBlock(referenceStory, {
    continueIt: referenceContinues,
    // As an episode, the film itself has no run.
    hasFollowers: dialogue && series?.episodes.some(({ runId }) => runId !== null),
  })
  const facts = joined(film, worldContext, detailsCanonBlock(projectDetails, { language }))
  const soFar = (cast: boolean) => (dialogue ? seriesContextText(series, { cast, episodeNo }) : '')
  return { forPlan: joined(facts, soFar(true)), forWords: joined(facts, soFar(false)) }
}
