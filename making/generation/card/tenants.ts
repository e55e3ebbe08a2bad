import type { GpuTenant } from '@/common/generation'
import { gpuQueueDepth, runLaneDepth, type StageListener, withGpuLane } from '../lane'
import { freeMemory } from '../server'

/** As people write it: 8,0. */
export const gigabytes = (megabytes: number): string => (megabytes / 1024).toFixed(1).replace('.', ',')

/** How a process is called. */
function labelOf({ name = '', cmd, pid }: GpuTenant): string {
  const everything = `${name} ${cmd ?? ''}`
  if (/comfyui/i.test(name)) return 'ComfyUI'
  if (/vllm/i.test(name)) return `vLLM (PID ${pid})`
  if (/ollama/i.test(everything)) return 'Qwen (Ollama)'
  if (/voice_engine|voices[/\\]venv/i.test(everything)) return 'Stimmen'
  return `${name.split(/[/\\]/).at(-1) || 'Prozess'} (PID ${pid})`
}

/** Who holds the card's memory, the largest first. */
export function describeTenants(rows: unknown): string {
  if (!Array.isArray(rows)) return ''
  const items = (rows as GpuTenant[])
    .filter((row) => Number.isFinite(row?.usedMb))
    .sort((a, b) => b.usedMb - a.usedMb)
    .map((row) => `${gigabytes(row.usedMb)} GB ${labelOf(row)}`)
  return items.length > 0 ? `Auf der Karte: ${items.join(' · ')}.` : ''
}

/** Has everybody else unload their models; the language model is asked by whoever needs that. */
export async function freeCardTenants({ keepComfy = false } = {}): Promise<void> {
  const { voices, voiceStudio, vdm2 } = globalThis.desktopApi ?? {}
  const unloads = [() => voices?.unload(), () => voiceStudio?.unload(), () => vdm2?.release()]
  for (const unload of unloads) await Promise.resolve(unload()).catch(() => {})
  // Jobs of one engine in a row need not load its weights again.
  if (!keepComfy) await freeMemory()
}

export const clearCardForQwen = ({ onEvent }: { onEvent?: StageListener } = {}): Promise<void> =>
  withGpuLane('GPU freigeben', () => freeCardTenants(), { onEvent })

/** False, and nothing done, while anything of this page works or waits. */
export async function clearCardForQwenIfIdle(): Promise<boolean> {
  if (gpuQueueDepth() > 0 || runLaneDepth() > 0) return false
  await clearCardForQwen()
  return true
}
