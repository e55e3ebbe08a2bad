import type { CheckpointFields, ProPhase } from '../checkpoint'
import type { Direction } from './directed'

/** Notes where a run stands, with all that its director knows. */
export const noteProgress = (
  { notes, directed: { state, move, results } }: Pick<Direction, 'notes' | 'directed'>,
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
