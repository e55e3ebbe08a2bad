import type { CheckpointFields, ProPhase, RunNotes } from '../checkpoint'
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
