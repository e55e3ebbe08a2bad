import type { RunNotes } from '../checkpoint/notes'
import type { CheckpointFields, ProPhase } from '../checkpoint/types'
import type { Directed } from '../director'

export const noteProgress = (
  { notes, directed: { state, move, results } }: { notes: RunNotes; directed: Directed },
  phase: ProPhase,
  fields: Partial<Pick<CheckpointFields, 'waveNo' | 'built' | 'plan'>>,
) =>
  notes.note(phase, {
    ...fields,
    directorState: state,
    move,
    pictureBox: results.pictureBox ?? null,
    analysed: {
      reference: results.reference !== null,
      targets: results.targets.map((target) => target !== null),
    },
  })
