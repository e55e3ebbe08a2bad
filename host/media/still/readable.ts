import { rm, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { isShownByPages, type MediaKind, mediaKindOf } from '@/common/media'
import { replaceFile } from '@/host/ground'
import { readTraits } from '../footage'
import { probe } from '../probe'
import { pictureInput } from '../run/input'
import { runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'
import { timeArg } from '../run/seek'
import { tempPath } from '../run/temp'
import { SOUND_IN_TIME, streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'
import { readHeif } from './heif'
import { twelveBitsAsSeen } from './twelveBits'
import { AS_STORED, uprightPicture } from './upright'
import { lacksSize, withOwnSize } from './vector'

/** What a copy for pages is called, or null when they open the file itself. Videos have copies of their own. */
export async function readableExtension(path: string, kind: MediaKind): Promise<string | null> {
  if (kind === 'video') return (await isUnfinished(path)) ? extname(path) : null
  if (isVector(path) && (await lacksSize(path))) return '.svg'
  if (kind === 'audio' && (await isUnfinished(path)))
    return WITH_LENGTH[extname(path).toLowerCase()] ?? '.flac'
  const isPng = extname(path).toLowerCase() === '.png'
  if (isPng && (await twelveBitsAsSeen(path)).length > 0) return '.png'
  if (isShownByPages(path)) return null
  if (kind === 'audio') return (await hasMicrophones(path)) ? '.wav' : '.flac'
  return !isHeif(path) && (await readTraits(path)).hasAlpha ? '.png' : '.jpg'
}

/** What several of them are together can be louder than whole numbers hold. */
const hasMicrophones = (path: string) =>
  streamsOf(path).then(
    ({ microphones }) => microphones !== 1,
    () => false,
  )

const isVector = (path: string) => /^\.svg$/i.test(extname(path))

const isHeif = (path: string) => /^\.hei[cf]$/i.test(extname(path))

/** What takes a sound as it is, and says how long it is. */
const WITH_LENGTH: Readonly<Record<string, string>> = { '.mp3': '.mp3', '.aac': '.m4a', '.webm': '.webm' }

/**
 * Players find no picture in a recording whose end was never written, but the first of each part, in sounds that don't say
 * their length they miss the moment, and in recordings that were joined each time is there several times.
 */
const isUnfinished = (path: string) =>
  probe(path).then(
    ({ format }) =>
      /matroska|webm|^(mp3|aac|mpegts)$/.test(format?.format_name ?? '') && format!.isUnfinished === true,
    () => false,
  )

/** Turns a photo, a sound or a recording into a file that pages open, without a loss that anyone sees or hears. */
export async function makeReadable(source: string, target: string): Promise<void> {
  if (/\.(flac|wav)$/.test(target)) {
    const { sound, microphones } = await streamsOf(source)
    if (!sound) throw new Error('The file has no sound')
    const { format } = await probe(source)
    // Voice messages leave out their pauses, also the last one.
    const whole = [SOUND_IN_TIME, `apad=whole_dur=${timeArg(Number(format?.duration) || 0)}`]
    const coder = target.endsWith('.wav') ? ['-c:a', 'pcm_f32le', '-rf64', 'auto'] : ['-c:a', 'flac']
    return writeWhole(target, (partial) =>
      runJob(['-i', source, ...soundArgs(microphones, whole), ...coder, '-y', partial]),
    )
  }
  if (mediaKindOf(target) !== 'image') {
    const streams = ['-map', '0:V?', '-map', '0:a?', '-c', 'copy']
    return writeWhole(target, (partial) => runJob(['-i', source, ...streams, '-y', partial]))
  }
  if (isVector(target)) return replaceFile(target, async (part) => writeFile(part, await withOwnSize(source)))
  const picture = isHeif(source) ? await readHeif(source) : null
  const stream = picture && tempPath('photo', '.hevc')
  try {
    if (stream) await writeFile(stream, picture.stream)
    const { filters } = picture ?? (await uprightPicture(source))
    const seen = [...filters, ...(await twelveBitsAsSeen(source))].join()
    const best = target.endsWith('.jpg') ? ['-pix_fmt', 'yuvj444p', '-q:v', '1'] : ['-pix_fmt', 'rgba']
    const still = [...(seen ? ['-vf', seen] : []), '-frames:v', '1', '-update', '1', ...best, '-y']
    const input = [...AS_STORED, ...pictureInput(stream ?? source)]
    await writeWhole(target, (partial) => runJob([...input, ...still, partial]))
  } finally {
    if (stream) await rm(stream, { force: true })
  }
}
