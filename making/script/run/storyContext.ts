import type { ScriptBrief } from '../records'
import type { Screenplay } from '../screenplay'
import type { OutlineRow } from '../words/sceneRows'

/** What a later revision of the script has to know of how it was written. */
export interface StoryContext {
  /** The story so far and other facts. */
  series: string
  rows: OutlineRow[]
  screenplay: Screenplay | null
}

// It goes with its brief.
const contexts = new WeakMap<object, StoryContext>()

const EMPTY: StoryContext = { series: '', rows: [], screenplay: null }

export const storyContextOf = (brief: ScriptBrief): StoryContext => contexts.get(brief) ?? EMPTY

export function rememberStory(brief: ScriptBrief, known: Partial<StoryContext>): void {
  contexts.set(brief, { ...storyContextOf(brief), ...known })
}
