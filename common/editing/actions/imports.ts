/*
 * Turns imported picture layers and template clips into timeline clips, each on a new video track
 * of its own. Both imports build a list of names and clips and pass it to addLayers, which adds
 * the tracks first and then selects the clips by their ids. That is why every clip needs its id
 * before it gets there. The template import also appends the exposed properties to those the
 * project already has.
 */
import { generateId } from '@/common/basics'
import {
  type EditorState,
  type EssentialGraphic,
  inOnePlace,
  type TimelineClip,
  wholeSource,
} from '@/common/project'
import { coverClips } from '../ops/find'
import { step } from '../reducer/definition'
import { newTrack } from './clips'
import { selectIds } from './selection'
import { addTracks } from './tracks'

/**
 * Length in seconds that every picture layer gets.
 */
const IMPORT_SECONDS = 5

/** Adds layers as tracks of their own on top, in the order given, and selects their clips. */
function addLayers(state: EditorState, layers: { name: string; clip: TimelineClip }[]): EditorState {
  // Nothing to add gives back the same state, with the selection untouched.
  if (!layers.length) return state
  const tracks = layers.map(({ name, clip }) => ({
    ...newTrack('video', name),
    clips: [inOnePlace(clip)],
  }))
  return coverClips(
    selectIds(
      addTracks(state, tracks),
      layers.map(({ clip }) => clip.id),
    ),
  )
}

interface PsdLayer {
  name: string
  /** The picture's entry in the project's media, when it has one. */
  mediaId?: string
  dataUrl: string
  x: number
  y: number
  width: number
  height: number
  opacity?: number
  blendMode?: string
  visible?: boolean
}

interface ImportPsd {
  layers: PsdLayer[]
  time?: number
  compositionWidth: number
  compositionHeight: number
}

/** Every layer keeps its place and size within the picture, which is fitted into the canvas. */
function importPsd(
  state: EditorState,
  { layers, time = state.playheadPosition, compositionWidth, compositionHeight }: ImportPsd,
): EditorState {
  // A missing size, or one of 0, counts as 1920 × 1080.
  const width = compositionWidth || 1920
  const height = compositionHeight || 1080
  // In a picture of 1920 × 1080, a layer of 960 × 540 at x 0, y 0 would have to grow by fit = 2 to
  // fill it, so its scale is 100 / 2 = 50. The position is the distance between the two centres: 0
  // + 480 - 960 = -480 across and 0 + 270 - 540 = -270 down.
  return addLayers(
    state,
    layers.map((layer) => {
      // A picture fills the canvas at 100 %, so its own size is a share of that.
      const fit = Math.min(width / layer.width, height / layer.height)
      return {
        name: layer.name,
        clip: {
          id: generateId('psd'),
          type: 'image',
          title: layer.name,
          url: layer.dataUrl,
          ...(layer.mediaId && { mediaId: layer.mediaId }),
          start: time,
          ...wholeSource(IMPORT_SECONDS),
          disabled: layer.visible === false,
          blendMode: layer.blendMode ?? 'normal',
          props: {
            opacity: layer.opacity ?? 100,
            scale: 100 / fit,
            volume: 0,
            posX: layer.x + layer.width / 2 - width / 2,
            posY: layer.y + layer.height / 2 - height / 2,
          },
          keyframes: {},
        },
      }
    }),
  )
}

interface ImportTemplate {
  clips: TimelineClip[]
  exposedProperties?: Partial<EssentialGraphic>[]
  trackId?: string
  startTime?: number
}

function importTemplate(state: EditorState, { clips, exposedProperties }: ImportTemplate): EditorState {
  if (!clips?.length) return state
  const layered = addLayers(
    state,
    clips.map((clip) => ({
      name: clip.title || 'Vorlage',
      clip: { ...clip, id: clip.id || generateId('clip') },
    })),
  )
  // The defaults stand before the spread, so what the template brings along wins over them. The id
  // stands after it and is new on every import.
  const exposed = (exposedProperties ?? []).map((property) => ({
    clipId: clips[0]!.id,
    propertyPath: '',
    label: '',
    type: 'text',
    ...property,
    id: generateId('graphic'),
  }))
  return { ...layered, essentialGraphics: [...(state.essentialGraphics ?? []), ...exposed] }
}

export const importActions = {
  IMPORT_PSD_LAYERS: step(importPsd, 'Ebenen importieren'),
  IMPORT_MOGRT: step(importTemplate, 'Grafikvorlage importieren'),
}
