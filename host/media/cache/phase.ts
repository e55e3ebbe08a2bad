const phases = globalThis as { __zrq_lastCacheMgrPhase?: string }

/** Leaves a trace for the record of a page that dies while media are being read. */
export function stampPhase(phase: string, assetUuid?: string) {
  phases.__zrq_lastCacheMgrPhase = `${phase} ${String(assetUuid ?? '').slice(0, 12)}`
}
