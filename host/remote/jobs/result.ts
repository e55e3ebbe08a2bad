import { withPatience } from '@/common/async'
import { codeOf } from '@/host/ground'
import { PcAway } from '../ask'
import { fetchTo } from '../fetchFile'
import type { PcPlace } from '../place'

const AGAIN_AFTER_MS = [2000, 5000, 15_000, 60_000]

const BROKEN = new Set(['ECONNRESET', 'EPIPE', 'ETIMEDOUT', 'ERR_STREAM_PREMATURE_CLOSE'])
const isLineBroken = (error: unknown) => error instanceof PcAway || BROKEN.has(codeOf(error) ?? '')

/** Loads what a run has made. It may have taken hours: a line that breaks gets further chances. */
export async function fetchResult(
  pc: PcPlace,
  path: string,
  target: string,
  { signal, pauses = AGAIN_AFTER_MS }: { signal?: AbortSignal; pauses?: readonly number[] } = {},
): Promise<void> {
  const load = () => fetchTo(pc, path, target, signal)
  return withPatience(load, { pauses, signal, isPassing: isLineBroken })
}
