import { numberOr } from '@/common/basics'
import { readFrom } from '../footage'
import { factsOf, probe } from '../probe'
import { answer } from '../run/answer'
import { listenTo, soundInTime, streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { capture, positive, samplesOf } from './capture'
import { measure } from './thread'

/** Half a millisecond a sample: fine enough, and quick to search. */
const SOUND_RATE = 2000
const WIDTH = 64
const HEIGHT = 36

interface AudioOffsetOptions {
  refStartS?: number
  /** Where the stretch is expected in the piece. */
  pieceStartS?: number
  durS?: number
  /** How far to look either side. */
  searchS?: number
}

interface PictureOffsetOptions {
  refStartS?: number
  /** Where the sound put the stretch in the piece. */
  expectS?: number
  durS?: number
  searchS?: number
}

function needBoth(refPath: unknown, piecePath: unknown) {
  if (!refPath || !piecePath) throw new Error('refPath and piecePath required')
}

/** Where a stretch of one file sounds in another. */
export const audioOffset = (refPath: string, piecePath: string, options: AudioOffsetOptions = {}) =>
  answer('audioOffset', async () => {
    needBoth(refPath, piecePath)
    const length = positive(options.durS, 8)
    const search = Math.max(0, numberOr(options.searchS, 3))
    const expected = numberOr(options.pieceStartS, 0)
    const from = Math.max(0, expected - search)
    const ref = await soundOf(refPath, numberOr(options.refStartS, 0), length)
    const piece = await soundOf(piecePath, from, length + 2 * search)
    if (ref.length === 0 || piece.length === 0) return { offsetS: 0, score: 0 }
    return measure('offsetSeconds', ref, piece, SOUND_RATE, expected - from)
  })

async function soundOf(path: string, start: number, length: number): Promise<Float32Array> {
  const { microphones, pictureDelay } = await streamsOf(path)
  const sound = [
    ...soundArgs(microphones, [soundInTime(pictureDelay)]),
    ...['-t', length.toFixed(3), '-f', 's16le', '-ac', '1', '-ar', `${SOUND_RATE}`],
  ]
  const samples = samplesOf(await capture([...listenTo(path, start), ...sound]))
  return Float32Array.from(samples, (sample) => sample / 32_768)
}

/** How far the picture of a piece is from where its sound puts it. */
export const pictureOffset = (refPath: string, piecePath: string, options: PictureOffsetOptions = {}) =>
  answer('pictureOffset', async () => {
    needBoth(refPath, piecePath)
    const length = positive(options.durS, 30)
    const search = Math.max(0, numberOr(options.searchS, 1))
    const refStart = numberOr(options.refStartS, 0)
    const expected = numberOr(options.expectS, 0)
    const ref = await changesOf(refPath, Math.max(0, refStart), length)
    const piece = await changesOf(piecePath, Math.max(0, expected - search), length + 2 * search)
    const { pictureLag } = await import('./arithmetic')
    return pictureLag(ref.times, piece.times, (time) => time - refStart + expected)
  })

/** When new shots begin within a stretch of a video. */
export const shotStarts = (filePath: string, options: { startS?: number; durS?: number } = {}) =>
  answer('shotStarts', () => {
    if (!filePath) throw new Error('filePath required')
    const length = Math.max(0.2, numberOr(options.durS, 0) || 10)
    return changesOf(filePath, Math.max(0, numberOr(options.startS, 0)), length)
  })

async function changesOf(path: string, start: number, length: number) {
  const fps = await frameRateOf(path)
  // A start between two frames would make FFmpeg show the first one twice, and put every cut a frame late.
  const size = `setpts=PTS-STARTPTS,fps=${fps},scale=${WIDTH}:${HEIGHT},format=gray`
  const { seek, picture } = await readFrom(path, start, length)
  const input = [...seek, '-i', path, '-an']
  const frames = await capture([...input, '-vf', [...picture, size].join(), '-f', 'rawvideo'])
  // The first frame at or after the start is the first that comes.
  const first = Math.ceil(start * fps - 0.000_001) / fps
  const starts = await measure('shotStarts', frames, WIDTH * HEIGHT)
  return { fps, times: starts.map((frame) => first + frame / fps) }
}

async function frameRateOf(path: string): Promise<number> {
  const { fps } = factsOf(await probe(path))
  if (!fps) throw new Error('no frame rate')
  return fps
}
