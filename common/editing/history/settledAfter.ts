import type { EditorState } from '@/common/project'
import { remappedAlong } from '../along/remapped'
import { amongCaptions } from '../ops/amongCaptions'
import { asOpen, inComposition } from '../ops/inComposition'
import { withoutRunMarks } from '../ops/runMarks'
import { settled } from '../ops/settled'
import { withSameTracks } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import { withWholeScenes } from '../scenes'
import type { EditOptions } from './editorHistory'

export interface Finished extends Pick<EditOptions, 'by'> {
  before: EditorState
  log: readonly EditorAction[]
}

/** A project with what follows from a finished step. */
export function settledAfter({ before, by, log }: Finished, after: EditorState): EditorState {
  let state = withSameTracks(after, amongCaptions(before, settled(before, remappedAlong(before, after))))
  if (by !== 'run') state = withSameTracks(state, withoutRunMarks(before, state, log))
  // The same for what was done in compositions that aren't open.
  for (const { id, tracks } of state.compositions) {
    if (id === state.activeCompositionId || before.activeCompositionId !== state.activeCompositionId) continue
    const earlier = before.compositions.find((composition) => composition.id === id)
    if (!earlier || earlier.tracks === tracks) continue
    const then = asOpen(before, id)
    state = inComposition(state, id, (open) => {
      const done = settled(then, remappedAlong(then, open))
      return by === 'run' ? done : withoutRunMarks(then, done, log)
    })
  }
  return withWholeScenes(before, state, log)
}
