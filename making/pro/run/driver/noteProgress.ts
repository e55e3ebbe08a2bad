import { type CheckpointFields, writeCheckpoint } from '../checkpoint'
import type { Directed } from '../director'

/** Keeps where a run stands, with all that its director knows. */
export const noteProgress = (
  { key, directed: { state, move, results } }: { key: string | null; directed: Directed },
  fields: Pick<CheckpointFields, 'phase' | 'waveNo' | 'built' | 'plan'>,
) =>
  writeCheckpoint(key, {
    ...fields,
    directorState: state,
    move,
    pictureBox: results.pictureBox ?? null,
    analysed: {
      reference: results.reference !== null,
      targets: results.targets.map((target) => target !== null),
    },
  })
