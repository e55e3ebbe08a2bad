import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { writeWhole } from '../run/makeFile'
import { inTempFolder, tempPath } from '../run/temp'
import { streamsOf } from '../sound/channels'
import { concatList, readList } from './join'

interface ChunkSound {
  audioPath?: string | null
  /** The stretch of that file which belongs to the chunks. */
  startS?: number
  endS?: number
}

/** Joins the pieces of one clip as they are, with the clip's own sound under them. */
export function joinVideoChunks(chunkPaths: string[], { audioPath, startS = 0, endS }: ChunkSound = {}) {
  const chunks = (chunkPaths ?? []).filter((path) => path && typeof path === 'string')
  return answer('Chunk join', async () => {
    if (chunks.length === 0) throw new Error('no chunks')
    const path = tempPath('upscaled', '.mp4')
    await inTempFolder('chunks', async (folder) => {
      const pieces = await Promise.all(chunks.map(async (path) => ({ path, ...(await streamsOf(path)) })))
      const length = pieces.reduce((sum, piece) => sum + piece.duration, 0)
      const list = join(folder, 'chunks.txt')
      await writeFile(list, concatList(pieces))
      const hasSound = Boolean(audioPath) && typeof endS === 'number' && endS > startS
      const sound = hasSound
        ? [
            ...['-ss', startS.toFixed(3), '-t', Math.min(endS - startS, length).toFixed(3), '-i', audioPath!],
            ...['-map', '0:v:0', '-map', '1:a:0?', '-c:a', 'aac', '-b:a', '192k'],
          ]
        : ['-map', '0:v:0', '-an']
      await writeWhole(path, (partial) =>
        runBrief([...readList(list), ...sound, '-c:v', 'copy', '-movflags', '+faststart', '-y', partial]),
      )
    })
    return { path }
  })
}
