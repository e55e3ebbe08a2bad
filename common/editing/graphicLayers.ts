import { generateId } from '@/common/basics'
import type { Size } from '@/common/geometry'
import {
  asGraphicDocument,
  graphicAsClips,
  graphicCanvasOf,
  graphicTrackInsertIndex,
  type SavedGraphic,
  withGround,
} from '@/common/graphics'
import { canvasOf, clipProperty, type EditorState, emptyTrack, type TimelineClip } from '@/common/project'
import { changed, numberOf } from './ops/spreadPlace'
import { actionWith, type EditorAction } from './reducer/table'

interface LayerPlan {
  /** Empty for a graphic without shapes, texts and areas. */
  actions: EditorAction[]
  clipIds: string[]
  /** How many clips of other kinds were left out. */
  skipped: number
  duration: number
  lostFeatures: string[]
}

const PLACES = ['posX', 'posY']
const SIZES = ['scale', 'scaleX', 'scaleY']
/** These fill the canvas whatever its size. */
const FILLS_CANVAS = ['solid']

const hasOwnPlace = (clip: TimelineClip) =>
  [...PLACES, ...SIZES, 'rotation'].some(
    (key) => clip.keyframes?.[key]?.length || numberOf(clip, key) !== clipProperty(key)!.initial,
  )

/** An area that is a part of the picture keeps its shape where the canvas has another. */
function areaOf(clip: TimelineClip, { width, height }: Size): TimelineClip {
  const { solidColor, scale = 100, ...props } = clip.props ?? {}
  const { scale: growing, ...keyframes } = clip.keyframes ?? {}
  return {
    ...clip,
    type: 'shape',
    props: {
      ...props,
      shape: { shapeType: 'rectangle', width, height, roundness: 0 },
      fill: { type: 'solid', color: solidColor, opacity: 100 },
      scaleX: scale,
      scaleY: scale,
    },
    keyframes: { ...keyframes, ...(growing && { scaleX: growing, scaleY: growing }) },
  }
}

export function resizedClip(made: TimelineClip, own: Size, canvas: Size): TimelineClip {
  const [across, down] = [canvas.width / own.width, canvas.height / own.height]
  const factor = Math.min(across, down)
  const isArea = made.type === 'solid' && Math.abs(across / down - 1) > 1e-3 && hasOwnPlace(made)
  const clip = isArea ? areaOf(made, own) : made
  if (factor === 1) return clip
  const sizes = clip.type === 'shape' ? ['scaleX', 'scaleY'] : ['scale']
  const keys = FILLS_CANVAS.includes(clip.type) ? PLACES : [...PLACES, ...sizes]
  return keys.reduce((next, key) => changed(next, key, (value) => value * factor), clip)
}

const OWN_KINDS = ['shape', 'text', 'solid']

/** A graphic's layers, one for each track; older projects keep them as clips already. */
function tracksOf(saved: SavedGraphic): {
  tracks: { name: string; clips: TimelineClip[] }[]
  canvas: Size
  skipped: number
  lost: string[]
} {
  const doc = asGraphicDocument(saved.graphicDocument)
  const layers = doc && graphicAsClips(withGround(doc))
  if (layers) {
    const tracks = layers.clips.map((clip) => ({ name: clip.title || 'Ebene', clips: [clip] }))
    return { tracks, canvas: layers.canvas, skipped: 0, lost: layers.lostFeatures }
  }
  const tracks = (saved.tracks ?? []).filter(({ clips }) => clips?.length)
  const isOwn = ({ type }: TimelineClip) => OWN_KINDS.includes(type)
  return {
    tracks: tracks
      .map(({ name, clips }) => ({ name: name || 'Ebene', clips: clips.filter(isOwn) }))
      .filter(({ clips }) => clips.length > 0),
    canvas: graphicCanvasOf(saved),
    skipped: tracks.flatMap(({ clips }) => clips).filter((clip) => !isOwn(clip)).length,
    lost: [],
  }
}

/** What lays the shapes, texts and areas of a graphic on tracks of their own, below captions and titles; for one step of the history. */
export function buildInsertGraphicActions(
  saved: SavedGraphic,
  film: Pick<EditorState, 'tracks' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>,
  { start, name = 'Grafik' }: { start: number; name?: string },
): LayerPlan {
  const { tracks, canvas: own, skipped, lost } = tracksOf(saved)
  const [canvas, first] = [canvasOf(film), graphicTrackInsertIndex(film.tracks)]
  const clipIds: string[] = []
  let end = start
  const actions = tracks.map(({ name: trackName, clips }, index) => {
    const placed = clips.map((clip) => {
      const id = generateId(`${clip.type}_clip`)
      clipIds.push(id)
      end = Math.max(end, start + clip.start + clip.duration)
      return { ...resizedClip(structuredClone(clip), own, canvas), id, start: start + clip.start }
    })
    const track = {
      ...emptyTrack({ id: generateId('track_video'), name: `${name}: ${trackName}`, type: 'video' }),
      clips: placed,
    }
    return actionWith('ADD_TRACK', { track, position: first + index })
  })
  return { actions, clipIds, skipped, duration: end - start, lostFeatures: lost }
}
