import { availableParallelism } from 'node:os'
import type { ExportSurfaceMeta, HdrMode } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { mediaFrameRate } from '@/common/timeline'
import { messageOf } from '@/host/ground'
import { runCounted } from '../encoding/countedJob'
import type { Pieces } from '../encoding/pieces'
import { buildPlainArgs, type ShardEncode } from '../encoding/wysiwygEncode'
import { type PlainStretch, plainStretches } from './frames'
import { type Probe, partsOf } from './source'

export type { PlainStretch } from './frames'
export { expectProbes, probeFilm } from './probes'
export type { Probe } from './source'

/** Cuts of one source that are looked at; a film with more of them is drawn. */
const MOST_STRETCHES = 2000

/** The parts of a film that FFmpeg makes from their sources alone, in its order. */
export async function findPlainParts(
  payload: ExportTimelinePayload,
  film: ExportSurfaceMeta,
  { log, ...question }: { probe: Probe; hdrMode?: HdrMode; log(message: string): void },
): Promise<PlainStretch[]> {
  const stretches = plainStretches(payload, film)
  if (stretches.length > MOST_STRETCHES) return []
  const fps = mediaFrameRate({ fps: film.fps }) ?? film.fps
  const sources = [...new Set(stretches.map(({ source }) => source))]
  const parts = await Promise.all(
    sources.map((source) => {
      const own = stretches.filter((stretch) => stretch.source === source)
      return partsOf(source, own, { ...question, fps }).catch((error) => {
        log(`${source} is drawn (${messageOf(error)})`)
        return []
      })
    }),
  )
  return parts.flat().sort((one, other) => one.from - other.from)
}

/** How many pieces that need no window are made at once: their decoders have threads of their own. */
export const mostLanes = () => Math.max(1, Math.round((availableParallelism() * 3) / 4))

interface PlainEncode extends Pick<ShardEncode, 'fps' | 'codec' | 'encoderArgs'> {
  fileOf(part: PlainStretch): string
  pieces: Pieces
  onFrames(count: number): void
  /** Leaves the processor to windows that draw. */
  background: boolean
  signal: AbortSignal
}

/** Makes them beside the windows. */
export function makePlainParts(parts: readonly PlainStretch[], options: PlainEncode) {
  const { fileOf, pieces, onFrames, background, signal, ...encode } = options
  for (const part of parts)
    pieces.add(part, () => {
      const args = buildPlainArgs({ ...encode, part, dst: fileOf(part) })
      return runCounted(args, { count: part.to - part.from, onFrames, background, signal })
    })
}
