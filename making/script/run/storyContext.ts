import type { Screenplay } from '../screenplay/records'
import type { OutlineRow } from '../words/sceneRows'

/** What a later revision of the script has to know of how it was written. */
export interface StoryContext {
  /** The story so far and other facts. */
  series: string
  rows: readonly OutlineRow[]
  screenplay: Screenplay | null
}

export const NO_CONTEXT: StoryContext = { series: '', rows: [], screenplay: null }
