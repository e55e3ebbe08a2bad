import { PRICED_AT, videoEngineById } from './videoEngines'

/** However short a clip is, it takes its model this long. */
const SHORTEST_WORK_S = 45

interface Pace {
  /** One clip after another. */
  sequential?: boolean
  parallelism?: number
  /** With the faster weights, where an engine has some. */
  distilled?: boolean
}

/** What clips will cost and how long they take. */
export function estimateRun(
  shots: readonly { engineId: string; quantisedSeconds?: number }[],
  { sequential = false, parallelism = 3, distilled = false }: Pace = {},
) {
  let outputSeconds = 0
  let costUsd = 0
  let work = 0
  for (const { engineId, quantisedSeconds: seconds = 0 } of shots) {
    const engine = videoEngineById(engineId)
    if (!engine) continue
    const factor = (distilled && engine.latencyFactorDistilled) || engine.latencyFactor
    outputSeconds += seconds
    costUsd += seconds * engine.costPerSecondUsd
    work += Math.max(SHORTEST_WORK_S, seconds * factor)
  }
  return {
    shotCount: shots.length,
    outputSeconds,
    costUsd: Math.round(costUsd * 100) / 100,
    wallClockSeconds: Math.round(sequential ? work : work / Math.max(1, parallelism)),
    sequential,
    pricedAt: PRICED_AT,
  }
}
