/*
 * Works through chains of shots one clip at a time, handing each clip to the next as its
 * predecessor. A failed clip is noted, then checked for causes that would spoil the others too,
 * and only if there are none does a still take its place. The counters of failures and stalls and
 * the single restart belong to the object that createChains returns, so they add up over its
 * chains. A dead engine is reported by throwing, which ends the chain.
 */
import { messageOf } from '@/common/basics'
import { isDiskFull } from '@/common/reasons'
import type { PlannedShot } from '@/making/script'
import { orDiskFull } from '../diskFull'
import { RunFault } from '../events'
import { factsOf } from '../facts'
import type { ShotAsset } from '../records'
import { alternativeTo, faultOf } from '../setup/engines'
import { makeClip } from './clip'
import { codeOf, isBillingFault } from './faults'
import { type ChainIdentity, drawnStill, frameOfShot } from './pictures'
import { stillInstead } from './substitute'
import type { ClipWork } from './work'

/** Failures after which nothing is expected any more, while no clip was made. */
const HOPELESS = 3
const STALLS_IN_A_ROW = 2

/**
 * Carries an alternative engine along, worked out from the state at the moment of the failure.
 */
export const engineDead = ({ engine, deps, ctl }: ClipWork, code: string, message: string): RunFault =>
  new RunFault(message, faultOf(engine, code, alternativeTo(engine, ctl.state(), deps)))

/** Makes the clips of chains, with stills for those that fail, until all are there or the engine is given up. */
export function createChains(work: ClipWork) {
  const { deps, ctl, engine, planned, tell, warn } = work
  const { seamless } = factsOf(ctl.state())
  let failures = 0
  let stalls = 0
  let isRestarted = false

  const assets = () => ctl.state().assets.shots
  const tellCount = () =>
    tell({
      phase: 'video',
      status: 'running',
      done: planned.filter(({ id }) => assets()[id]).length,
      total: planned.length,
    })

  async function restartServer(shotId: string): Promise<boolean> {
    if (isRestarted || !engine.local || !deps.restartLocalServer) return false
    // Set before the wait, so that a second stall can't start another restart, and left set if
    // this one fails.
    isRestarted = true
    warn(
      shotId,
      `${engine.name} hat nichts geliefert — ComfyUI wird neu gestartet und der Clip noch einmal versucht.`,
    )
    if (!(await deps.restartLocalServer())) return false
    warn(shotId, 'ComfyUI läuft wieder — zweiter Versuch.')
    return true
  }

  /** Raises what makes every other clip fail too. */
  function checkEngineLives(error: unknown, isStalled: boolean) {
    const message = messageOf(error)
    const { name } = engine
    // The order matters: causes that are certain after one failure come first, then repeated
    // stalls, then the count of failures.
    if (isDiskFull(error)) throw orDiskFull(error)
    const code = codeOf(error)
    if (code === 'vram')
      throw engineDead(work, code, `${name} hat keinen Platz auf der Grafikkarte: ${message}`)
    if (code === 'comfy-restart')
      throw engineDead(
        work,
        code,
        'ComfyUI läuft, verliert aber seine Ausgabe ([Errno 32] Broken pipe): es wurde außerhalb der App gestartet und das Terminal dahinter ist weg. Starte es über die App neu.',
      )
    if (isStalled && stalls >= STALLS_IN_A_ROW)
      throw engineDead(
        work,
        'comfy-stalled',
        `${name} liefert keine Clips: ${stalls} Clips hintereinander ohne Antwort. ${message} Starte ComfyUI über die App neu und dann den Lauf.`,
      )
    // One real clip, even from before this run, proves that the engine can work. From then on the
    // number of failures alone no longer ends the run.
    const isAlive = Object.values(assets()).some(({ substituted }) => !substituted)
    if (!isAlive && failures >= HOPELESS)
      throw engineDead(
        work,
        isBillingFault(error) ? 'billing' : 'failed',
        `${name} konnte keinen einzigen Clip erzeugen — nach ${failures} Versuchen abgebrochen. Der Fehler war: ${message}`,
      )
  }

  async function withRestart(shot: PlannedShot, make: () => Promise<ShotAsset>): Promise<ShotAsset> {
    try {
      return await make()
    } catch (error) {
      ctl.throwIfStopped()
      // Only a stall is worth a restart. If the second attempt fails as well, its error goes to
      // the caller and counts as one failure: three hangs in a row are one restart and two stalls,
      // which ends the run.
      if (codeOf(error) !== 'stalled' || !(await restartServer(shot.id))) throw error
      return make()
    }
  }

  return {
    get failures() {
      return failures
    },
    tellCount,
    async run(chain: readonly PlannedShot[]): Promise<void> {
      let previous: ShotAsset | null = null
      let identity: ChainIdentity | null = null
      for (const shot of chain) {
        // Clips that are there already are not made again, but they still serve the next shot as
        // predecessor and can lend the identity.
        const known: ShotAsset | undefined = assets()[shot.id]
        const before: ShotAsset | null = previous
        const beganAt = Date.now()
        try {
          previous = known ?? (await withRestart(shot, () => makeClip(shot, before, identity, work)))
          // A clip from before says nothing about the engine now, so only a new one resets the
          // count.
          if (!known) stalls = 0
          // Taken once, from the first shot that offers a picture, so that later shots of a
          // seamless chain are compared with the same look.
          if (!identity && chain.length > 1 && seamless && engine.referenceImages) {
            const picture = (await drawnStill(shot.id, work)) ?? (await frameOfShot(previous, 'first', work))
            identity = picture && { shotId: shot.id, picture }
          }
        } catch (error) {
          ctl.throwIfStopped()
          const message = messageOf(error)
          const isStalled = codeOf(error) === 'stalled'
          stalls = isStalled ? stalls + 1 : 0
          warn(shot.id, message)
          // Kept before the check below, which may throw, so that the failure is on record even
          // when the run ends with it.
          await work.keepFailure({ shotId: shot.id, engineId: engine.id, error: message })
          failures++
          checkEngineLives(error, isStalled)
          const still = await stillInstead(shot, before, work)
          const waitedS = Math.round((Date.now() - beganAt) / 1000)
          if (still) await work.keepAsset(shot.id, { ...still, ...(isStalled && { stalled: { waitedS } }) })
        }
        if (!known) tellCount()
      }
    },
  }
}
