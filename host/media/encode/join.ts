import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createSerialQueue } from '@/host/ground'
import { answer } from '../run/answer'
import { runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'
import { inTempFolder } from '../run/temp'
import { SAMPLE_RATE, SILENCE, type Streams, stereoSound, streamsOf } from '../sound/channels'
import { type OnProgress, reporting } from './convert'

/** A list for FFmpeg's concat demuxer; a stated length keeps pieces from moving the ones behind them. */
export const concatList = (pieces: { path: string; duration?: number }[]) =>
  pieces
    .flatMap(({ path, duration }) => [
      `file '${path.replaceAll("'", "'\\''")}'`,
      ...(duration ? [`duration ${duration}`] : []),
    ])
    .join('\n')

export const readList = (path: string) => ['-f', 'concat', '-safe', '0', '-i', path]

/** Attaches captions or chapters to a finished file. Encodes only what the caller's options ask for. */
export function muxOnly(
  inputPath: string,
  outputPath: string,
  { extraInputs = [], outputArgs = [] }: { extraInputs?: string[]; outputArgs?: string[] } = {},
) {
  return answer('Mux', async () => {
    const inputs = [inputPath, ...extraInputs].flatMap((path) => ['-i', path])
    await writeWhole(outputPath, (partial) => runJob([...inputs, '-y', ...outputArgs, partial]))
    return { outputPath }
  })
}

/**
 * Puts clips one after another. The picture is copied; the sound is decoded and written as one, since
 * copied pieces each bring a little sound too much and the film would run out of step.
 */
export function mergeClips(clips: { path: string }[], outputPath: string, onProgress?: OnProgress | null) {
  return answer('Merge', async () => {
    if (clips.length === 0) throw new Error('No clips to join')
    await inTempFolder('join', async (folder) => {
      const atOnce = createSerialQueue(4)
      const pieces = await Promise.all(
        clips.map(({ path }, i) =>
          atOnce.enqueue(async () => {
            const streams = await streamsOf(path)
            const soundPath = join(folder, `${i}.wav`)
            await writeSound(path, streams, soundPath)
            return { path, soundPath, ...streams }
          }),
        ),
      )
      const hasPicture = pieces.some((piece) => piece.picture)
      const [pictures, sounds] = [join(folder, 'pictures.txt'), join(folder, 'sounds.txt')]
      await writeFile(pictures, concatList(pieces))
      await writeFile(sounds, concatList(pieces.map((piece) => ({ path: piece.soundPath }))))
      const args = hasPicture
        ? [...readList(pictures), ...readList(sounds), '-map', '0:v:0', '-map', '1:a:0', '-c:v', 'copy']
        : readList(sounds)
      await writeWhole(outputPath, (partial) =>
        runJob([...args, '-b:a', '192k', '-y', partial], {
          durationS: pieces.reduce((sum, piece) => sum + piece.duration, 0),
          onProgress: reporting(onProgress),
        }),
      )
    })
    console.log('[FFmpeg] Clips merged:', outputPath)
    return { outputPath }
  })
}

/** The sound of a piece, to the sample as long as its picture. */
function writeSound(path: string, { picture, sound, duration }: Streams, target: string) {
  const length = `atrim=end_sample=${Math.round(duration * SAMPLE_RATE)}`
  const filters = sound ? stereoSound(sound.channels) : []
  if (picture) filters.push('apad', length)
  else if (!sound) filters.push(length)
  const input = sound ? ['-i', path, '-map', '0:a:0'] : SILENCE
  return runJob([...input, '-af', filters.join(','), '-c:a', 'pcm_s16le', '-rf64', 'auto', '-y', target])
}
