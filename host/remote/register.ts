/*
 * Registers what pages may ask about the PC and its runs, and boots the connection last. One
 * engine store is shared by the switches, the jobs and the boot, so a change made through one
 * handler is seen by the others. Which requests are granted depends on the role of the connected
 * PC: a device may change its engines, a runner may use the desk and quit.
 */
import { reasonOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { askPcJson } from './ask'
import { bootRemote, modelOfEditing, remoteConfig } from './boot'
import { registerRemoteJobs } from './jobs'
import { registerLeases } from './lease'
import { checkLocalEngines, createLocalEngines } from './localEngines'
import { connectedPc, givenPc, NO_PC } from './place'
import { stagedCopy } from './staged'
import { clearUnnamed, keepWhatProjectsPlay } from './unnamed'

const ANSWERS_WITHIN_MS = 5000
const ONLY_DEVICE = 'Nur in der App auf einem anderen Gerät.'

interface Surroundings {
  /** Answers whether the editing backend runs again, with its new model. */
  restartEditing(): Promise<boolean>
  quit(): unknown
}

/** Connects to the PC that this copy was given and answers what pages ask of it; without one, that there is none. */
export async function registerRemote({ restartEditing, quit }: Surroundings): Promise<void> {
  const engines = createLocalEngines()
  // Looked up with each request and not once, since these lines run before bootRemote.
  const isDevice = () => connectedPc()?.role === 'device'
  const runner = () => (connectedPc()?.role === 'runner' ? connectedPc() : null)

  handle('remote:config', remoteConfig)
  handle('remote:stagedBlob', (_, path) => (connectedPc() && stagedCopy(path)?.id) || null)
  handle('remote:localEngines', () => (isDevice() ? engines.get() : null))
  handle('remote:checkLocalEngines', () => checkLocalEngines(engines.get()))
  handle('remote:setLocalEngines', async (_, next) => {
    if (!isDevice()) return { ok: false, error: ONLY_DEVICE }
    try {
      const { duz } = await engines.change(next)
      // Set before restartEditing is called, so the new value is there when it runs.
      process.env.DUZ_OLLAMA_BASE_URL = modelOfEditing(duz)
      // A change without duz restarts nothing. A failed restart gives false, but the change stays
      // stored.
      const duzRestarted = next.duz !== undefined && (await restartEditing().catch(() => false))
      // Others may have been changed meanwhile.
      return { ok: true, engines: engines.get(), duzRestarted }
    } catch (error) {
      return { ok: false, error: reasonOf(error) }
    }
  })
  // Tests the PC that is given now, which may be another than the connected one; isInUse compares
  // their addresses.
  handle('remote:testPc', async () => {
    const given = givenPc()
    if (!given) return { ok: false, error: NO_PC }
    return askPcJson(given, '/health', { within: ANSWERS_WITHIN_MS }).then(
      () => ({ ok: true, isInUse: given.base === connectedPc()?.base }),
      (error) => ({ ok: false, error: reasonOf(error) }),
    )
  })
  handle('remote:jobDesk', async ({ gone: signal }, path, body) => {
    const pc = runner()
    if (!pc) throw new Error('not a job runner')
    return askPcJson(pc, `/desk/${String(path).replace(/^\/+/, '')}`, { json: body ?? {}, signal })
  })
  handle('remote:jobQuit', () => {
    // Put off, so that this handler returns before quit runs.
    if (runner()) setImmediate(quit)
  })
  handle('remote:clearUnnamed', (_, named) => clearUnnamed(named))
  keepWhatProjectsPlay()
  registerLeases()
  registerRemoteJobs(engines)
  await bootRemote(engines)
}
