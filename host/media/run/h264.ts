import { runProgram } from '@/host/ground/process'

/** What the whole application asks for. Some systems may not ship it, and bring another in its place. */
export const USUAL_H264 = 'libx264'

/** In the order they are tried, each with how it is told the likeness that x264 takes as its "crf". */
const OTHERS: Readonly<Record<string, (crf: number) => string[]>> = {
  libopenh264: (crf) => ['-rc_mode', 'bitrate', '-allow_skip_frames', '0', '-b:v', `${rateFor(crf)}M`],
  h264_nvenc: (crf) => ['-rc', 'vbr', '-cq', `${crf + 2}`],
  h264_qsv: (crf) => ['-global_quality', `${crf + 1}`],
  h264_videotoolbox: (crf) => ['-allow_sw', '1', '-b:v', `${rateFor(crf)}M`],
  h264_amf: (crf) => ['-rc', 'cqp', '-qp_i', `${crf}`, '-qp_p', `${crf}`],
  h264_mf: (crf) => ['-b:v', `${rateFor(crf)}M`],
}

/** Megabits a second that keep a busy 1080p film as good as this likeness does. */
const rateFor = (crf: number) => Math.max(2, Math.round(24 * 2 ** ((18 - crf) / 6)))

const USUAL_CRF = 23
/** Options of x264 alone, each with one value. */
const ONLY_USUAL = new Set([
  '-preset',
  '-tune',
  '-crf',
  '-x264-params',
  '-x264opts',
  '-rc-lookahead',
  '-profile:v',
])

const TRIAL = ['-f', 'lavfi', '-i', 'color=c=black:s=256x256:d=0.2', '-frames:v', '3', '-pix_fmt', 'yuv420p']

/** The first encoder for H.264 that works here; null when this FFmpeg has none. */
export async function findH264(program: string): Promise<string | null> {
  for (const encoder of [USUAL_H264, ...Object.keys(OTHERS)]) {
    const args = ['-v', 'error', ...TRIAL, '-c:v', encoder, '-f', 'null', '-']
    const { code } = await runProgram(program, args, { timeoutMs: 10_000 })
    if (code === 0) return encoder
  }
  return null
}

/** The same job for an FFmpeg that lacks the usual encoder. */
export function withH264(args: readonly string[], encoder: string): string[] {
  const at = args.indexOf(USUAL_H264)
  if (at < 0 || encoder === USUAL_H264) return [...args]
  const crfAt = args.indexOf('-crf')
  const crf = crfAt < 0 ? USUAL_CRF : Number(args[crfAt + 1])
  const kept: string[] = []
  for (let i = 0; i < args.length; i++) {
    if (ONLY_USUAL.has(args[i]!)) i++
    else if (i === at) kept.push(encoder, ...(args.includes('-b:v') ? [] : (OTHERS[encoder]?.(crf) ?? [])))
    else kept.push(args[i]!)
  }
  return kept
}
