import { readFile } from 'node:fs/promises'
import { freemem, totalmem } from 'node:os'
import type { SystemMemory } from '@/host/bridge'
import { comfyMemoryMb } from '@/host/engines/comfy'

const MIB = 1024 ** 2
/** Tests name a file of their own: what else runs beside them takes no memory from them. */
const FACTS = process.env.ZRQ_MEMORY_FACTS ?? '/proc/meminfo'

/** What programs could still get; memory that only keeps files ready counts as free. */
export async function systemMemory(): Promise<SystemMemory> {
  const facts = await readFile(FACTS, 'utf8').catch(() => '')
  const [, availableKb] = /^MemAvailable:\s+(\d+) kB/m.exec(facts) ?? []
  const available = availableKb ? Number(availableKb) * 1024 : freemem()
  return {
    availableMb: Math.floor(available / MIB),
    totalMb: Math.floor(totalmem() / MIB),
    comfyMb: await comfyMemoryMb().catch(() => null),
  }
}
