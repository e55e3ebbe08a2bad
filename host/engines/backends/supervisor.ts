/*
 * Runs one local HTTP server for its caller: adopts one that already serves or spawns its own
 * child, learns the address from the child's output or a port file, and probes until it answers.
 * All calls on one backend share the closure's variables; `starting` and `stopping` hold the
 * promise in flight, so that parallel calls join it. Every new status goes through `become`, which
 * stores and reports it. A stop first lets go of the child, so that its exit is not taken for a
 * crash, and then waits for a start in progress to give up.
 */
import type { ChildProcess } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { EngineStatus } from '@/host/bridge'
import { type Launch, whenGone } from '@/host/engines/child'
import { ensureFolder, messageOf } from '@/host/ground'
import { lineReader, spawnTied } from '@/host/ground/process'
import { endProcess, probeReady, readPort } from '@/host/ground/supervise'
import type { BackendSettings } from './settings'

const READY_WITHIN_MS = 60_000
const STOP_GRACE_MS = 5000
export const RESTART_DELAY_MS = 1500
const LONGEST_LINE = 64 * 1024

const addressOf = (port: number) => `http://127.0.0.1:${port}`

export interface Backend {
  /** Takes a running one or starts one; who comes meanwhile gets the same answer. */
  start(): Promise<EngineStatus>
  /** Ends what was started here, and any restart that waits. Tells whether there was anything to stop. */
  stop(): Promise<boolean>
  status(): EngineStatus
  baseUrl(): string | null
}

/** A server of the application: found or started, watched, brought back once after each good run, and ended. */
export function createBackend(settings: BackendSettings): Backend {
  const { log, words } = settings
  let status: EngineStatus = { running: false }
  let child: ChildProcess | null = null
  let isAdopted = false
  /** Where it answers, or will. */
  let address: string | null = null
  let lastEnd = ''
  let starting: Promise<EngineStatus> | null = null
  let stopping: Promise<boolean> | null = null
  let restart: NodeJS.Timeout | undefined

  const say = (text: string) => {
    log.append(settings.name, text)
    console.log(`[${settings.name}] ${text}`)
  }
  const become = (next: EngineStatus) => {
    status = next
    settings.onStatus(next)
    return next
  }
  const fail = (error: string) => {
    say(error)
    return become({ running: false, error })
  }

  const launch = ({ program, args, cwd, env }: Launch) => {
    const started = spawnTied(program, args, { cwd, env, stdio: ['ignore', 'pipe', 'pipe'] })
    child = started
    let begun = ''
    const streams = [
      [started.stdout!, settings.streams.out],
      [started.stderr!, settings.streams.err],
    ] as const
    for (const [stream, label] of streams) {
      // Whole lines only: half a port is another port.
      const read = lineReader((line) => {
        // The first port wins: once an address is known, later lines that look like an
        // announcement are ignored.
        const port = address ? null : readPort(line, settings.announcement)
        // Late output of a child that was let go must not set the address of its successor.
        if (port && child === started) address = addressOf(port)
      }, LONGEST_LINE)
      stream.setEncoding('utf8').on('data', (text: string) => {
        if (begun.length < 200) begun += text
        log.append(label, text)
        read(text)
      })
    }
    void whenGone(started, program, () => begun).then(({ code, signal, notStarted }) => {
      // `end` clears `child` before it kills, so a wanted exit stops here and schedules no
      // restart.
      if (child !== started) return
      child = null
      address = null
      lastEnd = notStarted ?? words.ended(code, signal)
      say(notStarted ? `child error: ${notStarted}` : `exited code=${code} signal=${signal}`)
      if (starting || stopping) return
      // A child that ends after its start was given up as too slow was not running, so it is
      // reported as failed and not restarted.
      if (!status.running) return void fail(lastEnd)
      say(`unexpected exit; one restart in ${RESTART_DELAY_MS}ms`)
      become(settings.restarting(Date.now() + RESTART_DELAY_MS, lastEnd))
      restart = setTimeout(() => void start().catch(() => {}), RESTART_DELAY_MS)
    })
  }

  const findPort = async () => {
    const port = Number((await readFile(settings.portFile(), 'utf8').catch(() => '')).trim())
    // A missing or empty file gives 0 and other text NaN, and neither is above 0. The child is
    // checked again because it may have ended during the read.
    if (port > 0 && child) address ??= addressOf(port)
  }

  const waitUntilReady = async (): Promise<EngineStatus> => {
    const begin = performance.now()
    while (performance.now() - begin < READY_WITHIN_MS) {
      if (stopping) return status
      if (!child) return fail(words.endedAtStart(lastEnd))
      if (!address) await findPort()
      const baseUrl = address
      // The probe takes time, so child and stop are checked once more after it; otherwise a server
      // that is already gone would be reported as running.
      if (baseUrl && (await probeReady(baseUrl)) && child && !stopping) {
        say(`ready at ${baseUrl}`)
        return become({ running: true, ...settings.facts?.(child.pid!), baseUrl })
      }
      await sleep(settings.pollMs)
    }
    return fail(words.notReady(READY_WITHIN_MS / 1000))
  }

  const bringUp = async (): Promise<EngineStatus> => {
    // The exit of an own child is noticed by `whenGone`, but nothing tells of the end of an
    // adopted server, so that one is probed anew.
    if (status.running && (child || (isAdopted && (await probeReady(address!))))) return status
    isAdopted = false
    // One that took too long may still come: it is waited for, never doubled.
    if (!child) {
      log.open()
      address = null
    }
    become({ running: false, starting: true })
    const found = child ? null : await settings.findRunning?.()
    if (stopping) return status
    if (found) {
      isAdopted = true
      address = found
      say(`attaching to a backend already serving at ${found}`)
      return become({ running: true, attached: true, baseUrl: found })
    }
    if (!child) {
      try {
        const port = settings.portFile()
        await ensureFolder(dirname(port), 0o700)
        // One of a dead process must not pass for a fresh start.
        await rm(port, { force: true })
        const command = await settings.command()
        // A stop that came during these awaits found no child to end, so nothing may be spawned
        // after it.
        if (stopping) return status
        say(`spawning ${[command.program, ...command.args].join(' ')} (cwd=${command.cwd ?? process.cwd()})`)
        launch(command)
      } catch (error) {
        return fail(messageOf(error))
      }
    }
    return waitUntilReady()
  }

  const start = async (): Promise<EngineStatus> => {
    clearTimeout(restart)
    await stopping
    starting ??= bringUp().finally(() => {
      starting = null
    })
    return starting
  }

  const end = async () => {
    clearTimeout(restart)
    const ending = child
    const wasThere = ending !== null || isAdopted || status.starting === true
    child = null
    isAdopted = false
    address = null
    if (ending) {
      say(`stopping pid=${ending.pid}`)
      await endProcess(ending, STOP_GRACE_MS)
    }
    // A start in progress sees `stopping` and returns; waiting for it keeps its last status from
    // landing after the one below.
    await starting
    if (wasThere) become({ running: false })
    return wasThere
  }

  return {
    start,
    stop: () => {
      stopping ??= end().finally(() => {
        stopping = null
      })
      return stopping
    },
    status: () => status,
    // The address is known before the server answers, so it is withheld until the status says
    // running.
    baseUrl: () => (status.running ? address : null),
  }
}
