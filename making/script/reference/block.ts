import type { ReferenceStory } from './types'

const RETOLD = [
  'THE REFERENCE FILM. The video is made after it. Its people, places and events are below, as they were seen and heard.',
  'Tell ITS story anew: the same people under the same names, the same conflict, the same turns in the same order. What happens there happens here; how it is said and shown is yours. Add nobody who would change the story.',
]
const CONTINUED = [
  'THE REFERENCE FILM. The video CONTINUES it: everything below has already happened, and the viewer has seen it.',
  'Begin after HOW IT ENDED. The same people, under the same names, live with what came of it; places are as they were left. Repeat nothing and recap nothing: take one thing that was left open there, and let it have consequences.',
]
const LONG_AGO = [
  'THE REFERENCE FILM. The series began with it, and went on since: the viewer has seen this film and the episodes after it.',
  'Begin after the LAST EPISODE, not after this film. Its people keep their names, and what became of them since; repeat nothing and recap nothing.',
]

interface BlockOptions {
  /** The video goes on where the film ended, instead of telling it again. */
  continueIt?: boolean
  /** Episodes have followed it. */
  hasFollowers?: boolean
}

/** A reference film for whoever plans a video after it. */
export const referenceStoryBlock = (
  story?: Pick<ReferenceStory, 'text'> | null,
  { continueIt = false, hasFollowers = false }: BlockOptions = {},
): string => {
  const how = continueIt ? (hasFollowers ? LONG_AGO : CONTINUED) : RETOLD
  return story?.text ? [...how, '', story.text].join('\n') : ''
}
