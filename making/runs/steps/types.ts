export interface Cost {
  what: string
  provider: string
  usd: number
}

/** Fields of the run's record, or how they follow from what it holds by then. */
export type Change<State> = Partial<State> | ((state: State) => Partial<State>)

export interface StepControl<State = unknown> {
  /** The user has stopped the run: whatever was begun elsewhere ends too. */
  readonly signal: AbortSignal
  throwIfStopped(): void
  /** The record as it stands now, with all that was kept since the step began. */
  state(): State
  /** Keeps what is finished of a long step. A run that was killed goes on behind it. */
  keep(change: Change<State>): Promise<void>
  /** Waits for the user; other runs have the lane and the card meanwhile. */
  waitForUser<Answer>(answer: () => Promise<Answer>): Promise<Answer>
  /** Has this step and all from the named one on done again, once this one has ended. */
  goBackTo(stepId: string): void
}

/**
 * One piece of a run: it reads the record, does what isn't done in there, and answers the fields that it adds, written
 * as a whole.
 */
export interface Step<In, Out = Partial<In>, World = unknown> {
  id: string
  /** What the user reads while it works. */
  label(input: In): string
  /** Of all that is still to be done; nothing as long as that can't be known. */
  cost?(input: In, world: World): readonly Cost[]
  run(input: In, world: World, ctl: StepControl<In>): Promise<Out>
}

/** How far a run is, as it is saved beside its record. */
export interface Progress {
  done: readonly string[]
  /** Dollars that the user has agreed to and that are not spent yet. */
  approvedUsd: number
}
