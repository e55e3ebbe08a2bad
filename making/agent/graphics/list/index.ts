/*
 * Builds plain summaries of what is on screen, one for a graphic composition and one for shapes
 * that lie directly on the timeline. Both only read the state they are given and leave the details
 * of single layers and shape clips to other describers.
 */
import { hundredths } from '@/common/basics'
import { allClips } from '@/common/editing'
import { findComp, type GraphicDocument, normalizeMotionBlur } from '@/common/graphics'
import { canvasOf, clipEnd, type EditorState, type MediaItem } from '@/common/project'
import { ticksToSeconds } from '@/common/time'
import { describeShapeClip } from '../../shapes/change'
import { describeGraphicLayer } from './layer'

/** A composition with all its layers, the topmost first. */
export function describeGraphicComp(
  doc: GraphicDocument,
  compId: string,
  t: number,
  media: readonly MediaItem[],
) {
  // The id must belong to a composition of the document; there is no fallback for an unknown one.
  const comp = findComp(doc, compId)!
  const { width, height, fps, duration, background, motionBlur } = comp
  return {
    comp: {
      id: compId,
      name: doc.items.find(({ id }) => id === compId)?.name,
      width,
      height,
      fps: hundredths(fps.num / fps.den),
      duration: hundredths(ticksToSeconds(duration)),
      background,
      motionBlur: normalizeMotionBlur(motionBlur),
    },
    ...(doc.items.length > 1 && { comps: doc.items.map(({ id, name }) => ({ id, name })) }),
    layers: comp.layers.map((layer) => describeGraphicLayer(comp, layer, t, media)),
  }
}

export function describeTimelineShapes(state: EditorState) {
  const canvas = canvasOf(state)
  const others = allClips(state.tracks).filter(({ type }) => type !== 'shape')
  // The length is the end of the last clip but at least 5, which also covers a timeline without
  // clips.
  return {
    canvas,
    length: Math.max(5, ...state.tracks.flatMap(({ clips }) => clips.map(clipEnd))),
    background: state.canvasSettings?.backgroundColor ?? '#000000',
    shapes: state.tracks.flatMap(({ hidden, clips }) => {
      const shapes = clips.filter(({ type }) => type === 'shape')
      // A shape counts as hidden if its whole track is hidden or the clip itself is disabled.
      return shapes.map((clip) => ({ ...describeShapeClip(clip, canvas), hidden: hidden || clip.disabled }))
    }),
    otherClips: others.map(({ id, type, title }) => ({ id, type, title: title ?? null })),
  }
}
