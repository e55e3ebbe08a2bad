import { readFile } from 'node:fs/promises'
import { freemem } from 'node:os'

const MIB = 1024 ** 2
/** Tests name a file of their own: what else runs beside them takes no memory from them. */
const FACTS = process.env.ZRQ_MEMORY_FACTS ?? '/proc/meminfo'

/** MiB that programs could still get; memory that only keeps files ready counts as free. */
export async function freeMemory(): Promise<number> {
  const facts = await readFile(FACTS, 'utf8').catch(() => '')
  const [, availableKb] = /^MemAvailable:\s+(\d+) kB/m.exec(facts) ?? []
  return Math.floor(availableKb ? Number(availableKb) / 1024 : freemem() / MIB)
}
