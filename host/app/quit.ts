import { setTimeout as sleep } from 'node:timers/promises'
import { mayFail, messageOf } from '@/host/ground'
import { stopSteps } from './backends'
import { app } from './context'
import { leaveUserData } from './otherComputer'
import { removeScratchFolder } from './scratch'

let quitting: Promise<void> | undefined
export const isQuitting = () => quitting !== undefined

const STOPS_WITHIN = 5000
const tooLong = () =>
  new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error(`no end after ${STOPS_WITHIN} ms`)), STOPS_WITHIN).unref()
  })

/** Runs every stop step in order, whatever the ones before it did. */
export async function runStopSteps(steps = stopSteps) {
  for (const { label, stop } of steps) {
    await mayFail(`[Main] ${label} during before-quit failed:`, () => Promise.race([stop(), tooLong()]))
  }
}

/** Node waits for its file threads at the end: one that asks a disk which has gone never comes back. */
async function end() {
  const isAsking = () => process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))
  for (let tries = 0; isAsking() && tries < 20; tries++) await sleep(100)
  if (isAsking()) process.kill(process.pid, 'SIGKILL')
  process.exit(0)
}

/** Ends everything that the application started, then the application. */
export function quit(): Promise<void> {
  quitting ??= (async () => {
    console.log('App is quitting...')
    await runStopSteps()
    console.log('App is quitting...')
    // Without its window, a copy that stays would keep the next one from starting.
    await app.shell?.stop().catch((error) => console.warn('[Main] the window did not end:', messageOf(error)))
    await leaveUserData()
    await removeScratchFolder()
    await end()
  })()
  return quitting
}
