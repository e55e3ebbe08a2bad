/*
 * Encodes a folder of numbered PNG frames, with sound and captions if given, into one film. The
 * count of frames and fps set the length, the HDR mode has a say in codec and flags, and those
 * flags decide the colour filter; all of it is put together as FFmpeg arguments and handed to
 * encodeTo. For DNxHD the size of the first picture is read too, since the options depend on it.
 */
import { open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import type { FrameSequenceConfig } from '@/host/bridge/contract/conversions'
import { pathExists } from '@/host/ground'
import { buildCodecOutputOptions } from '../encode/codecOptions'
import { answer } from '../run/answer'
import { encodeTo } from '../run/makeFile'
import { type OnProgress, reporting } from '../run/reporting'
import { captionArgs } from './captions'
import { colourArgs, HDR_ARGS } from './colour'
import { numberedIn } from './numbered'

export function encodeFrameSequence(
  config: FrameSequenceConfig,
  onProgress?: OnProgress | null,
): Promise<HandlerResult<{ outputPath: string; sizeBytes: number }>> {
  const { framesDir, outputPath, fps = 30, audioPath, subtitlePath, hdrMode = 'sdr' } = config
  const { preset = 'medium', crf = 18, audioCodec = 'aac', audioBitrate = '192k', extraFlags = [] } = config
  return answer('Frame encode', async () => {
    if (!(await pathExists(framesDir))) throw new Error(`Frames directory not found: ${framesDir}`)
    // Numbers have to run from 0 without a gap: the count alone gives the length, and FFmpeg stops
    // at a missing picture.
    const frames = (await readdir(framesDir)).filter((name) => /^frame_\d{6,}\.png$/.test(name)).length
    if (frames === 0) throw new Error(`No frames in ${framesDir}`)

    const hdr = HDR_ARGS[hdrMode] ?? []
    const isHdr10 = hdr.includes('-x265-params')
    // Dolby Vision becomes HDR10 in HEVC, whatever other codec was asked for; the other modes keep
    // the codec of the config.
    const codec =
      hdrMode === 'dolbyVision' && !/hevc|265/.test(config.codec ?? '')
        ? 'libx265'
        : (config.codec ?? 'libx264')
    // Only libx265 takes -x265-params, so the last two entries, name and value, fall away for
    // other encoders. The HDR flags follow extraFlags, so that they win where both set the same
    // option.
    const flags = [...extraFlags, ...(isHdr10 && codec !== 'libx265' ? hdr.slice(0, -2) : hdr)]
    const colour = colourArgs(flags)
    // Sound and captions end with the last frame.
    const length = ['-t', (frames / fps).toFixed(6)]
    // A -t before an -i limits that input alone: 300 frames at 30 a second give 10.000000 for
    // sound and captions.
    const args = [
      ...['-framerate', `${fps}`, '-start_number', '0'],
      ...['-i', numberedIn(framesDir, 'frame_%06d.png').replaceAll('\\', '/')],
      ...(audioPath ? [...length, '-i', audioPath] : []),
      ...(subtitlePath ? [...length, '-i', subtitlePath] : []),
      ...['-vf', colour.filter],
      ...(audioPath ? ['-c:a', audioCodec, '-b:a', audioBitrate] : ['-an']),
      ...(await videoArgs(config, codec, preset, crf)),
      ...[...colour.args, ...flags],
      ...(subtitlePath ? captionArgs(outputPath) : []),
    ]
    console.log('[FFmpeg] Frame encode command:', args.join(' '))
    await encodeTo(outputPath, args, { durationS: frames / fps, onProgress: reporting(onProgress) })
    const sizeBytes = (await stat(outputPath)).size
    console.log(`[FFmpeg] Frame sequence encode complete: ${outputPath} (${sizeBytes} bytes)`)
    return { outputPath, sizeBytes }
  })
}

async function videoArgs(config: FrameSequenceConfig, codec: string, preset: string, crf: number) {
  const { proresProfile = 3, framesDir } = config
  if (codec === 'prores_ks')
    return ['-c:v', codec, '-pix_fmt', 'yuv422p10le', '-profile:v', `${proresProfile}`, '-vendor', 'apl0']
  if (codec === 'dnxhd') return ['-c:v', codec, '-pix_fmt', 'yuv422p', ...dnxArgs(await sizeOf(framesDir))]
  return ['-c:v', codec, ...buildCodecOutputOptions(codec, preset, crf)]
}

/** The old profiles know two sizes; every other one needs the newer kind. */
const DNXHD_RATES: Record<string, string> = { '1920x1080': '185M', '1280x720': '90M' }
const dnxArgs = (size: string) =>
  DNXHD_RATES[size] ? ['-b:v', DNXHD_RATES[size]] : ['-profile:v', 'dnxhr_hq']

/** Width and height stand at a fixed place of every PNG. */
async function sizeOf(framesDir: string): Promise<string> {
  // Skipped are the signature (8 bytes), the first chunk's length (4) and its name (4), 16 in all.
  // The other frames are taken to be as large as this one.
  const file = await open(join(framesDir, 'frame_000000.png'))
  const { buffer } = await file.read(Buffer.alloc(8), 0, 8, 16).finally(() => file.close())
  return `${buffer.readUInt32BE(0)}x${buffer.readUInt32BE(4)}`
}
