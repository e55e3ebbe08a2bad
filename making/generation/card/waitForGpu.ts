import { abortableSleep } from '@/common/async'
import { type StageListener, sayWaiting } from '../lane'
import { freeMemory, probe, queueStatus } from '../server'
import { describeTenants, gigabytes } from './tenants'

const GPU_POLL_MS = 3000
const SETTLE_MS = 1500
/** Looks after the models were unloaded, while the memory still drops. */
const GRACE_LOOKS = 2
const TENANTS_EVERY_MS = 30_000

interface WaitOptions {
  /** Memory that has to be free, in MiB. */
  needMb?: number
  signal?: AbortSignal
  onEvent?: StageListener
  /** No limit without it. */
  timeoutMs?: number
  /** Names the work when it did not get the card. */
  label?: string
}

interface FreeCard {
  /** Null when the server does not say. */
  vramFreeMb: number | null
  waitedMs: number
}

/** Waits until the server has no job and enough of the card's memory is free. */
export async function waitForGpu(options: WaitOptions = {}): Promise<FreeCard> {
  const { needMb = 0, signal, onEvent, timeoutMs = Infinity, label = 'GPU' } = options
  const begin = performance.now()
  const waitedMs = () => performance.now() - begin
  let reason = ''
  let lastSaid = ''
  const say = (summary: string) => {
    if (summary === lastSaid) return
    lastSaid = summary
    sayWaiting(summary, onEvent)
  }
  const sayWaits = (why: string) => {
    reason = why
    const minutes = Math.floor(waitedMs() / 60_000)
    say(`Wartet auf GPU${minutes > 0 ? ` (seit ${minutes} min)` : ''} — ${why}`)
  }
  let isFreed = false
  let grace = 0
  let tenants = ''
  let tenantsReadAt = -Infinity

  /** What stands in the way, told to the user; the card when it is free. */
  const look = async (): Promise<FreeCard | null> => {
    const { vramFreeMb, ok } = await probe()
    if (!ok || vramFreeMb == null) return { vramFreeMb: null, waitedMs: waitedMs() }
    if (vramFreeMb >= needMb) return { vramFreeMb, waitedMs: waitedMs() }
    if (grace-- > 0) return null
    if (performance.now() - tenantsReadAt >= TENANTS_EVERY_MS) {
      tenantsReadAt = performance.now()
      tenants = describeTenants(await globalThis.desktopApi?.gpuFit.tenants().catch(() => []))
    }
    const who = tenants || 'Ein anderer Prozess belegt die Grafikkarte…'
    sayWaits(`${gigabytes(vramFreeMb)} GB frei, ${gigabytes(needMb)} GB nötig. ${who}`)
    return null
  }

  while (true) {
    signal?.throwIfAborted()
    const { ok, running, pending } = await queueStatus()
    if (ok && running + pending > 0) {
      isFreed = false
      const others = pending > 0 ? ` (${pending} weitere in der Warteschlange)` : ''
      sayWaits(`ComfyUI-Auftrag läuft${others}…`)
    } else if (isFreed) {
      const free = await look()
      if (free) return free
    } else {
      reason = 'GPU wird freigegeben (ComfyUI-Modelle entladen)…'
      say(reason)
      await freeMemory()
      isFreed = true
      grace = GRACE_LOOKS
      await abortableSleep(SETTLE_MS, signal)
      continue
    }
    if (timeoutMs > 0 && Number.isFinite(timeoutMs) && waitedMs() >= timeoutMs) {
      const advice = tenants
        ? 'Diesen Prozess beenden, dann die Analyse erneut starten.'
        : 'nvidia-smi zeigt, welcher Prozess die Karte hält.'
      const minutes = Math.round(timeoutMs / 60_000)
      throw new Error(`${label}: die GPU wurde nach ${minutes} min nicht frei — ${reason} ${advice}`)
    }
    await abortableSleep(GPU_POLL_MS, signal)
  }
}
