import { abortableSleep } from '@/common/async'
import type { StageEvent } from '@/common/generation'
import { gigabytes } from '@/making/generation'
import type { StepControl } from '@/making/runs'
import type { AutoDeps, Release } from './deps'

/** What pictures and clips of a local engine need, in MiB; the second for hosts that don't count the server's own. */
const RENDER_ROOM_MB = (34 + 4) * 1024
const PLAIN_ROOM_MB = 8192
/** No machine gives all of its memory to one program. */
const LARGEST_SHARE = 0.6
const MEMORY_WAIT_MS = 180_000
/** What nobody gives back in this time is in use. */
const STILL_MS = 30_000
const LEAST_GAIN_MB = 256
const MEMORY_POLL_MS = 5000

type Memory = Awaited<ReturnType<NonNullable<AutoDeps['systemMemory']>>>
type Stop = Pick<StepControl, 'signal'>

const roomIn = ({ availableMb, comfyMb }: Memory) => availableMb + (comfyMb ?? 0)

function isShort(memory: Memory): boolean {
  const need = memory.comfyMb === undefined ? PLAIN_ROOM_MB : RENDER_ROOM_MB
  return roomIn(memory) < Math.min(need, memory.totalMb * LARGEST_SHARE)
}

/** Waits a while for free working memory; the run goes on in every case. */
async function waitForFreeMemory(
  { systemMemory, tell }: Pick<AutoDeps, 'systemMemory' | 'tell'>,
  { signal }: Stop,
  onEvent?: (event: StageEvent) => void,
): Promise<void> {
  const read = async () => {
    const memory = await systemMemory?.().catch(() => null)
    return memory && Number.isFinite(memory.availableMb) ? memory : null
  }
  let memory = await read()
  const begin = performance.now()
  let most = { room: memory ? roomIn(memory) : 0, at: begin }
  let hasTold = false
  const isWorthWaiting = () =>
    performance.now() - begin < MEMORY_WAIT_MS && performance.now() - most.at < STILL_MS
  while (memory && isShort(memory) && isWorthWaiting()) {
    const summary = `Wenig Arbeitsspeicher frei (${gigabytes(memory.availableMb)} von ${gigabytes(memory.totalMb)} GB) — wartet…`
    if (onEvent) onEvent({ stage: 'queue', status: 'running', summary })
    else if (!hasTold) tell({ phase: 'warning', message: summary })
    hasTold = true
    await abortableSleep(MEMORY_POLL_MS, signal)
    memory = (await read()) ?? memory
    if (roomIn(memory) > most.room + LEAST_GAIN_MB) most = { room: roomIn(memory), at: performance.now() }
  }
  if (memory && isShort(memory))
    tell({
      phase: 'warning',
      message: `Wenig Arbeitsspeicher frei (${gigabytes(memory.availableMb)} GB) — der Lauf geht weiter, aber der Rechner könnte ihn oder andere Programme beenden. Schließe große Programme, wenn das passiert.`,
    })
}

/** Does what needs the card alone, of which other programs are told. */
export async function withCard<Done>({ gpuBusy }: Pick<AutoDeps, 'gpuBusy'>, work: () => Promise<Done>) {
  await gpuBusy?.(true).catch(() => {})
  return work().finally(() => gpuBusy?.(false).catch(() => {}))
}

/** Makes room on the card, and in memory, before something heavy. */
export async function releaseEngines(
  deps: Pick<AutoDeps, 'systemMemory' | 'tell' | 'releaseLocalEngine'>,
  ctl: Stop,
  /** `needsRoom` tells that a local engine works next and needs memory. */
  { needsRoom = false, ...options }: Release & { needsRoom?: boolean } = {},
): Promise<void> {
  await deps.releaseLocalEngine?.(options).catch(() => {})
  if (needsRoom) await waitForFreeMemory(deps, ctl, options.onEvent)
}
