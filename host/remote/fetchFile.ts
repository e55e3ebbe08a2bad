import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { replaceFile } from '@/host/ground'
import { askPc } from './ask'
import type { PcPlace } from './place'

/** Gives up a transfer that has come to a halt. */
const SILENCE_MS = 60_000

/** Loads something of the PC to a file, whole or not at all. */
export async function fetchTo(pc: PcPlace, path: string, target: string, signal?: AbortSignal) {
  const { body } = await askPc(pc, path, { signal, silence: SILENCE_MS })
  await replaceFile(target, (part) => pipeline(body, createWriteStream(part)))
}
