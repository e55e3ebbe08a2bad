import { stat } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { getOrMake, joinedSpans } from '@/common/basics'
import { type ExportSurfaceMeta, frameTime } from '@/common/export'
import { filePathOf } from '@/common/media/address'
import type { ExportTimelinePayload } from '@/common/project'
import { exportedTimeline, visibleClipsAt } from '@/common/timeline'
import { createSerialQueue } from '@/host/ground'
import { type Probe, probeSpans, type SourceProbe, type Span } from './source'

const ASKED_SECONDS = 0.5
const MOST_ASKED = 2000
/** A clip shows no more than this beside the moments at which it was asked about. */
const BESIDE = 2
/** Reading on is faster than asking again. */
const NEAR = 18

/** The parts of each source that a film shows, roughly. */
function shownSpans(payload: ExportTimelinePayload, film: ExportSurfaceMeta): Map<string, Span[]> {
  const timeline = exportedTimeline(payload)
  const times = new Map<string, Span[]>()
  const step = Math.ceil(Math.max(ASKED_SECONDS * film.fps, film.totalFrames / MOST_ASKED))
  for (let frame = 0; frame < film.totalFrames; frame += step)
    for (const { type, mediaItem, clipTime } of visibleClipsAt(timeline, frameTime(film, frame))) {
      const path = type === 'video' && mediaItem && filePathOf(mediaItem.url)
      if (path) getOrMake(times, path, () => []).push([Math.max(0, clipTime - BESIDE), clipTime + BESIDE])
    }
  return new Map([...times].map(([path, found]) => [path, joinedSpans(found, NEAR)]))
}

const nameOf = async (source: string, spans: readonly Span[]) => {
  const { mtimeMs, size } = await stat(source)
  return JSON.stringify([source, mtimeMs, size, spans])
}

/** What was found out while people were still choosing what they want of a film, by its source. */
let expected = new Map<string, Promise<{ name: string; probe: SourceProbe } | null>>()

/** Looks at the sources of a film that is probably asked for soon; null: of none. */
export function expectProbes(film: { payload: ExportTimelinePayload; meta: ExportSurfaceMeta } | null) {
  const before = expected
  const queue = createSerialQueue(availableParallelism())
  const look = async (source: string, spans: readonly Span[]) => {
    const name = await nameOf(source, spans)
    const known = await before.get(source)
    return known?.name === name ? known : { name, probe: await probeSpans(source, spans) }
  }
  expected = new Map(
    [...(film ? shownSpans(film.payload, film.meta) : [])].map(([source, spans]) => [
      source,
      queue.enqueue(() => look(source, spans)).catch(() => null),
    ]),
  )
}

/** Looks at the sources of a film while its page opens: starting FFprobe takes longer than what it reads. */
export function probeFilm(
  payload: ExportTimelinePayload,
  film: ExportSurfaceMeta,
  signal: AbortSignal,
): Probe {
  const queue = createSerialQueue(availableParallelism())
  const before = expected
  expected = new Map()
  const look = async (source: string, spans: readonly Span[]) => {
    const found = await before.get(source)
    const isSame = found && found.name === (await nameOf(source, spans))
    return isSame ? found.probe : probeSpans(source, spans, signal)
  }
  const known = new Map(
    [...shownSpans(payload, film)].map(([source, spans]) => {
      const probe = queue.enqueue(() => look(source, spans))
      probe.catch(() => {})
      return [source, { spans, probe }] as const
    }),
  )
  return (source, spans) => {
    const found = known.get(source)
    const isKnown = spans.every(([begin, end]) =>
      found?.spans.some(([from, to]) => from <= begin && end <= to),
    )
    return found && isKnown ? found.probe : probeSpans(source, spans, signal)
  }
}
