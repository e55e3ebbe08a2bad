/*
 * Makes the missing clips of a run and tells what they will cost. The run step frees the graphics
 * card for a local engine, then works through the chains of shots, either in waves or with several
 * workers that share one queue. Once these are through, it waits for the smoothing and fills the
 * gaps. All clip work listens to a control of its own, so that one failure can end the rest
 * without stopping the whole run.
 */
import { messageOf } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import { createChains, engineDead } from '../clips/chain'
import { stillsToDraw } from '../clips/late'
import { secondsToRetake, startWork } from '../clips/start'
import { fillGaps } from '../clips/substitute'
import { tellWaiting } from '../clips/take'
import { runInWaves } from '../clips/waiting'
import type { ClipWork } from '../clips/work'
import type { AutoStep } from '../deps'
import { clipParallelism, factsOf, missingShots, plannedShots, unorderedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines, withCard } from '../room'
import { checkEngine } from '../setup/engines'
import { chainsOf } from '../waves'

const CARD_WAIT_MS = 180_000

/** The card belongs to the clips now. */
async function makeRoom(work: ClipWork): Promise<void> {
  const { deps, ctl, engine, tell } = work
  if (!engine.local) return
  const onEvent = (event: Parameters<typeof tellWaiting>[0]) => tellWaiting(event, tell)
  await releaseEngines(deps, ctl, { chatModel: true, needsRoom: true, onEvent })
  if (!engine.vramMb || !deps.waitForGpu) return
  const wait = { needMb: engine.vramMb, label: engine.name, timeoutMs: CARD_WAIT_MS }
  await deps.waitForGpu({ ...wait, signal: ctl.signal, onEvent }).catch((error) => {
    // A stop also ends the wait with an error; it has to leave as a stop, not as a dead engine.
    ctl.throwIfStopped()
    throw engineDead(work, 'vram', `${engine.name} hat keinen Platz auf der Grafikkarte. ${messageOf(error)}`)
  })
}

/** The same control with an end of its own: what fails for all ends the clips beside it too. */
function withOwnEnd(ctl: StepControl<AutoVideoManifest>) {
  const end = new AbortController()
  // This works one way: a stop of the run ends the clips, but ending the clips leaves the signal
  // of the run untouched.
  const signal = AbortSignal.any([ctl.signal, end.signal])
  const throwIfStopped = () => {
    ctl.throwIfStopped()
    signal.throwIfAborted()
  }
  return { own: { ...ctl, signal, throwIfStopped }, end: () => end.abort() }
}

export const clips: AutoStep = {
  id: 'clips',
  makes: 'shots',
  label: () => 'Clips werden erzeugt',
  cost(run) {
    if (!run.estimate) return []
    const { engine } = factsOf(run)
    // Shots of 5 s and 10 s at 0.10 USD a second come to 1.50 USD. Retakes are listed apart, as
    // they may not be needed.
    const seconds = unorderedShots(run).reduce((sum, { quantisedSeconds }) => sum + quantisedSeconds, 0)
    const usd = seconds * engine.costPerSecondUsd
    if (usd === 0) return []
    const provider = engine.name
    const retakesUsd = secondsToRetake(run) * engine.costPerSecondUsd
    return [
      { what: 'Clips', provider, usd },
      ...(retakesUsd > 0
        ? [{ what: 'Neue Versuche, falls Clips stehen oder springen', provider, usd: retakesUsd }]
        : []),
    ]
  },
  async run(run, deps, ctl) {
    if (missingShots(run).length === 0) return {}
    const { engine } = factsOf(run)
    checkEngine(engine, run, deps)
    const { own, end } = withOwnEnd(ctl)
    const work = startWork(deps, own)
    const chains = createChains(work)
    const total = plannedShots(run).length
    const beganAt = Date.now()
    chains.tellCount()
    await makeRoom(work)
    await withCard(deps, async () => {
      // A chain with a single missing shot is kept whole, including its shots that are already
      // made.
      const waiting = chainsOf(work.planned).filter((chain) => chain.some(({ id }) => !run.assets.shots[id]))
      // A local engine with stills left to draw gets one runner for all chains; otherwise
      // clipParallelism sets the number of workers.
      const workers =
        stillsToDraw(run).length > 0 && engine.local
          ? [runInWaves(waiting, chains.run, work)]
          : Array.from({ length: clipParallelism(engine) }, async () => {
              // Taking a chain off the queue involves no await, so two workers can't get the same
              // one.
              for (let chain = waiting.shift(); chain; chain = waiting.shift()) {
                own.throwIfStopped()
                await chains.run(chain)
              }
            })
      // Promise.all rejects at the first failure while other workers still run. They are told to
      // end and waited for, so that none works on after this callback, and then the first error is
      // passed on.
      await Promise.all(workers).catch(async (error) => {
        end()
        await Promise.allSettled(workers)
        throw error
      })
      await work.smoothing.finished()
      await fillGaps(work)
    })
    // Counted from the current state, which also holds what was made during this step.
    const done = Object.keys(ctl.state().assets.shots).length
    deps.tell({ phase: 'video', status: 'done', done, total, failed: chains.failures })
    const clipsS = Math.round((Date.now() - beganAt) / 1000)
    return { timings: { ...run.timings, clipsS } }
  },
}
