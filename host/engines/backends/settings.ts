import type { EngineStatus } from '@/host/bridge'
import type { Launch } from '@/host/engines/child'
import type { RingLog } from '@/host/ground/supervise'

/** What one backend does otherwise than another. */
export interface BackendSettings {
  /** Begins the supervisor's own lines. */
  name: string
  log: RingLog
  /** What the log calls the two streams of the child. */
  streams: { out: string; err: string }
  /** Finds the port in a line of the child's output. */
  announcement: RegExp
  /** Where the child writes the same port. */
  portFile(): string
  pollMs: number
  /** The address of one that somebody else runs. */
  findRunning?(): Promise<string | null>
  /** How to start our own; fails with what is missing. */
  command(): Promise<Launch>
  words: {
    /** Why a child that ended before it was ready counts as failed. */
    endedAtStart(end: string): string
    notReady(seconds: number): string
    ended(code: number | null, signal: NodeJS.Signals | null): string
  }
  /** What the status says about a child that is ready, besides its address. */
  facts?(pid: number): Partial<EngineStatus>
  /** The status until a backend that ended by itself is started again. */
  restarting(at: number, reason: string): EngineStatus
  onStatus(status: EngineStatus): void
}
