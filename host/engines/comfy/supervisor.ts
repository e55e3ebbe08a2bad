import type { ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { attempt, messageOf, sum } from '@/common/basics'
import type { AttentionAnswer, AttentionMode, ComfyServerStatus, ComfyStart } from '@/host/bridge'
import { noteLog } from '@/host/engines/card'
import { spawnTied, startFailure } from '@/host/ground/process'
import { createRollingLog, endProcess, hasEnded, probeReady } from '@/host/ground/supervise'
import { systemFolder } from '@/host/paths'
import { boxedCommand } from './memoryBox'
import { foreignServerPids, isServerProcess, memoryOfPidMb } from './processes'
import { comfyAddress, comfySettings, hasSageAttention, inspect, interpreter, launchArgs } from './settings'

const PROBE_PAUSE_MS = 700
const READY_WITHIN_MS = 120_000
const STOP_GRACE_MS = 5000
const PORT_RELEASE_MS = 1000

interface OwnServer {
  child: ChildProcess
  mode: AttentionMode
  /** Its folder and address; the settings may name others since. */
  place: string
}

const placeNow = () => `${comfySettings().root} ${comfyAddress()}`

let own: OwnServer | null = null
let starting: Promise<ComfyStart> | null = null
let wanted: AttentionMode | null = null
let last: { starting: boolean; error?: string | null } = { starting: false }

const output = createRollingLog({
  keep: 32 * 1024,
  file: () => join(systemFolder('userData'), 'comfyui.log'),
  maxBytes: 8 * 1024 ** 2,
})
const log = (text: string) => output.add(`[comfy] ${text}\n`)
export const comfyLog = output.text

const answers = (within?: number) => probeReady(comfyAddress(), '/system_stats', within)

const describe = (running: boolean): ComfyServerStatus => ({
  ...inspect(),
  ...last,
  running,
  // Not that of the last start: the settings may be others by now.
  error: !running && comfySettings().elsewhere ? `ComfyUI antwortet nicht unter ${comfyAddress()}.` : null,
  ownedByUs: own !== null,
  attention: own?.mode ?? null,
})

export const comfyStatus = async (): Promise<ComfyServerStatus> => describe(await answers())

function ready(): ComfyServerStatus {
  last = { starting: false, error: null }
  return describe(true)
}

function failed(error: string): ComfyStart {
  last = { starting: false, error }
  log(error)
  return { ...inspect(), running: false, error }
}

const modeFor = (root: string, mode: AttentionMode | null): AttentionMode =>
  mode !== 'pytorch' && hasSageAttention(root) ? 'sage' : 'pytorch'

async function launch(): Promise<OwnServer> {
  const { root } = comfySettings()
  const mode = modeFor(root, wanted)
  const [program, args] = await boxedCommand(interpreter(root), launchArgs(mode))
  log(`starting ${[program, ...args].join(' ')}`)
  // Killed hard, the application can end nobody: the system does it then.
  const child = spawnTied(program, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
  const server = { child, mode, place: placeNow() }
  own = server
  let lastWords = ''
  for (const stream of [child.stdout!, child.stderr!])
    stream.setEncoding('utf8').on('data', (text: string) => {
      lastWords = text
      output.add(text)
      noteLog('comfy', text)
    })
  const gone = (error?: string) => {
    if (own !== server) return
    own = null
    last = { ...last, starting: false, ...(error && { error }) }
  }
  child.on('error', (error) => {
    log(`spawn failed: ${error.message}`)
    gone(error.message)
  })
  child.on('exit', (code, signal) => {
    log(`exited code=${code} signal=${signal}`)
    gone(startFailure(program, code, lastWords) ?? undefined)
  })
  return server
}

/** A running process alone does not count: it loads for a while. */
async function waitFor(server: OwnServer): Promise<boolean> {
  const begin = performance.now()
  while (own === server && performance.now() - begin < READY_WITHIN_MS) {
    if (await answers()) return true
    await sleep(PROBE_PAUSE_MS)
  }
  return false
}

async function start(): Promise<ComfyStart> {
  if (await answers()) return ready()
  const { error, installed, root } = describe(false)
  if (error) return failed(error)
  if (!installed) return failed(`ComfyUI ist nicht installiert unter ${root}.`)
  last = { starting: true, error: null }
  if (own) {
    // It may be busy; only one that stays silent is replaced.
    if (own.place === placeNow() && (await waitFor(own))) return ready()
    await stopComfy()
  }
  const server = await launch()
  if (await waitFor(server)) {
    log(`ready on ${comfyAddress()}`)
    return ready()
  }
  if (own === server) return failed(`ComfyUI hat nach ${READY_WITHIN_MS / 1000} s nicht geantwortet.`)
  // A restart put another one in its place.
  if (own && starting) return starting
  return failed(last.error || 'ComfyUI wurde beendet, bevor der Server bereit war.')
}

/** Adopts a server that answers, or starts one. Who comes while it starts gets the same answer. */
export function startComfy(): Promise<ComfyStart> {
  if (starting) return starting
  const begun: Promise<ComfyStart> = start()
    .catch((error) => failed(messageOf(error)))
    .finally(() => {
      if (starting === begun) starting = null
    })
  starting = begun
  return begun
}

/** Ends only a server that we started. */
export async function stopComfy(): Promise<{ ok: true; stopped: boolean }> {
  const server = own
  if (!server) return { ok: true, stopped: false }
  own = null
  await endProcess(server.child, STOP_GRACE_MS)
  return { ok: true, stopped: true }
}

/** A server whose terminal was closed answers probes and fails every job: ours takes its place. */
async function endForeignServers(): Promise<void> {
  const pids = await foreignServerPids()
  const end = (signal: NodeJS.Signals) => (pid: number) => {
    // Gone already, or not ours to end.
    attempt(() => process.kill(pid, signal))
  }
  for (const pid of pids) log(`replacing a ComfyUI this app did not start (PID ${pid})`)
  pids.forEach(end('SIGTERM'))
  const begin = performance.now()
  while (performance.now() - begin < 2 * STOP_GRACE_MS && (await answers(500))) await sleep(PROBE_PAUSE_MS)
  // By now another program may have one of these numbers.
  for (const pid of pids) if (await isServerProcess(pid)) end('SIGKILL')(pid)
  await sleep(PORT_RELEASE_MS)
}

export async function restartComfy(): Promise<ComfyStart> {
  if (own) await stopComfy()
  else if (!comfySettings().elsewhere) await endForeignServers()
  starting = null
  return startComfy()
}

/** The mode is a matter of the start: one stage's pictures come out black in the other's. */
export async function ensureAttention(mode?: AttentionMode): Promise<AttentionAnswer> {
  wanted = mode === 'pytorch' ? 'pytorch' : 'sage'
  if (comfySettings().elsewhere) return { mode: null, changed: false, foreign: true }
  const effective = modeFor(comfySettings().root, wanted)
  if (own?.mode === effective && own.place === placeNow()) return { mode: effective, changed: false }
  if (!own && (await answers())) return { mode: null, changed: false, foreign: true }
  log(`attention → ${effective}${own ? ` (was ${own.mode}); restarting` : ''}`)
  await restartComfy()
  return { mode: (own as OwnServer | null)?.mode ?? effective, changed: true }
}

/** What the server's processes hold, in MiB; null without any. */
export async function comfyMemoryMb(): Promise<number | null> {
  const pids = own && !hasEnded(own.child) ? [own.child.pid!] : await foreignServerPids()
  const held = (await Promise.all(pids.map(memoryOfPidMb))).filter((memory) => memory !== null)
  return held.length > 0 ? sum(held) : null
}
