/*
 * Keeps the numbered pictures and the sound of an export in a temporary folder of its own, from
 * making that folder to removing it.
 */
import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensureFolder, mayFail } from '@/host/ground'

let latest = 0

export async function createFramesDir(): Promise<string> {
  // Two exports that begin in the same millisecond get a folder each.
  latest = Math.max(Date.now(), latest + 1)
  const folder = join(tmpdir(), `zq-export-${latest}`)
  await ensureFolder(folder)
  return folder
}

const write = async (path: string, bytes: Uint8Array) => {
  await writeFile(path, bytes)
  return path
}

/**
 * Six digits, as in frame_000007.png, are what encodeFrameSequence counts and what its pattern for
 * FFmpeg reads.
 */
export const writeFrame = (folder: string, index: number, png: Uint8Array) =>
  write(join(folder, `frame_${String(index).padStart(6, '0')}.png`), png)

export const writeAudio = (folder: string, wav: Uint8Array) => write(join(folder, 'audio.wav'), wav)

export async function cleanupFramesDir(folder: string): Promise<void> {
  await mayFail('[FFmpeg] Failed to cleanup frames dir:', async () => {
    // With force, a folder that is already gone is no failure.
    await rm(folder, { recursive: true, force: true })
    console.log('[FFmpeg] Cleaned up frames dir:', folder)
  })
}
