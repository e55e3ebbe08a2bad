/** The player of the source monitor, registered while it shows a medium. */
export interface SourcePlayer {
  getTime(): number
  seek(time: number): void
  toggle(): void
  /** Pauses and moves by frames, backwards when negative. */
  step(frames: number): void
  shuttle(direction: -1 | 1): void
  stop(): void
  play(): void
  pause(): void
  readonly playing: boolean
}

let registered: SourcePlayer | null = null

/** Answers what takes this player away again, unless another one has come since. */
export function setSourcePlayer(player: SourcePlayer): () => void {
  registered = player
  return () => {
    if (registered === player) registered = null
  }
}

export const getSourcePlayer = () => registered

export function getSourcePlayerTime(): number | undefined {
  try {
    const time = registered?.getTime()
    return Number.isFinite(time) ? time : undefined
  } catch {
    return undefined
  }
}

/** Whether the keyboard focus lies in the source monitor. */
export const isSourceScopeFocused = () =>
  Boolean(globalThis.document?.activeElement?.closest('[data-shortcut-scope="source"]'))
