import { writeCheckpoint } from './store'
import { type CheckpointFields, PRO_PHASES, type ProCheckpoint, type ProPhase } from './types'

/** Notes each step of a run when it has happened; what was noted before stays as long as it holds. */
export class RunNotes {
  private known: Partial<CheckpointFields> = {}

  constructor(
    /** Of the request; null when nothing can be kept. */
    readonly key: string | null,
  ) {}

  /** Takes up what a run that was stopped has noted. */
  goOnFrom({ v: _, key: __, savedAt: ___, isElsewhere: ____, ...known }: ProCheckpoint) {
    this.known = known
  }

  note(phase: ProPhase, fields: Omit<Partial<CheckpointFields>, 'phase'> = {}): Promise<boolean> {
    const kept = { ...this.known }
    for (const name of PRO_PHASES[phase]) delete kept[name]
    const record: CheckpointFields = phase === 'done' ? { phase } : { ...kept, ...fields, phase }
    this.known = record
    return writeCheckpoint(this.key, record)
  }
}
