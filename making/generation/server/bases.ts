import { untilAborted } from '@/common/async'
import { type StageListener, sayWaiting } from '../lane'

/** What a job makes; each kind may have a server of its own. */
export type JobKind = 'image' | 'video'

const LOCAL = 'http://127.0.0.1:8188'

const remote = () => globalThis.desktopApi?.remote?.config ?? null

/** A page that works against a PC has its bytes on the way for longer. */
export const hasRemoteConfig = (): boolean => remote() !== null

async function findDefault(): Promise<string> {
  const config = remote()
  if (config) return `${config.baseUrl}/v1/relay/comfy`
  if (import.meta.env.VITE_COMFYUI_BASE_URL) return import.meta.env.VITE_COMFYUI_BASE_URL
  // The host may have been told another port.
  const status = await globalThis.desktopApi?.comfy.status().catch(() => null)
  return status?.baseUrl || LOCAL
}

let found: Promise<string> | undefined

/** The user has named another one. */
export function forgetComfyBaseUrl() {
  found = undefined
}

/** The server that the host looks after. */
export function comfyBaseUrl(): Promise<string> {
  found ??= findDefault()
  return found
}

let jobEngines: readonly JobKind[] = []

/** The kinds that the device which asked for the current remote job draws itself. */
export function setJobEngines(kinds: readonly JobKind[]) {
  jobEngines = kinds
}

export async function comfyBaseUrlFor(kind: JobKind): Promise<string> {
  const config = remote()
  if (config?.jobRunner && jobEngines.includes(kind))
    return `${config.baseUrl}/v1/relay/host/jobs/current/engine/comfy-${kind}`
  if (config && !config.jobRunner) {
    const engines = globalThis.desktopApi?.remote.localEngines()
    if (engines?.[kind]) return engines.comfyUrl || LOCAL
  }
  return comfyBaseUrl()
}

/** The address that jobs hold; null when none does and the default one counts. */
let held: string | null = null
let holders = 0
let waiting: (() => void)[] = []

export const activeBase = async (): Promise<string> => held ?? (await comfyBaseUrl())

export const isBaseHeld = () => holders > 0

/** What the host says of its own server means nothing for another one. */
export const isDefaultActive = async () => (await activeBase()) === (await comfyBaseUrl())

/** Jobs of one address run side by side; one for another address waits until all of them are done. */
export async function withComfyBase<Value>(
  kind: JobKind,
  { signal, onEvent }: { signal?: AbortSignal; onEvent?: StageListener },
  task: () => Promise<Value>,
): Promise<Value> {
  const base = await comfyBaseUrlFor(kind)
  const isTaken = () => holders > 0 && held !== base
  if (isTaken()) {
    sayWaiting('Wartet auf den Auftrag davor, der auf einem anderen Server läuft…', onEvent)
    while (isTaken()) await untilAborted(new Promise<void>((wake) => waiting.push(wake)), signal)
    sayWaiting('', onEvent)
  }
  held = base
  holders++
  try {
    return await task()
  } finally {
    if (--holders === 0) {
      held = null
      const woken = waiting
      waiting = []
      for (const wake of woken) wake()
    }
  }
}
