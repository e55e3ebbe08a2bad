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

/** Changes all outlines of as many points: a mask that follows something has one for each picture. */
export function inAllOutlines(mask: BezierMask, count: number, change: (all: MaskVertex[]) => MaskVertex[]) {
  const changed = <Outline extends Pick<BezierMask, 'vertices'>>(one: Outline): Outline =>
    one.vertices.length === count ? { ...one, vertices: change(one.vertices) } : one
  return { vertices: changed(mask).vertices, keyframes: { vertices: mask.keyframes?.vertices?.map(changed) } }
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
