/*
 * Holds a conversation in turns: a step call receives the current state and the record of the last
 * look, and answers with a move. While that move is `look`, the video is analysed and its record
 * goes into the next question; a different move, or the limit on looks, ends the loop. A fresh run
 * that starts with the reference also begins looks at the targets in the background, and a quick
 * overview of the reference starts a close look at its ends. `state` is replaced by newer answers,
 * while the looks write into one shared `results`. The close look is returned unmerged and may
 * still be running.
 */
import { messageOf } from '@/common/basics'
import { cancelError } from '@/making/model'
import { GATEWAY_BUSY } from '@/making/pro/gateway'
import { isStop } from '../progress'
import { askAhead, startEarlyLooks } from './early'
import { type EdgeLook, startEdgeLook } from './edge'
import { type DirectorDeps, look, realDeps, type Sight } from './look'
import { recordOf } from './records'
import { type FirstState, firstState } from './state'
import type { Analysed, DirectorMove, DirectorResults, DirectorState } from './types'

/** A director that never stops looking would cost without end. */
const MOST_LOOKS = 20
/** Each further video is to be seen, too. */
const LOOKS_EACH = 3

interface DirectorOptions extends Omit<FirstState, 'durationOf'>, Pick<Sight, 'chat' | 'sourceUrls'> {
  /** None begins a run. */
  state?: DirectorState | null
  /** The cut that was just built, in words. */
  timeline?: string | null
  results?: DirectorResults | null
  referenceFull?: Promise<Analysed | null> | null
  deps?: Partial<DirectorDeps>
}

export type Directed = Awaited<ReturnType<typeof runDirector>>

/** What the director leaves open may come as null. */
const saidIn = (answer: DirectorMove) =>
  Object.fromEntries(Object.entries(answer).filter(([, value]) => value !== null)) as unknown as DirectorMove

/** Shows the director what it wants to see, until it knows what to do next. */
export async function runDirector(options: DirectorOptions) {
  const { chat, targets, prompt, timeline = null, referenceFull = null } = options
  const { signal } = chat
  const given = { ...realDeps(), ...options.deps }
  // Nulls are dropped from the answers here, since defaults in destructuring such as `index = 0`
  // only fill in for undefined. The wrapped step also goes into `sight`, so that questions asked
  // ahead are treated alike.
  const deps: DirectorDeps = {
    ...given,
    step: async (body, waiting) => saidIn(await given.step(body, waiting)),
  }
  const isFresh = !options.state
  let state = options.state ?? (await firstState({ ...options, durationOf: deps.durationOf }))
  const results = options.results ?? { reference: null, targets: targets.map(() => null) }
  const referenceSeconds = state.reference.duration_s
  // `results` and `deps` have to follow the spread, or the optional ones from the options would
  // replace the completed ones.
  const sight: Sight = { ...options, results, referenceFull, deps, referenceSeconds }
  let edge: EdgeLook | null = null

  const ask = async (seen: object | null): Promise<DirectorMove> => {
    if (signal.aborted) throw cancelError()
    chat.label(timeline ? 'Der Schnitt wird geprüft…' : 'Es wird überlegt, worauf es ankommt…')
    const onBusy = () => chat.label(GATEWAY_BUSY)
    const answer = await deps.step({ state, look: seen, timeline }, { signal, onBusy })
    state = answer.state ?? state
    return answer
  }

  let move = await ask(null)
  const isReferenceFirst = move.move === 'look' && move.video !== 'target'
  const takeEarly = isFresh && isReferenceFirst && targets.length > 0 ? startEarlyLooks(sight, state) : null

  async function looked(wanted: DirectorMove): Promise<Analysed> {
    const early = wanted.video === 'target' ? await takeEarly?.(wanted) : null
    if (!early) return look(sight, wanted)
    let seen: Analysed
    try {
      seen = await early.result
    } catch (error) {
      if (isStop(error, signal)) throw error
      console.warn('[proDirector] erster Blick aufs Ziel fehlgeschlagen, wird neu gemacht:', messageOf(error))
      return look(sight, wanted)
    }
    // An early look that was asked for less is kept, and only the rest is asked for: early wants
    // [A] and present wants [A, B] leave [B]. If no move comes back for the rest, the director's
    // own move is carried out in full.
    const more = (wanted.wants ?? []).filter((want) => !early.move.wants?.includes(want))
    if (more.length === 0) return seen
    const index = wanted.index ?? 0
    const added = await askAhead(sight, state, index, more)
    return look(sight, added ? { ...added, say: `Ziel ${index + 1}: dazu ${more.join(', ')}` } : wanted)
  }

  // With three targets this allows 20 + 3 * 2 = 26 looks. The check comes before the look, so the
  // 27th is refused.
  const mostLooks = MOST_LOOKS + LOOKS_EACH * Math.max(0, targets.length - 1)
  for (let looks = 1; move.move === 'look'; looks++) {
    if (looks > mostLooks) {
      chat.notice(
        `Der Regisseur hat ${mostLooks}-mal hingesehen und noch nichts entschieden. Es geht mit dem weiter, was er bis hierhin weiß.`,
      )
      move = timeline ? { move: 'done' } : { move: 'plan', prompt }
      break
    }
    const record = await recordOf(await looked(move))
    const isOverview = move.video !== 'target' && move.look === 'quick'
    if (isFresh && isOverview && !edge) {
      const known = record?.media?.duration_s ?? Number(record?.analysis?.duration_s ?? 0)
      // A duration of 0 in the state gives way to the one that this look has found.
      edge = startEdgeLook(sight, state.reference.duration_s || known)
    }
    const { video, index = 0, look: kind, wants = [], windows = [] } = move
    move = await ask({ video, index, look: kind, wants, windows, record })
  }
  chat.label('')
  if (move.say) chat.notice(move.say)
  return { move, state, results, edge }
}
