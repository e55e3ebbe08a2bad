import { withPatience } from '@/common/async'
import { AGAIN_AFTER_MS, isLineBroken } from '@/host/ground/http'
import { PcAway } from '../ask'
import { fetchTo } from '../fetchFile'
import type { PcPlace } from '../place'

/** Loads what a run has made. It may have taken hours: a line that breaks gets further chances. */
export async function fetchResult(
  pc: PcPlace,
  path: string,
  target: string,
  { signal, pauses = AGAIN_AFTER_MS }: { signal?: AbortSignal; pauses?: readonly number[] } = {},
): Promise<void> {
  const load = () => fetchTo(pc, path, target, signal)
  return withPatience(load, {
    pauses,
    signal,
    isPassing: (error) => error instanceof PcAway || isLineBroken(error),
  })
}
