import { join } from 'node:path'
import type { Microphones } from '@/common/media'
import type { HandlerResult } from '@/common/results'
import { systemFolder } from '@/host/paths'
import { answer } from '../run/answer'
import { runBrief } from '../run/brief'
import { hasContent, makeFile } from '../run/makeFile'
import { tempPath } from '../run/temp'
import { listenTo, streamsOf } from '../sound/channels'
import { normalizeAudio } from '../sound/loudness'
import { heardFrom, soundArgs } from '../sound/microphones'

interface Range {
  start?: number
  end?: number
  startS?: number
  endS?: number
}

interface VoiceOptions {
  startS?: number
  endS?: number
  /** Stretches that are joined with short pauses. */
  ranges?: Range[]
  /** Keep the sample under this name and reuse it later. */
  keepAs?: string
}

const SAMPLE_LUFS = -20
const PAUSE_S = 0.15
const FORMAT = ['-ac', '1', '-ar', '24000', '-c:a', 'pcm_s16le']
const MONO = 'aformat=sample_fmts=s16:channel_layouts=mono'

/** Where reference samples of voices are kept. */
const refsDir = () => join(process.env.ZQ_VOICES_HOME ?? join(systemFolder('userData'), 'voices'), 'refs')

function keptPath(keepAs: string | undefined): string | null {
  const name = String(keepAs ?? '').replace(/[^A-Za-z0-9_.-]/g, '_')
  return name ? join(refsDir(), name.endsWith('.wav') ? name : `${name}.wav`) : null
}

/** Cuts the sample from which a voice is cloned: mono, evenly loud. */
export const extractAudioClip = (
  inputPath: string,
  { startS, endS, ranges, keepAs }: VoiceOptions = {},
): Promise<HandlerResult<{ path: string; kept?: true }>> =>
  answer('extractAudioClip', async () => {
    const stretches = (ranges?.length ? ranges : [{ startS, endS }])
      .map((range: Range) => ({
        start: Number(range.start ?? range.startS),
        end: Number(range.end ?? range.endS),
      }))
      .filter(({ start, end }) => Number.isFinite(start) && end > start)
    if (!inputPath || stretches.length === 0) throw new Error('inputPath and startS/endS or ranges required')

    const kept = keptPath(keepAs)
    if (kept && (await hasContent(kept))) return { path: kept, kept: true as const }
    const path = kept ?? tempPath('voice', '.wav')
    const { microphones } = await streamsOf(inputPath)
    await makeFile(path, async (partial) => {
      await runBrief([...cutArgs(inputPath, stretches, microphones), ...FORMAT, '-y', partial])
      // A sample that is merely quiet still serves.
      await normalizeAudio(partial, { targetLufs: SAMPLE_LUFS }).catch(() => {})
    })
    return { path }
  })

function cutArgs(
  inputPath: string,
  stretches: { start: number; end: number }[],
  microphones: Microphones,
): string[] {
  const [only, ...more] = stretches
  if (only && more.length === 0)
    return [
      ...['-t', (only.end - only.start).toFixed(3), ...listenTo(inputPath, only.start)],
      ...soundArgs(microphones),
    ]
  const parts: string[] = []
  const labels: string[] = []
  for (const [i, { start, end }] of stretches.entries()) {
    if (i > 0) {
      parts.push(`aevalsrc=0:d=${PAUSE_S}:s=24000:c=mono,${MONO}[g${i}]`)
      labels.push(`[g${i}]`)
    }
    const cut = `atrim=start=${start.toFixed(3)}:end=${end.toFixed(3)},asetpts=PTS-STARTPTS`
    parts.push(`${heardFrom(microphones)}${cut},aresample=24000,${MONO}[a${i}]`)
    labels.push(`[a${i}]`)
  }
  parts.push(`${labels.join('')}concat=n=${labels.length}:v=0:a=1[out]`)
  return ['-i', inputPath, '-filter_complex', parts.join(';'), '-map', '[out]']
}
