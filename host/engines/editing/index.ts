/*
 * Runs the DUZ backend as a Python child process and gives it a local capture server through which
 * it has its films made. On a start, `command` opens that server first and then passes its address
 * as an argument and its token in the environment. The supervisor made by `createBackend` holds
 * the process, and its status goes to the pages. `registerDuzHandlers` hands in the object that
 * holds the shell; until then a film asked for ends with an error, since there are no windows to
 * draw it.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { connectBackend } from '@/host/duz'
import { createBackend, interpreterFor, programFolder, pythonEnvironment } from '@/host/engines/backends'
import type { Launch } from '@/host/engines/child'
import { isBusy } from '@/host/export'
import { messageOf } from '@/host/ground'
import { createRingLog } from '@/host/ground/supervise'
import { handle, notifyPages } from '@/host/handlers'
import { connectEmbeddedBackend } from '@/host/media-handlers'
import { systemFolder } from '@/host/paths'
import type { Shell } from '@/platform/shell'
import { type CaptureServer, createCaptureServer } from './captureServer'
import { withOwnPrograms } from './environment'

/**
 * The folder is worked out at each call, not when the module loads.
 */
const dataDir = () => join(systemFolder('userData'), 'duz')
/**
 * Given both to the process, as `--port-file`, and to the supervisor, so the two must agree.
 */
const portFile = () => join(dataDir(), 'port')

const log = createRingLog(() => join(systemFolder('userData'), 'duz.log'), 'duz.log')
/**
 * Goes to the log and the console; the capture server's own lines go to the log alone.
 */
const say = (text: string) => {
  log.append('duz', text)
  console.log(`[duz] ${text}`)
}

/**
 * Replaced as a whole on registration. The capture server reads `windows.shell` anew for each
 * film, so a shell that is set later is found.
 */
let windows: { shell: Shell | null } = { shell: null }
/** Lives through restarts of the backend, which learns of it only once. */
let door: CaptureServer | null = null

/**
 * A failure is logged and not thrown: `door` stays null and the backend starts without a capture
 * address or token.
 */
async function openDoor() {
  if (door) return
  try {
    door = await createCaptureServer({
      shell: () => windows.shell,
      logger: (text) => log.append('capture', text),
    })
    say(`capture server at ${door.url}`)
  } catch (error) {
    say(`capture server failed to start: ${messageOf(error)} — exports will fail`)
  }
}

async function command(): Promise<Launch> {
  const root = programFolder('DUZ_ROOT', 'duz')
  // Checked before the door is opened, so a missing source leaves no server behind.
  if (!existsSync(join(root, 'api', 'embedded.py')))
    throw new Error(`DUZ source not found at ${root} (looked for api/embedded.py)`)
  // Must come before `env` and `args`, which both read `door`.
  await openDoor()
  const env = {
    ...pythonEnvironment(root),
    DUZ_ZQ_DUAL_OUTPUT_ENABLED: 'true',
    // Never on the command line, which everybody on this machine can read.
    ...(door && { DUZ_EXPORT_HOST_CAPTURE_TOKEN: door.token }),
  }
  return {
    program: interpreterFor(root, 'DUZ_PYTHON', ['duz']),
    args: [
      ...['-m', 'api.embedded', '--data-dir', dataDir(), '--port-file', portFile()],
      ...['--parent-pid', String(process.pid)],
      ...(door ? ['--capture-url', door.url] : []),
    ],
    cwd: root,
    env: withOwnPrograms(env, say),
  }
}

/**
 * The port is the group in the announcement: a line with `DUZ_PORT=8123` yields 8123.
 */
const backend = createBackend({
  name: 'duz',
  log,
  streams: { out: 'stdout', err: 'stderr' },
  announcement: /DUZ_PORT=(\d+)/,
  portFile,
  pollMs: 500,
  command,
  words: {
    endedAtStart: () => 'DUZ exited during startup — see duz.log',
    notReady: (seconds) => `DUZ did not become ready within ${seconds}s — see duz.log`,
    ended: (code, signal) => `DUZ exited (code=${code}, signal=${signal})`,
  },
  facts: (pid) => ({ pid }),
  restarting: (autoRestartAt) => ({ running: false, starting: true, autoRestartAt }),
  onStatus: (status) => notifyPages('duz:status', status),
})

export const startDuz = () => backend.start()
const getEmbeddedDuzBaseUrl = () => backend.baseUrl()

/** The backend made this key for itself; its projects hang on it. */
async function readApiKey(): Promise<string | null> {
  // A file that is missing, unreadable or blank gives null rather than an error.
  const text = await readFile(join(dataDir(), 'api-key'), 'utf8').catch(() => '')
  return text.trim() || null
}

export async function stopDuz(): Promise<void> {
  // `door` is emptied before the wait, so a start in the meantime opens a new server instead of
  // handing out one that is closing. The next server has a new token, which a backend learns only
  // when it is started.
  const closing = door
  door = null
  await closing?.close()
  // The pages are told here when `stop` answers with something falsy.
  if (!(await backend.stop())) notifyPages('duz:status', backend.status())
}

/** Answers whether it runs anew: a film that it is having made would be broken off. */
export async function restartDuz(): Promise<boolean> {
  if (isBusy()) return false
  await stopDuz()
  // The answer comes from the status after the start, so false can also mean that the backend did
  // not come up.
  return (await startDuz()).running
}

export function registerDuzHandlers(host: { shell: Shell | null }) {
  // The object itself is kept, not its present shell, so later changes to `host.shell` are seen.
  windows = host
  connectEmbeddedBackend(getEmbeddedDuzBaseUrl)
  connectBackend({ baseUrl: getEmbeddedDuzBaseUrl, key: readApiKey })
  handle('duz:start', startDuz)
  handle('duz:stop', async () => {
    await stopDuz()
    return { ok: true as const }
  })
  handle('duz:status', () => ({ ...backend.status(), baseUrl: backend.baseUrl() }))
  handle('duz:baseUrl', getEmbeddedDuzBaseUrl)
  handle('duz:apiKey', readApiKey)
  handle('duz:getLog', () => ({ ok: true as const, content: log.tail() }))
}
