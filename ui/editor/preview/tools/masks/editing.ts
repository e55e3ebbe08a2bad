import { actionWith, type EditorAction } from '@/common/editing'
import { nextNumbered } from '@/common/names'
import type { BezierMask, MaskVertex, TimelineClip } from '@/common/project'
import { createStore } from '@/common/store'

interface MaskEditing {
  clipId: string | null
  maskId: string | null
  /** −1 without one. */
  vertexIndex: number
  /** The pen follows the hand instead of setting points. */
  isFreehand: boolean
}

const NOTHING: MaskEditing = { clipId: null, maskId: null, vertexIndex: -1, isFreehand: false }

/** The mask that inspector and picture work on together. */
export const maskEditing = createStore<MaskEditing>(NOTHING)

export const editMask = (clipId: string, maskId: string | null) =>
  maskEditing.set({ ...NOTHING, clipId: maskId && clipId, maskId })

export const selectMaskVertex = (vertexIndex: number) =>
  maskEditing.set((editing) => (editing.vertexIndex === vertexIndex ? editing : { ...editing, vertexIndex }))

/** The pen sets points again for whoever takes it up next. */
export const setPoints = () =>
  maskEditing.set((editing) => (editing.isFreehand ? { ...editing, isFreehand: false } : editing))

/** Stores an outline: where the path is keyed, as it is at the playhead. */
export const outlineEdit = (
  clip: Pick<TimelineClip, 'id'>,
  mask: BezierMask,
  vertices: MaskVertex[],
  clipTime: number,
): EditorAction =>
  mask.keyframes?.vertices?.length
    ? actionWith('SET_BEZIER_MASK_KEYFRAME', { clipId: clip.id, maskId: mask.id, time: clipTime, vertices })
    : { type: 'UPDATE_BEZIER_MASK', payload: { clipId: clip.id, maskId: mask.id, updates: { vertices } } }

/** A point's softness in all outlines of as many points: a mask that follows something has one for each picture. */
export function withFeather(mask: BezierMask, count: number, index: number, feather?: number) {
  const soften = <Outline extends Pick<BezierMask, 'vertices'>>(one: Outline): Outline => {
    const vertices = one.vertices.map((vertex, at) => (at === index ? { ...vertex, feather } : vertex))
    return vertices.length === count ? { ...one, vertices } : one
  }
  return { vertices: soften(mask).vertices, keyframes: { vertices: mask.keyframes?.vertices?.map(soften) } }
}

export const newMask = (clip: Pick<TimelineClip, 'bezierMasks'>, vertices: MaskVertex[]): BezierMask => ({
  id: `mask-${Date.now()}`,
  name: nextNumbered('Maske', clip.bezierMasks ?? []),
  vertices,
  closed: true,
  mode: 'add',
  opacity: 100,
  feather: 0,
  expansion: 0,
  inverted: false,
  locked: false,
})
