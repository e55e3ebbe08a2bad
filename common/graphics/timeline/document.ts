/*
 * Builds a graphic document from the tracks of a timeline. Clips of drawn tracks are converted by
 * type, or through the nested callback where the type has no converter of its own. A resulting
 * layer then gets its time span, blend mode and switches from the clip and its track, and a clip
 * without one is reported as skipped. Compositions that nested clips bring along are gathered
 * during this walk and placed behind the main one, so the document is put together last.
 */
import { isNumber } from '@/common/basics'
import { type ClipType, clipIs, isDrawn, type TimelineClip, type TimelineTrack } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import type { TextMeasurer } from '../layout/types'
import { BLEND_MODES, type BlendMode } from '../model/blendModes'
import { createGraphicDocument } from '../model/document'
import type { FrameRate, GraphicComp, GraphicDocument, GraphicLayer } from '../model/types'
import type { Conversion } from './layer'
import { precompLayerOf } from './precompLayer'
import { shapeLayerOf } from './shapeLayer'
import { solidLayerOf, textLayerOf } from './textLayer'
import { clipWarnings } from './warnings'

/**
 * A type with an entry here never reaches the nested callback, even when its converter gives null.
 */
const LAYERS: Partial<Record<ClipType, (conversion: Conversion) => GraphicLayer | null>> = {
  shape: shapeLayerOf,
  text: textLayerOf,
  solid: solidLayerOf,
}

const isConvertible = (clip: TimelineClip) => clipIs(clip, 'layer')

const drawnTracks = (tracks: readonly TimelineTrack[] | null | undefined) =>
  (tracks ?? []).filter((track) => track && isDrawn(track))

/** Rates of broadcasting lie a thousandth below a whole one. */
const BROADCAST = [24, 30, 48, 60, 120]

/**
 * Anything but a positive number counts as 30. A rate of 29.97 becomes 30000/1001, 25 becomes 25/1
 * and 12.5 becomes 12500/1000.
 */
export function fpsToRational(fps: unknown): FrameRate {
  const rate = isNumber(fps) && fps > 0 ? fps : 30
  // The tolerance must stay below 0.024, the gap between 24 and 23.976, or whole rates would be
  // taken for broadcast ones.
  const whole = BROADCAST.find((n) => Math.abs(rate - (n * 1000) / 1001) < 0.01)
  if (whole) return { num: whole * 1000, den: 1001 }
  return Number.isInteger(rate) ? { num: rate, den: 1 } : { num: Math.round(rate * 1000), den: 1000 }
}

/** Whether a timeline holds anything that a graphic could hold too. */
export const hasGraphicConvertibleClips = (tracks: readonly TimelineTrack[] | null | undefined): boolean =>
  drawnTracks(tracks).some(({ clips }) => clips?.some(isConvertible))

const named = (name: string, warnings: readonly string[]) =>
  warnings.map((warning) => `Ebene „${name}“: ${warning}`)

/**
 * Timeline names have hyphens and are turned to camel case, "color-dodge" to "colorDodge"; a name
 * not found in BLEND_MODES becomes "normal".
 */
function blendModeOf({ blendMode }: TimelineClip): BlendMode {
  const id = (blendMode || 'normal').replace(/-(\w)/g, (_, letter) => letter.toUpperCase())
  return BLEND_MODES.find((mode) => mode.id === id)?.id ?? 'normal'
}

/**
 * Stretch is the inverse of speed in percent: a rate of 2 gives 50, a rate of 3 gives 33.333333333
 * after rounding to nine places. Null means that the layer gets no stretch.
 */
function stretchOf({ speed }: TimelineClip): number | null {
  const { mode = 'standard', rate } = speed ?? {}
  return mode === 'standard' && isNumber(rate) && rate > 0 && rate !== 1
    ? Math.round((100 / rate) * 1e9) / 1e9
    : null
}

/**
 * Overwrites what the converter set for these fields, but keeps its other switches. A hidden
 * track, a disabled clip or a guide layer each suffice to make the layer invisible.
 */
function timed(layer: GraphicLayer, clip: TimelineClip, track: TimelineTrack): GraphicLayer {
  const start = secondsToTicks(clip.start || 0)
  const stretch = stretchOf(clip)
  return {
    ...layer,
    inPoint: start,
    outPoint: start + secondsToTicks(clip.duration || 0),
    startTime: start,
    blendMode: blendModeOf(clip),
    switches: {
      ...layer.switches,
      visible: !track.hidden && !clip.disabled && !clip.guideLayer,
      solo: Boolean(track.solo),
      locked: Boolean(track.locked),
    },
    ...(stretch !== null && { stretch }),
  }
}

interface GraphicConversion {
  doc: GraphicDocument
  /** Clips that became no layer. */
  skipped: string[]
  warnings: string[]
}

/** What a clip shows that is a composition of its own. */
type NestedGraphic = (clip: TimelineClip) => GraphicDocument | null

const EMPTY_SECONDS = 5

/** The drawn clips of a timeline as layers of a new graphic; the timeline stays as it is. */
export function graphicDocumentFromTracks(
  tracks: readonly TimelineTrack[] | null | undefined,
  canvas: { width: number; height: number; backgroundColor?: string },
  fps: unknown,
  duration?: unknown,
  nested: NestedGraphic = () => null,
  measurer?: TextMeasurer,
): GraphicConversion {
  // Tracks that aren't drawn count too, so the document can be longer than its last layer.
  const ends = (tracks ?? []).flatMap((track) =>
    (track?.clips ?? []).map((clip) => (isNumber(clip.start) ? clip.start + (clip.duration || 0) : 0)),
  )
  const given = isNumber(duration) && duration > 0 ? duration : 0
  // The given duration is only a minimum: 3 seconds with a clip that ends at 8 make 8. The
  // fallback applies when everything comes to zero.
  const seconds = ends.reduce((most, end) => Math.max(most, end), given) || EMPTY_SECONDS
  const doc = createGraphicDocument({
    width: canvas.width,
    height: canvas.height,
    fps: fpsToRational(fps),
    duration: secondsToTicks(seconds),
    background: canvas.backgroundColor || '#000000',
  })
  const [item] = doc.items
  const { comp } = item!
  const skipped: string[] = []
  const warnings: string[] = []
  const inner: GraphicComp[] = []
  const layerOf = (conversion: Conversion): GraphicLayer | null => {
    const known = LAYERS[conversion.clip.type]
    if (known) return known(conversion)
    const found = nested(conversion.clip)
    const made = found && precompLayerOf(conversion, found)
    if (made) inner.push(...made.items)
    return made?.layer ?? null
  }
  const layers = drawnTracks(tracks).flatMap((track) => {
    // Turns percent into a share, so a missing gauge lets everything through and 50 gives 0.5.
    const gauge = (track.gauge ?? 100) / 100
    // Sorted by start and reversed after conversion, so the later clip of a track comes first in
    // the layers, while skipped and warnings keep the order of time.
    const clips = (track.clips ?? []).toSorted((a, b) => (a.start || 0) - (b.start || 0))
    return clips
      .flatMap((clip) => {
        // The copy makes sure of a start, which the converters use to place their keys, and leaves
        // the timeline's clip alone.
        const layer = layerOf({ clip: { ...clip, start: clip.start || 0 }, comp, gauge, measurer })
        if (!layer) {
          skipped.push(String(clip.id))
          return []
        }
        warnings.push(...named(layer.name, clipWarnings(clip)))
        // A nested composition keeps the start time its own converter gave it, so this has to be
        // spread after timed.
        return {
          ...timed(layer, clip, track),
          ...(layer.kind === 'precomp' && { startTime: layer.startTime }),
        }
      })
      .toReversed()
  })
  return { doc: { ...doc, items: [{ ...item!, comp: { ...comp, layers } }, ...inner] }, skipped, warnings }
}
