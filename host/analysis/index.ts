/*
 * Answers the windows' `vdm2:` requests by passing them on to the jobs, runtime, records and
 * sidecar modules. Installing and analysing run as jobs under an id the caller supplies, and a
 * cancel names that same id. Warming, releasing, status, the log and the choice of a Python all go
 * through `getSidecar()`, so they act on the engine itself and not on a job. Ordinary refusals
 * come back as values with a reason, while a missing job id or source throws.
 */
import { failed, messageOf, onHostEvent } from '@/host/ground'
import { handle } from '@/host/handlers'
import { saveConfig } from '@/host/paths'
import type { AppWindows } from '@/platform/shell'
import { faceBoxes } from './faceBoxes'
import { lackOf } from './interpreter'
import * as jobs from './jobs'
import { readRecord, writeArtifact } from './records'
import * as runtime from './runtime'
import { getSidecar } from './sidecar'
import { writeStamp } from './stamp'

/** Starts the engine ahead of its first use, where it is installed; it never installs anything. */
export async function warmVdm2() {
  // A failed lookup becomes its message, so a string here means the status could not be read and a
  // list means it could.
  const tiers = await runtime.installedTiers().catch(messageOf)
  if (typeof tiers === 'string') return { warmed: false, reason: `runtime status unreadable: ${tiers}` }
  if (!tiers.includes('core')) return { warmed: false, reason: 'runtime not installed' }
  await getSidecar().start()
  return { warmed: true }
}

async function release() {
  const sidecar = getSidecar()
  if (!sidecar.isAlive()) return { released: false, reason: 'not running' }
  // Checked before the stop, so that giving the engine back does not cut off a request in
  // progress; the caller learns why and can ask again later.
  if (sidecar.busy()) return { released: false, reason: 'busy' }
  await sidecar.stop({ timeoutMs: 4000 })
  return { released: true }
}

/** The user names an interpreter; the engine runs on it from now on. A page alone can't choose a program. */
async function choosePython({ shell, mainWindow }: AppWindows) {
  if (!shell) throw new Error('There is no window yet')
  const title = 'Python für die Videoanalyse wählen'
  const [path] = await shell.openFileDialog(mainWindow, { title })
  // Closing the dialog without a choice is no error: it counts as a success that changed nothing.
  if (!path) return { success: true as const, chosen: false }
  // The program is tried before anything is saved, so a refused one leaves the configuration, the
  // running engine and the stamp as they were.
  const lack = await lackOf(path)
  if (lack) return failed(`Damit läuft die Analyse nicht: ${lack}.`)
  if (!saveConfig({ analysisPython: path }))
    return failed('Die Wahl konnte nicht gespeichert werden. Ist noch Platz auf dem Datenträger?')
  // A running engine still uses the earlier interpreter, so it has to end before the new one
  // counts. The stamp lists only `core`, because `lackOf` looks at the Python version, `cv2` and
  // `numpy` and says nothing about speech.
  await getSidecar().stop()
  await writeStamp({ tiers: ['core'], interpreter: path })
  return { success: true as const, chosen: true }
}

/** The analysis's requests fail with their message instead of answering one. */
export function registerVdm2Handlers(app: AppWindows) {
  handle('vdm2:status', async () => {
    const sidecar = getSidecar()
    const engine = { running: sidecar.isAlive(), ready: sidecar.isReady(), info: sidecar.engineInfo }
    return { ok: true, runtime: await runtime.status(), engine }
  })
  handle('vdm2:warm', warmVdm2)
  handle('vdm2:ensure-runtime', async (sender, { jobId, tiers }) => {
    if (!jobId) throw new Error('vdm2:ensure-runtime requires a jobId')
    return jobs.ensureRuntime(sender, jobId, { tiers })
  })
  handle('vdm2:analyze', async (sender, { jobId, ...params }) => {
    if (!jobId) throw new Error('vdm2:analyze requires a jobId')
    if (!params.source) throw new Error('vdm2:analyze requires a source path')
    return jobs.analyze(sender, jobId, params)
  })
  // Unlike the two job requests above, a cancel without an id gets an answer instead of an error.
  handle('vdm2:cancel', (_, payload) =>
    payload?.jobId ? jobs.cancel(payload.jobId) : { cancelled: false, reason: 'no-job-id' },
  )
  handle('vdm2:face-boxes', (_, payload) => faceBoxes(payload?.items))
  handle('vdm2:get-log', () => ({ log: getSidecar().getLog() }))
  handle('vdm2:release', release)
  handle('vdm2:read-record', (_, payload) => readRecord(payload?.jsonPath))
  handle('vdm2:write-artifact', (_, { outDir, name, content }) => writeArtifact(outDir, name, content))
  handle('vdm2:purge-runtime', async () => {
    // Jobs end first, so that none is still using the runtime while it is removed.
    await jobs.shutdown()
    return runtime.purge()
  })
  // `app` is taken apart at each call, not at registration, so a window set on it later is still
  // found.
  handle('vdm2:choose-python', () => choosePython(app))
  onHostEvent('projectLeaves', ({ path }) => jobs.cancelWithin(path))
  console.log('[Main] VDM2 handlers registered')
}

export { type InstallSteps, installTier, makeEnvironment } from './environment'
export { findInterpreter } from './interpreter'
export { shutdown as stopVdm2 } from './jobs'
export type { PipTier } from './manifest'
export { ownEnvironment } from './ownEnvironment'
export { enginesFolder } from './paths'
