import type { AutoPhaseEvent } from '../events'
import type { StageLogEntry } from '../records'

const ASIDE = new Set(['warning', 'reference', 'queue'])

/** Notes when each phase of a run began; the film on the timeline is the end. */
export function createStageLog() {
  const begin = Date.now()
  const entries: StageLogEntry[] = []
  return {
    entries,
    note({ phase, status }: AutoPhaseEvent): void {
      const stage = phase === 'commit' && status === 'done' ? 'end' : phase
      if (ASIDE.has(phase) || entries.at(-1)?.phase === stage) return
      entries.push({ phase: stage, atS: Math.round((Date.now() - begin) / 1000) })
    },
  }
}
