import { readCheckpoint, writeCheckpoint } from './store'
import { type CheckpointFields, PRO_PHASES, type ProCheckpoint, type ProPhase } from './types'

const fieldsOf = ({ v: _, key: __, savedAt: ___, isElsewhere: ____, ...fields }: ProCheckpoint) => fields

/** Notes each step of a run when it has happened; what was noted before stays as long as it holds. */
export class RunNotes {
  private known: Partial<CheckpointFields> = {}
  /** As it lies on the disk, also of an earlier run that this one may go on from. */
  private stored: CheckpointFields = { phase: 'asked' }
  private writing: Promise<unknown> = Promise.resolve()

  constructor(
    /** Of the request; null when nothing can be kept. */
    readonly key: string | null,
  ) {}

  /** What a run of the same request has noted. */
  async read(): Promise<ProCheckpoint | null> {
    await this.writing
    const record = await readCheckpoint(this.key)
    if (record) this.stored = fieldsOf(record)
    this.known.answers ??= record?.answers
    return record
  }

  /** Takes up what a run that was stopped has noted. */
  goOnFrom(record: ProCheckpoint) {
    this.known = { ...fieldsOf(record), answers: this.known.answers }
  }

  note(phase: ProPhase, fields: Omit<Partial<CheckpointFields>, 'phase'> = {}): Promise<boolean> {
    const kept = { ...this.known }
    for (const name of PRO_PHASES[phase]) delete kept[name]
    this.known = phase === 'done' ? {} : { ...kept, ...fields }
    return this.write(phase === 'done' ? { phase } : { ...this.known, phase })
  }

  /** What the user says comes at any time: the run stands where it stood. */
  noteSaid(said: Pick<CheckpointFields, 'answers' | 'reply'>): void {
    this.known = { ...this.known, ...said }
    void this.write({ ...this.stored, ...said })
  }

  /** One after another, so that the last one stays. */
  private write(record: CheckpointFields): Promise<boolean> {
    this.stored = record
    const written = this.writing.then(() => writeCheckpoint(this.key, record))
    this.writing = written
    return written
  }
}
