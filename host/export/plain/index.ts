import { availableParallelism } from 'node:os'
import type { ExportSurfaceMeta } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { createSerialQueue, messageOf } from '@/host/ground'
import { runJob } from '@/host/media'
import { buildPlainArgs, type ShardEncode } from '../wysiwygEncode'
import { type PlainStretch, plainStretches } from './frames'
import { partsOf } from './source'

export type { PlainStretch } from './frames'

/** Cuts of one source that are looked at; a film with more of them is drawn. */
const MOST_STRETCHES = 2000

/** The parts of a film that FFmpeg makes from their sources alone, in its order. */
export async function findPlainParts(
  payload: ExportTimelinePayload,
  film: ExportSurfaceMeta,
  { signal, log }: { signal: AbortSignal; log(message: string): void },
): Promise<PlainStretch[]> {
  const stretches = plainStretches(payload, film)
  if (stretches.length > MOST_STRETCHES) return []
  const sources = [...new Set(stretches.map(({ source }) => source))]
  const parts = await Promise.all(
    sources.map((source) => {
      const own = stretches.filter((stretch) => stretch.source === source)
      return partsOf(source, own, film.fps, signal).catch((error) => {
        log(`${source} is drawn (${messageOf(error)})`)
        return []
      })
    }),
  )
  return parts.flat().sort((one, other) => one.from - other.from)
}

/** The film is then drawn whole. */
export class PlainPartError extends Error {
  override name = 'PlainPartError'
}

interface PlainEncode extends Pick<ShardEncode, 'fps' | 'codec' | 'encoderArgs'> {
  fileOf(part: PlainStretch): string
  onDone(part: PlainStretch): void
  signal: AbortSignal
}

/** Makes them beside the windows, which go first: what these leave of the processor is enough. */
export async function makePlainParts(parts: readonly PlainStretch[], options: PlainEncode) {
  const { fileOf, onDone, signal, ...encode } = options
  const queue = createSerialQueue(Math.max(1, Math.ceil(availableParallelism() / 2)))
  await Promise.all(
    parts.map((part) =>
      queue.enqueue(async () => {
        signal.throwIfAborted()
        await runJob(buildPlainArgs({ ...encode, part, dst: fileOf(part) }), { signal, background: true })
        onDone(part)
      }),
    ),
  )
}
