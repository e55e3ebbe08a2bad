import { keptFor } from '@/common/basics'
import type { HdrMode } from '@/common/export'
import { type ProbedStream, runFfprobe } from '@/host/media'
import { TRANSFERS } from '../encoding/filmLight'
import type { PlainStretch } from './frames'

export interface SourceProbe {
  streams?: Partial<ProbedStream>[]
  packets?: { pts_time?: string; flags?: string }[]
}

const FIELDS = [
  ...['codec_name', 'width', 'height', 'pix_fmt', 'field_order', 'sample_aspect_ratio', 'r_frame_rate'],
  ...['start_time', 'color_range', 'color_space', 'color_transfer', 'color_primaries'],
]

/** Players take a film of this height without a note for BT.709. */
const HD_LINES = 720
const isOneOf = (value: string | undefined, ...allowed: string[]) => !value || allowed.includes(value)

type ProbedPictures = NonNullable<SourceProbe['streams']>[number]

function hasUsualLight({ codec_name, pix_fmt, height = 0, side_data_list, ...stream }: ProbedPictures) {
  const colours = [stream.color_space, stream.color_transfer, stream.color_primaries]
  const isNamed = colours.every((colour) => colour === 'bt709')
  const isGuessed = colours.every((colour) => isOneOf(colour, 'unknown', 'bt709')) && height >= HD_LINES
  return codec_name === 'h264' && pix_fmt === 'yuv420p' && (isNamed || isGuessed) && !side_data_list?.length
}

const HDR_CODECS = new Set(['hevc', 'h264', 'prores', 'vp9', 'av1', 'dnxhd'])
const HDR_PIXELS = new Set(['yuv420p10le', 'yuv422p10le'])
/** They speak of the light alone; phones add the last two to films that are whole without them. */
const LIGHT_NOTES = new Set([
  ...['Mastering display metadata', 'Content light level metadata'],
  ...['DOVI configuration record', 'Ambient viewing environment'],
])

/** Phones store upright pictures lying down; FFmpeg turns them when it reads them. */
const TURN_NOTE = 'Display Matrix'

const hasLightOf = (hdrMode: HdrMode, stream: ProbedPictures, mayBeTurned = false) =>
  HDR_CODECS.has(stream.codec_name ?? '') &&
  HDR_PIXELS.has(stream.pix_fmt ?? '') &&
  stream.color_transfer === TRANSFERS[hdrMode] &&
  stream.color_primaries === 'bt2020' &&
  stream.color_space === 'bt2020nc' &&
  (stream.side_data_list ?? []).every(
    ({ side_data_type = '' }) =>
      LIGHT_NOTES.has(side_data_type) || (mayBeTurned && side_data_type === TURN_NOTE),
  )

/** Whether the pictures go into a film as they are stored: upright, whole, in its light and its rhythm. */
function isStoredAsShown(
  probe: SourceProbe,
  fps: number,
  { hdrMode, mayBeTurned = false }: { hdrMode?: HdrMode; mayBeTurned?: boolean } = {},
): boolean {
  const [stream] = probe.streams ?? []
  if (!stream) return false
  return (
    (hdrMode ? hasLightOf(hdrMode, stream, mayBeTurned) : hasUsualLight(stream)) &&
    Math.abs(rateOf(probe) - fps) < 1e-6 &&
    Math.abs(Number(stream.start_time)) < 1e-6 &&
    isOneOf(stream.field_order, 'progressive', 'unknown') &&
    isOneOf(stream.sample_aspect_ratio, '1:1', '0:1', 'N/A') &&
    isOneOf(stream.color_range, 'tv', 'unknown') &&
    (mayBeTurned || !stream.tags?.rotate)
  )
}

/** Packets are stored in another order than they are shown in. */
const ORDER_SECONDS = 1

export type Span = readonly [begin: number, end: number]
export type Probe = (source: string, spans: readonly Span[]) => Promise<SourceProbe>

export async function probeSpans(
  source: string,
  spans: readonly Span[],
  signal?: AbortSignal,
): Promise<SourceProbe> {
  const entries = `stream=${FIELDS.join(',')}:stream_tags=rotate:stream_side_data:packet=pts_time,flags`
  const intervals = spans.map(([begin, end]) => `${begin.toFixed(6)}%${(end + ORDER_SECONDS).toFixed(6)}`)
  const options = ['-select_streams', 'V:0', '-show_entries', entries, '-read_intervals', intervals.join(',')]
  return runFfprobe<SourceProbe>([...options, source], { signal })
}

const rateOf = ({ streams: [stream] = [] }: SourceProbe) => {
  const [count = 0, of = 1] = (stream?.r_frame_rate ?? '').split('/').map(Number)
  return count / of
}

export interface SourcePictures {
  fps: number
  width: number
  height: number
  /** Flags of its packets by the places of their pictures; "K" stands for those that need no earlier one. */
  places: ReadonlyMap<number, string>
  /** The place behind which nothing is known. */
  last: number
}

/** The pictures of parts of a source, in seconds; null when they can't go into a film as they are stored. */
export async function storedPictures(
  source: string,
  spans: readonly Span[],
  ask: Probe,
): Promise<SourcePictures | null> {
  return picturesOf(await ask(source, spans))
}

/** Long films are asked about a part at a time, and of one probe. */
const picturesOf = keptFor((probe: SourceProbe): SourcePictures | null => {
  const fps = rateOf(probe)
  const places = isStoredAsShown(probe, fps) ? placesOf(probe, fps) : null
  const { width, height } = probe.streams?.[0] ?? {}
  if (!places || !width || !height) return null
  let last = 0
  for (const place of places.keys()) last = Math.max(last, place)
  return { fps, width, height, places, last }
})

/** Phones come a little early or late with single pictures, by less than anybody could see. */
const MOST_AWAY = 0.2

/** The flags of each picture by its place; null when one lies between two places, or isn't shown. */
function placesOf({ packets = [] }: SourceProbe, fps: number): Map<number, string> | null {
  const places = new Map<number, string>()
  for (const { pts_time, flags = '' } of packets) {
    const place = Number(pts_time) * fps
    if (!(Math.abs(place - Math.round(place)) < MOST_AWAY) || flags.includes('D')) return null
    places.set(Math.round(place), flags)
  }
  return places
}

interface PicturesQuestion extends PartQuestion {
  place: number
  count: number
}

/** Whether a source has these pictures in the light of the film, each at its moment. */
export async function holdsPictures(source: string, { place, count, fps, hdrMode, probe }: PicturesQuestion) {
  const found = await probe(source, [[place / fps, (place + count) / fps]])
  const isShown = isStoredAsShown(found, fps, { hdrMode, mayBeTurned: true })
  const places = isShown ? placesOf(found, fps) : null
  return places !== null && Array.from({ length: count }, (_, i) => places.has(place + i)).every(Boolean)
}

/** So many frames keep a core busy for a few seconds. */
const PART_FRAMES = 150

interface PartQuestion {
  fps: number
  /** Of a film with more light than usual: its sources must be of the same kind. */
  hdrMode?: HdrMode
  probe: Probe
}

/**
 * The parts in which stretches of one source are best made, each from a picture that needs no earlier one. None
 * when the source isn't what it seems, in its colours or in the time of a single picture.
 */
export async function partsOf(
  source: string,
  stretches: readonly PlainStretch[],
  { fps, hdrMode, probe: ask }: PartQuestion,
): Promise<PlainStretch[]> {
  const spans = stretches.map(
    ({ from, to, sourceFrame }): Span => [sourceFrame / fps, (sourceFrame + to - from) / fps],
  )
  const probe = await ask(source, spans)
  const places = isStoredAsShown(probe, fps, { hdrMode }) ? placesOf(probe, fps) : null
  if (!places) return []
  return stretches.flatMap(({ from, to, sourceFrame }) => {
    const end = sourceFrame + to - from
    const edges = [sourceFrame]
    for (let frame = sourceFrame; frame < end; frame++) {
      const flags = places.get(frame)
      if (flags === undefined) return []
      const isWorthIt = frame - edges.at(-1)! >= PART_FRAMES && end - frame >= PART_FRAMES / 2
      if (flags.includes('K') && isWorthIt) edges.push(frame)
    }
    return edges.map((begin, i) => ({
      from: from + begin - sourceFrame,
      to: from + (edges[i + 1] ?? end) - sourceFrame,
      source,
      sourceFrame: begin,
    }))
  })
}
