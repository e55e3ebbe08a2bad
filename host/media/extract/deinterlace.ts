/*
 * Samples the first 30 seconds with `idet` and writes a progressive H.264 copy only if interlaced
 * frames prevail. Otherwise `path` is the caller's own file, so check `deinterlaced` before
 * deleting it.
 */
import type { HandlerResult } from '@/common/results'
import { lastingSound } from '../conversions/encoder'
import { type FieldCounts, readFieldCounts } from '../footage/fields'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { writeWhole } from '../run/makeFile'
import { runFfmpeg } from '../run/programs'
import { tempPath } from '../run/temp'
import { GOOD_H264 } from './clip'

/** Makes footage of half pictures whole; any other is left as it is. */
export const deinterlaceIfNeeded = (
  filePath: string,
): Promise<HandlerResult<{ path: string; deinterlaced: boolean; fields?: FieldCounts }>> =>
  answer('deinterlaceIfNeeded', async () => {
    if (!filePath) throw new Error('filePath required')
    const seen = await runFfmpeg([
      ...['-hide_banner', '-nostats', '-t', '30', '-i', filePath],
      ...['-map', '0:V:0', '-vf', 'idet', '-an', '-f', 'null', '-'],
    ])
    if (seen.spawnError) throw new Error(`ffmpeg spawn failed: ${seen.spawnError}`)
    const fields = readFieldCounts(seen.stderr)
    const halves = fields ? fields.tff + fields.bff : 0
    // At least ten interlaced frames must outnumber the progressive ones: 12 + 3 against 9 is
    // converted, 9 against 0 or a tie is not.
    if (!fields || halves < 10 || halves <= fields.progressive) return { path: filePath, deinterlaced: false }

    // A wrong field order would make motion jerk back and forth. `deint=all` also treats frames
    // that are not flagged as interlaced.
    const parity = fields.tff >= fields.bff ? 'tff' : 'bff'
    const path = tempPath('progressive', '.mp4')
    const sound = await lastingSound(filePath, path)
    await writeWhole(path, (partial) =>
      runBrief([
        ...['-i', filePath, '-map', '0:V:0', ...sound],
        ...['-vf', `bwdif=mode=send_frame:parity=${parity}:deint=all,setsar=1`, ...GOOD_H264],
        ...['-y', partial],
      ]),
    )
    return { path, deinterlaced: true, fields }
  })
