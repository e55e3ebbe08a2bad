/*
 * Runs the account backend as a child process and offers it to pages through the zqapi handlers.
 * createBackend gets two ways to one: findRunning looks for a backend that answers already, and
 * command says how to launch one, either the host's own script or, with ZQ_API_ROOT set, a Python
 * program. The script, started that way, ends up in runAccountBackend at the bottom.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SECRET_VARIABLE, sessionSecret } from '@/host/accounts'
import {
  createBackend,
  interpreterFor,
  programFolder,
  pythonEnvironment,
  shipped,
} from '@/host/engines/backends'
import type { Launch } from '@/host/engines/child'
import { BUILD_DIR } from '@/host/environment'
import { askJson } from '@/host/ground/http'
import { createRingLog, probeReady } from '@/host/ground/supervise'
import { handle, notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { SERVICE_NAME } from '@/platform/accounts'

/** Where a backend under development answers. */
const DEV_PORT = 8002
const HEALTH_MS = 1500
/** Makes the host's script the account backend. */
const ACCOUNT_BACKEND = 'account-backend'

const dataDir = () => join(systemFolder('userData'), 'zq-api')
const portFile = () => join(dataDir(), 'port')
const local = (port: number) => `http://127.0.0.1:${port}`

/** Anything may answer on a port that was ours once. */
async function isAccountBackend(baseUrl: string): Promise<boolean> {
  // Each failure becomes null, so a port that is closed or too slow counts like one where
  // something else answers.
  const answer = await askJson({ url: `${baseUrl}/health`, within: HEALTH_MS, redirects: 0 }).catch(
    () => null,
  )
  return (answer as { service?: string } | null)?.service === SERVICE_NAME
}

/** From the most certain sign to the least. */
export async function findRunning(): Promise<string | null> {
  const { ZQ_API_BASE_URL, VITE_AUTH_API_URL } = process.env
  // An empty first variable falls through to the second; if nothing is left after trimming, the
  // probe below is skipped.
  const named = (ZQ_API_BASE_URL || VITE_AUTH_API_URL || '').trim().replace(/\/+$/, '')
  if (named && (await probeReady(named))) return named
  // A missing file reads as '', which Number makes 0, and other text gives NaN. Neither is above
  // 0, so both drop out of the candidates.
  const written = Number((await readFile(portFile(), 'utf8').catch(() => '')).trim())
  // Whoever listens there would get the sign-in of everybody else.
  const isDevelopment = Boolean(process.env.ZRQ_PAGES_SERVER)
  const candidates = [...(written > 0 ? [local(written)] : []), ...(isDevelopment ? [local(DEV_PORT)] : [])]
  // One after the other, so the noted port wins over the development port.
  for (const address of candidates) if (await isAccountBackend(address)) return address
  return null
}

async function command(): Promise<Launch> {
  // The port file is the one that findRunning reads at a later start. By the pid, the host's
  // script notices that this process is gone.
  const args = ['--data-dir', dataDir(), '--port-file', portFile(), '--parent-pid', String(process.pid)]
  // Without a root, the same executable runs the host's script. The secret goes along as hex in
  // the environment, and program.ts turns it back into bytes.
  if (!process.env.ZQ_API_ROOT?.trim())
    return {
      program: process.execPath,
      args: [join(BUILD_DIR, 'host', 'main.js'), ACCOUNT_BACKEND, ...args],
      env: { ...process.env, [SECRET_VARIABLE]: sessionSecret.toString('hex') },
    }

  const root = programFolder('ZQ_API_ROOT', 'zq-api')
  if (!existsSync(join(root, 'zq_api', 'embedded.py')))
    throw new Error(`zq_api not found at ${root} (looked for zq_api/embedded.py)`)
  const editing = shipped('duz', 'app')
  // The editing program joins the Python path only where it is shipped; ZQ_DUZ_ROOT is set in that
  // case alone.
  const folders = existsSync(editing) ? [root, editing] : [root]
  return {
    program: interpreterFor(root, 'ZQ_API_PYTHON', ['zq-api', 'duz']),
    args: ['-m', 'zq_api.embedded', ...args],
    cwd: root,
    env: { ...pythonEnvironment(...folders), ...(folders.length > 1 && { ZQ_DUZ_ROOT: editing }) },
  }
}

const log = createRingLog(() => join(systemFolder('userData'), 'zq-api.log'), 'zq-api.log')

const backend = createBackend({
  name: 'zqapi',
  log,
  streams: { out: 'out', err: 'err' },
  announcement: /ZQ_API_PORT=(\d+)/,
  portFile,
  pollMs: 400,
  findRunning,
  command,
  words: {
    endedAtStart: (end) => end || 'backend exited during startup',
    notReady: (seconds) => `backend did not become ready within ${seconds}s`,
    ended: (code) => `backend exited (code=${code})`,
  },
  // The time of the next try is dropped: until then pages see a stopped backend with its error.
  restarting: (_at, error) => ({ running: false, error }),
  onStatus: (status) => notifyPages('zqapi:status', status),
})

export const startZqApi = () => backend.start()
export const stopZqApi = () => backend.stop()

export function registerZqApiHandlers() {
  handle('zqapi:start', startZqApi)
  // Drops the result of stop, so the page gets no value back.
  handle('zqapi:stop', async () => void (await stopZqApi()))
  handle('zqapi:status', () => backend.status())
  handle('zqapi:baseUrl', () => backend.baseUrl())
  handle('zqapi:getLog', () => log.tail())
}

/** What a second copy of the host's script does instead of starting the application. */
export async function runAccountBackend(args: readonly string[]): Promise<void> {
  // Loaded on demand, so importing this module for the handlers doesn't load program.ts.
  const program = await import('./program')
  await program.runAccountBackend(args)
}
