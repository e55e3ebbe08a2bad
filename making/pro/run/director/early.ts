import { messageOf } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import { isStop } from '../progress'
import { look, SHORT_REFERENCE_S, type Sight } from './look'
import { probeState } from './state'
import type { Analysed, DirectorMove, DirectorState } from './types'

/** What the director would want to see of a target, if it were its turn; null when it can't be told. */
export async function askAhead(
  { chat: { signal }, deps }: Sight,
  state: DirectorState,
  index: number,
  wants: readonly string[],
): Promise<DirectorMove | null> {
  try {
    const answer = await deps.step(
      { state: probeState(state, index, wants), look: null, timeline: null, probe: true },
      { signal },
    )
    const { state: _, ...move } = answer
    const isThis = move.move === 'look' && move.video === 'target' && (move.index ?? 0) === index
    return isThis && move.vdm2 ? move : null
  } catch (error) {
    return unlessStopped(null, '[proDirector] erster Blick aufs Ziel vorab nicht erfragt:', signal)(error)
  }
}

interface EarlyLook {
  move: DirectorMove
  result: Promise<Analysed>
}

/** Looks at the targets while the reference is still being looked at, each for the first time. */
export function startEarlyLooks(sight: Sight, state: DirectorState) {
  const looks = new Map<number, EarlyLook>()
  const wants = (state.decisions?.target_focus as string[] | undefined) ?? []

  async function begin() {
    const asked = sight.targets.map((_, index) => askAhead(sight, state, index, wants))
    // A short reference is analysed in full, which the targets would only hold up.
    const isShort = sight.referenceSeconds > 0 && sight.referenceSeconds <= SHORT_REFERENCE_S
    if (isShort) await sight.referenceFull?.catch(() => {})
    for (const [index, move] of (await Promise.all(asked)).entries()) {
      if (!move || sight.chat.signal.aborted) continue
      const result = look(sight, move, { isAside: true })
      // Whoever takes it hears of a failure.
      result.catch(() => {})
      looks.set(index, { move, result })
    }
  }
  const ready = begin().catch((error) => {
    if (!isStop(error, sight.chat.signal)) console.warn('[proDirector] early looks:', messageOf(error))
  })

  /** The early look at this target, once, when it is the one that the director wants now. */
  return async (wanted: DirectorMove): Promise<EarlyLook | null> => {
    await ready
    const index = wanted.index ?? 0
    const early = looks.get(index)
    if (!early || early.move.look !== wanted.look) return null
    looks.delete(index)
    return early
  }
}
