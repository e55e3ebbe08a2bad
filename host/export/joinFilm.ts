import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { concatList, runFfprobe, runJob, writeWhole } from '@/host/media'
import { buildConcatArgs } from './wysiwygEncode'

interface FilmParts {
  /** In the order of the film; `duration` in seconds. */
  pieces: { path: string; duration: number }[]
  /** Encoded, and as long as the picture. */
  sound: string | null | undefined
  totalFrames: number
  /** For what the work leaves beside the film. */
  folder: string
  signal: AbortSignal
}

async function frameCountOf(path: string): Promise<number> {
  const count = ['-select_streams', 'v:0', '-show_entries', 'stream=nb_frames']
  const { streams } = await runFfprobe<{ streams?: { nb_frames?: string }[] }>([...count, path])
  return Number(streams?.[0]?.nb_frames)
}

/** Makes one film of its pieces and its sound. One that lacks a picture is none. */
export async function joinFilm(outputPath: string, parts: FilmParts) {
  const { pieces, sound, totalFrames, folder, signal } = parts
  const listPath = join(folder, 'concat.txt')
  await writeFile(listPath, concatList(pieces))
  await writeWhole(outputPath, async (dst) => {
    await runJob(buildConcatArgs({ listPath, dst, sound }), { signal })
    const written = await frameCountOf(dst)
    if (written !== totalFrames) throw new Error(`the film has ${written} of ${totalFrames} frames`)
  })
}
