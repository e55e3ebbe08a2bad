import { mediaKindOf } from '@/common/media'
import { readWholeFile } from '@/host/ground'
import { runProgram } from '@/host/ground/process'
import { probe } from '../run/probe'
import { resolveFfprobePath } from '../run/programs'

/** Containers round, and sound may go on a little longer than its pictures. */
const NEAR_END = 1.5

/** Up to which second there is something in this part of a file; 0 where there is nothing. */
async function lastSecond(path: string, from: number): Promise<number> {
  const packets = ['-read_intervals', `${from}`, '-show_entries', 'packet=pts_time', '-of', 'csv=p=0']
  const { stdout } = await runProgram(resolveFfprobePath(), ['-v', 'quiet', ...packets, path])
  let last = 0
  for (const line of stdout.toString('latin1').split('\n'))
    last = Math.max(last, Number.parseFloat(line) || 0)
  return last
}

/** Whether the file still has its end: one that says how long it is in its first bytes may be cut off behind them. */
export const hasItsEnd = async (path: string, duration: number) =>
  (await lastSecond(path, Math.max(0, duration - 2))) > duration - NEAR_END

const [MARK, START, END] = [0xff, 0xda, 0xd9]

/** Between its lines a JPEG has marks of two kinds only; thumbnails and films that phones put beside it have others. */
function isWholeJpeg(bytes: Buffer): boolean {
  let at = 2
  while (bytes[at] === MARK && bytes[at + 1] !== END) {
    const isStart = bytes[at + 1] === START
    at += 2 + bytes.readUInt16BE(at + 2)
    if (!isStart) continue
    at = bytes.indexOf(MARK, at)
    while (at >= 0 && (bytes[at + 1] === 0 || (bytes[at + 1]! & 0xf8) === 0xd0))
      at = bytes.indexOf(MARK, at + 2)
    if (at < 0) return false
  }
  return bytes[at + 1] === END
}

function isWholePicture(bytes: Buffer): boolean {
  const head = bytes.subarray(0, 4).toString('latin1')
  try {
    if (bytes.readUInt16BE(0) === 0xffd8) return isWholeJpeg(bytes)
    if (head.endsWith('PNG')) return bytes.includes('IEND', -1024 * 1024)
    return head !== 'RIFF' || bytes.length >= bytes.readUInt32LE(4) + 8
  } catch {
    // It ends inside of a number.
    return false
  }
}

/** From which second on a film or sound is missing, 0 for a picture that is cut off; null for whole files. */
export async function missingFrom(path: string): Promise<number | null> {
  if (mediaKindOf(path) === 'image') return isWholePicture(await readWholeFile(path)) ? null : 0
  const { duration, isUnfinished } = (await probe(path)).format ?? {}
  if (isUnfinished || !Number(duration)) return null
  return (await hasItsEnd(path, Number(duration))) ? null : lastSecond(path, 0)
}
