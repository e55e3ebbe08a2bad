import { extname } from 'node:path'
import { hdrOptions } from '@/common/export'
import type { PictureTraits } from '@/common/media'
import { colourLabels, copyEncoder, screenPictures } from '../footage'
import { soundsToChoose } from '../footage/probed'
import { probe } from '../probe'
import { streamsOf } from '../sound/channels'
import { soundArgs } from '../sound/microphones'

const DEEP = /1[0-6][lb]e$/

const isBright = ({ hdr, hasAlpha }: PictureTraits) => hdr && !hasAlpha

/** The colours of a copy that takes its source's place. */
export const lastingPictures = (traits: PictureTraits) =>
  screenPictures(isBright(traits) ? { ...traits, hdr: null, isRgb: false } : traits)

/** How such a copy is written: it stays transparent, as bright and as finely graded. */
export function lastingEncoder(traits: PictureTraits, pixelFormat = ''): string[] {
  if (traits.hasAlpha) return copyEncoder(traits, { quality: { h264: 14, vp9: 14 }, keyEvery: 15 })
  if (traits.hdr)
    return [
      ...['-c:v', 'libx265', '-preset', 'fast', '-crf', '16', '-tag:v', 'hvc1', '-pix_fmt', 'yuv420p10le'],
      ...hdrOptions(traits.hdr === 'pq' ? 'hdr10' : 'hlg', traits.lightLevels),
    ]
  const pixels = DEEP.test(pixelFormat) ? 'yuv422p10le' : 'yuv420p'
  return [
    ...['-c:v', 'libx264', '-preset', 'medium', '-crf', '18', '-pix_fmt', pixels],
    ...colourLabels(traits),
  ]
}

/** Its coder knows only these ways to place many channels. */
const OPUS_PLACES = 'aformat=channel_layouts=7.1|6.1|5.1|5.0|quad|3.0|stereo|mono'

/** Sound that a file holds as it is, and that pages play there. */
const HELD_SOUND: Readonly<Record<string, readonly string[]>> = {
  '.mp4': ['aac', 'mp3', 'opus'],
  '.webm': ['opus', 'vorbis'],
}

/** The sound of such a copy, with as many channels as it had, and what can be chosen instead, such as other languages. */
export async function lastingSound(inputPath: string, outputPath: string, filters: readonly string[] = []) {
  const { sound, microphones } = await streamsOf(inputPath)
  const [, ...others] = soundsToChoose(await probe(inputPath))
  const ending = extname(outputPath)
  const isHeld = [sound, ...others].every((one) => HELD_SOUND[ending]?.includes(one?.codec_name ?? ''))
  const maps = others.flatMap(({ index }) => ['-map', `0:${index}`])
  if (isHeld && microphones === 1 && filters.length === 0) return [...soundArgs(), ...maps, '-c:a', 'copy']
  return ending === '.webm'
    ? [...soundArgs(microphones, [...filters, OPUS_PLACES]), ...maps, '-c:a', 'libopus', '-b:a', '256k']
    : [...soundArgs(microphones, filters), ...maps, '-c:a', 'aac', '-b:a', '320k']
}
