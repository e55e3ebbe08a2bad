import { Transform } from 'node:stream'

const REPORT_MS = 200

export interface DownloadProgress {
  phase: 'verify' | 'download' | 'done'
  /** 0 to 1; 0 while the total is unknown. */
  fraction: number
  received?: number
  total?: number
  bytesPerSec?: number
  etaSec?: number | null
}

/** Counts what passes, and tells now and then how fast it is and when it will end. */
export function createMeter(before: number, total: number, report: (progress: DownloadProgress) => void) {
  const begin = performance.now()
  let last = 0
  let passed = 0
  const tell = (now: number) => {
    const received = before + passed
    const bytesPerSec = passed / (Math.max(now - begin, 1) / 1000)
    const left = total - received
    report({
      phase: 'download',
      received,
      total,
      fraction: total > 0 ? Math.min(received / total, 1) : 0,
      bytesPerSec,
      etaSec: bytesPerSec > 0 && left > 0 ? left / bytesPerSec : null,
    })
  }
  const stream = new Transform({
    transform(piece: Buffer, _, next) {
      passed += piece.length
      const now = performance.now()
      if (now - last >= REPORT_MS) tell((last = now))
      next(null, piece)
    },
  })
  return { stream, received: () => passed }
}
