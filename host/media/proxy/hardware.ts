import { existsSync } from 'node:fs'
import { type RunResult, runProgram } from '@/host/ground/process'
import { resolveFfmpegPath } from '../run/programs'
import type { ProxyProfile } from './profiles'

const TEST_LIMIT_MS = 3000
/** Smaller frames are refused by some cards that work. */
const TEST_FRAME = ['-f', 'lavfi', '-i', 'color=c=black:s=256x256:d=0.04', '-frames:v', '1']

export const SOFTWARE_ENCODER = 'libx264'

/** Hardware encoders in the order they are tried, each with its settings for a proxy. */
const ENCODERS: Record<string, (profile: ProxyProfile) => string[]> = {
  h264_nvenc: ({ crf, bitrate }) => [
    ...['-preset', 'p4', '-rc', 'vbr', '-cq', `${crf + 2}`, '-b:v', bitrate, '-maxrate', bitrate],
  ],
  h264_qsv: ({ crf, bitrate }) => ['-preset', 'medium', '-global_quality', `${crf + 1}`, '-b:v', bitrate],
  h264_videotoolbox: ({ bitrate }) => ['-b:v', bitrate, '-allow_sw', '1'],
  h264_amf: ({ crf, bitrate }) => [
    ...['-quality', 'balanced', '-rc', 'cqp', '-qp_i', `${crf}`, '-qp_p', `${crf}`, '-b:v', bitrate],
  ],
}

export interface HwDecoder {
  name: string
  /** Keeps decoded frames in the memory of the card. */
  outputFormat: string | null
}

export const HW_DECODERS: HwDecoder[] = [
  { name: 'cuda', outputFormat: 'cuda' },
  { name: 'qsv', outputFormat: 'qsv' },
  { name: 'videotoolbox', outputFormat: 'videotoolbox_vld' },
  { name: 'd3d11va', outputFormat: null },
]

const test = async (program: string, args: string[]) => {
  const result = await runProgram(
    program,
    ['-hide_banner', '-loglevel', 'error', ...args, '-f', 'null', '-'],
    { timeoutMs: TEST_LIMIT_MS },
  )
  return result.code === 0
}

const smokeTestEncoder = (program: string, encoder: string) => test(program, [...TEST_FRAME, '-c:v', encoder])

const smokeTestDecoder = (program: string, decoder: HwDecoder) =>
  test(program, ['-init_hw_device', `${decoder.name}=dev`, ...TEST_FRAME])

/** The names that an FFmpeg build lists as encoders; being listed doesn't mean that the machine has the card. */
const parseEncoders = ({ stdout, stderr }: Pick<RunResult, 'stdout' | 'stderr'>): Set<string> =>
  new Set(`${stdout}\n${stderr}`.split(/\s+/))

export async function chooseEncoder(program: string): Promise<string> {
  const listed = await runProgram(program, ['-hide_banner', '-encoders'])
  if (listed.spawnError) console.error('[ProxyGenerator] -encoders probe failed:', listed.spawnError)
  const names = parseEncoders(listed)
  for (const encoder of Object.keys(ENCODERS)) {
    if (!names.has(encoder)) continue
    if (await smokeTestEncoder(program, encoder)) {
      console.log(`[ProxyGenerator] Using video encoder: ${encoder} (hardware, smoke-tested)`)
      return encoder
    }
    console.log(
      `[ProxyGenerator] Rejected ${encoder} (advertised but smoke test failed — missing driver/runtime)`,
    )
  }
  console.log(`[ProxyGenerator] Using video encoder: ${SOFTWARE_ENCODER} (software fallback)`)
  return SOFTWARE_ENCODER
}

async function chooseDecoder(program: string): Promise<HwDecoder | null> {
  for (const decoder of HW_DECODERS) {
    if (await smokeTestDecoder(program, decoder)) {
      console.log(`[ProxyGenerator] Using video decoder: ${decoder.name} (hardware, smoke-tested)`)
      return decoder
    }
    console.log(`[ProxyGenerator] Rejected decoder ${decoder.name} (smoke test failed)`)
  }
  console.log('[ProxyGenerator] Using video decoder: software (libavcodec)')
  return null
}

/** Where Linux shows a graphics card, also one that is lent to a container or to Linux within Windows. */
const CARDS = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg']

/** Without one, each trial would only cost every start a process. */
const mayHaveCard = () => process.platform !== 'linux' || CARDS.some((path) => existsSync(path))

const TRIED_EVERY_MS = 30_000

/** Tried out once for all who ask, and again later: drivers are renewed and cards fill up while the program runs. */
export function ofThisCard<Way>(find: (program: string) => Promise<Way>, without: Way) {
  const tryOut = async () => (mayHaveCard() ? find(resolveFfmpegPath()) : without)
  let last: { at: number; way: Promise<Way> } | undefined
  return () => {
    const at = performance.now()
    if (!last || at - last.at > TRIED_EVERY_MS) last = { at, way: tryOut() }
    return last.way
  }
}

/** The H.264 encoder of this machine. */
export const detectHwEncoder = ofThisCard(chooseEncoder, SOFTWARE_ENCODER)
export const detectHwDecoder = ofThisCard(chooseDecoder, null)

export function buildEncoderArgs(encoder: string, profile: ProxyProfile): string[] {
  const settings = ENCODERS[encoder]
  if (settings) return ['-c:v', encoder, ...settings(profile)]
  return [
    ...['-c:v', SOFTWARE_ENCODER, '-crf', `${profile.crf}`, '-preset', 'veryfast', '-tune', 'fastdecode'],
    ...['-b:v', profile.bitrate],
  ]
}

export function buildDecoderArgs(decoder: HwDecoder | null): string[] {
  if (!decoder) return []
  const { name, outputFormat } = decoder
  return ['-hwaccel', name, ...(outputFormat ? ['-hwaccel_output_format', outputFormat] : [])]
}

/** Decoders and encoders that share the memory of one card, and the scaler that works in it. */
const CARD_SCALERS: Record<string, string> = { 'cuda h264_nvenc': 'scale_cuda', 'qsv h264_qsv': 'scale_qsv' }

/** Whether frames never reach the processor's memory. */
export const staysOnCard = (decoder: HwDecoder | null, encoder: string) =>
  `${decoder?.name} ${encoder}` in CARD_SCALERS

export function buildScaleFilter(profile: ProxyProfile, decoder: HwDecoder | null, encoder: string): string {
  const scaler = CARD_SCALERS[`${decoder?.name} ${encoder}`] ?? 'scale'
  const fit = `${scaler}=${profile.resolution}:force_original_aspect_ratio=decrease,${scaler}=trunc(iw/2)*2:trunc(ih/2)*2`
  return decoder?.outputFormat && scaler === 'scale' ? `hwdownload,format=nv12,${fit}` : fit
}
