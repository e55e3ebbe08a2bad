/*
 * Joins encoded pieces into one .mp4 by copying their pictures and encodes only the sound. The
 * pieces are probed first: their lengths add up to the limit for the sound, and the first one
 * decides whether colour labels are taken from the sound's file. Input and output arguments grow
 * side by side until a single run uses them.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { colourLabels, readFrom, readTraits } from '../footage'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { writeWhole } from '../run/makeFile'
import { inTempFolder, tempPath } from '../run/temp'
import { streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { concatList, readList } from './join'

interface ChunkSound {
  audioPath?: string | null
  /** The stretch of that file which belongs to the chunks. */
  startS?: number
  /**
   * Has to lie above startS; if it is missing, the comparison is false and the result has no
   * sound.
   */
  endS?: number
}

/** Joins the pieces of one clip as they are, with the clip's own sound under them. */
export function joinVideoChunks(chunkPaths: string[], { audioPath, startS = 0, endS }: ChunkSound = {}) {
  // A missing list counts as empty, and the error for that is thrown inside answer.
  const chunks = (chunkPaths ?? []).filter((path) => path && typeof path === 'string')
  return answer('Chunk join', async () => {
    if (chunks.length === 0) throw new Error('no chunks')
    const path = tempPath('upscaled', '.mp4')
    await inTempFolder('chunks', async (folder) => {
      const pieces = await Promise.all(chunks.map(async (path) => ({ path, ...(await streamsOf(path)) })))
      const length = pieces.reduce((sum, piece) => sum + piece.duration, 0)
      const list = join(folder, 'chunks.txt')
      await writeFile(list, concatList(pieces))
      const heard = audioPath && endS! > startS ? await streamsOf(audioPath) : null
      const input = readList(list)
      const output = ['-map', '0:v:0', '-c:v', 'copy']
      if (audioPath && !pieces[0]!.picture?.color_space)
        output.push(...colourLabels(await readTraits(audioPath)))
      if (heard?.sound) {
        // Sound never outlasts the pictures: a stretch of 4 s over chunks of 3.5 s is read for 3.5
        // s.
        const { seek, sound } = await readFrom(audioPath!, startS, Math.min(endS! - startS, length))
        input.push(...seek, '-i', audioPath!)
        // The 1 stands for the second input, so the list of chunks has to come first.
        output.push(...soundArgs(heard.microphones, sound, 1), '-c:a', 'aac', '-b:a', '192k')
      }
      await writeWhole(path, (partial) =>
        runBrief([...input, ...output, '-movflags', '+faststart', '-y', partial]),
      )
    })
    return { path }
  })
}
