/*
 * Turns two sources, the logs of model workers and an explicit check, into warnings that others
 * hold the card's memory. Both end in `warn`, which asks for the tenants, picks the blockers and
 * stays quiet about a situation it has lately reported. Beside that it feeds usage samples from
 * `nvidia-smi` and passes busy labels to a marker file. `start` launches the two followed
 * programs, and `stop` ends them for good, since nothing resets `isStopped`.
 */
import type { ChildProcess } from 'node:child_process'
import type { GpuFitWarning, GpuTenant } from '@/common/generation'
import { spawnTied } from '@/host/ground/process'
import { createBusyMarker } from './busyMarker'
import { createLogReader, type LoadFound, type LogSource } from './modelLogs'
import { blockers, gpuTenants } from './tenants'
import { createUtilSampler } from './useSamples'

const REPEAT_MS = 10 * 60_000
const UTIL_RESTART_MS = 10_000

/**
 * `-n 0` skips what was logged before, so old loads raise no warning; `-o cat` leaves the bare
 * message.
 */
const JOURNAL = ['-u', 'ollama', '-f', '-n', '0', '-o', 'cat']
const USE = ['--query-gpu=utilization.gpu,memory.used', '--format=csv,noheader,nounits', '-lms', '1000']

interface WatcherOptions {
  tenants?: () => Promise<GpuTenant[]>
  /** Takes a warning to the windows that people see. */
  send(warning: GpuFitWarning): void
  /**
   * Without a file there is no marker, and `setBusy` answers with an empty list.
   */
  markerFile?: string | null
  now?: () => number
}

/** Follows a program's output; tells whether it ran at all when it has ended. */
function follow(
  program: string,
  args: readonly string[],
  onText: (text: string) => void,
  onEnd: (ran: boolean) => void,
): ChildProcess {
  const child = spawnTied(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
  child.stdout!.setEncoding('utf8').on('data', onText)
  child.on('error', () => onEnd(false))
  // What `setpriv` answers for a program that isn't there.
  child.on('exit', (code) => onEnd(code !== 126 && code !== 127))
  return child
}

/** Watches who is on the graphics card while our models load. It warns, and never stops anything. */
export function createGpuFit({ tenants = gpuTenants, send, markerFile, now = Date.now }: WatcherOptions) {
  const sentAt = new Map<string, number>()
  const sampler = createUtilSampler()
  const marker = markerFile ? createBusyMarker(markerFile) : null
  const children = new Set<ChildProcess>()
  let restart: NodeJS.Timeout | undefined
  let isStopped = false

  const warn = async ({
    model,
    problem,
    kind,
    needsBlockers,
  }: Omit<LoadFound, 'model'> & { model: string }) => {
    // A failed query counts as an empty card: a shared load then stays silent, but a split model
    // is still reported.
    const rows = await tenants().catch((): GpuTenant[] => [])
    const inTheWay = blockers(rows, model)
    if (needsBlockers && inTheWay.length === 0) return false
    // Sorted, so that the same tenants in another order give the same key, such as
    // `comfy|shared|7,9`.
    const pids = inTheWay.map(({ pid }) => pid).sort((a, b) => a - b)
    const key = [model, kind, pids.join(',')].join('|')
    const last = sentAt.get(key)
    // Compared with undefined because 0 is a valid time. From here to `sentAt.set` nothing is
    // awaited, so two loads at once can't both pass.
    if (last !== undefined && now() - last < REPEAT_MS) return false
    // Drops expired keys, or the map would grow with every new set of process ids.
    for (const [old, at] of sentAt) if (now() - at >= REPEAT_MS) sentAt.delete(old)
    sentAt.set(key, now())
    send({ model, problem, rows, blockers: inTheWay })
    return true
  }
  const readLog = createLogReader((load) => void warn(load))

  const measure = () => {
    const child = follow('nvidia-smi', USE, sampler.feed, (ran) => {
      children.delete(child)
      // A program that couldn't run isn't tried again; one that ended is started anew after the
      // pause, unless `stop` caused the end.
      if (ran && !isStopped) restart = setTimeout(measure, UTIL_RESTART_MS).unref()
    })
    children.add(child)
  }

  return {
    start() {
      const journal = follow(
        'journalctl',
        JOURNAL,
        (text) => readLog('ollama', text),
        () => children.delete(journal),
      )
      children.add(journal)
      measure()
    },
    stop() {
      // Set before the kills, because each exit would otherwise plan another measurement.
      isStopped = true
      clearTimeout(restart)
      for (const child of children) child.kill()
      marker?.clear()
    },
    noteLog: (source: LogSource, chunk: string) => readLog(source, chunk),
    // Shares its key with the `comfy` log's warnings, so a check soon after such a load is silent
    // if the blockers are the same. False means that nothing was sent, not that the card is free.
    checkNow: (model: string) =>
      warn({
        model,
        kind: 'shared',
        needsBlockers: true,
        problem: 'die Arbeit beginnt, aber die Karte ist nicht frei',
      }),
    setBusy: (label: string, isOn: boolean): string[] => marker?.set(label, isOn) ?? [],
    clearBusy: () => marker?.clear(),
    utilMean: sampler.meanBetween,
  }
}

export type GpuFit = ReturnType<typeof createGpuFit>
