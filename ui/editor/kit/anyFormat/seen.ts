import { normalizeClipRect } from '@/common/frame'
import { clipShapeSize, resolveGraphicComp } from '@/common/graphics'
import { layOut, matrixOf, onFrame, pictureAt, throughMatrix } from '@/common/layout'
import { canvasOf, type EditorState, type Point, type TimelineTrack } from '@/common/project'
import { type ActiveClip, visibleClipsAt } from '@/common/timeline'
import { titleHeight, titleWidth } from '@/common/titles'

/** How large a clip is drawn before it is moved anywhere. */
function boxOf(clip: ActiveClip) {
  const side = Number(clip.props?.fontSize ?? 64)
  const still = { ...clip, keyframes: {}, props: { ...clip.props, scale: 100 } }
  if (clip.type === 'text') return { w: titleWidth(still), h: titleHeight(still) }
  if (clip.type === 'shape') return clipShapeSize(clip)
  const comp = resolveGraphicComp(clip)?.comp
  return comp ? { w: comp.width, h: comp.height } : { w: side, h: side }
}

/** Where each clip of a film is seen at some moments, in pixels: the corners of what is drawn, and the box that limits it. */
export function seenIn(state: EditorState): Map<string, number[]> {
  const frame = canvasOf(state)
  const places = new Map<string, number[]>()
  const mediaById = new Map(state.media.map((item) => [item.id, item]))
  /** `around` leads from a place in a composition to where that is seen. */
  const look = (
    clips: readonly ActiveClip[],
    time: number,
    tracks: TimelineTrack[],
    around = (at: Point) => at,
  ) => {
    for (const clip of clips) {
      const scene = { ...frame, time, fps: state.fps, clips, tracks }
      const picture = clip.mediaItem || clip.type === 'precomp' ? pictureAt(clip, scene) : null
      const own = boxOf(clip)
      const matrix = picture?.matrix ?? onFrame(clip, scene, matrixOf(layOut(clip, scene).steps, scene))
      const { x0, y0, x1, y1 } = picture?.seen ?? {
        x0: -own.w / 2,
        y0: -own.h / 2,
        x1: own.w / 2,
        y1: own.h / 2,
      }
      const at = (x: number, y: number) => around(throughMatrix(matrix, { x, y }))
      const corners = [at(x0, y0), at(x1, y0), at(x1, y1), at(x0, y1)].flatMap(({ x, y }) => [x, y])
      const add = (name: string, more: number[]) => places.set(name, [...(places.get(name) ?? []), ...more])
      add(clip.id, corners)
      const box = normalizeClipRect(clip.props?.clipRect)
      if (box) {
        const pixels = (x: number, y: number) => ({
          x: (x / 100 - 0.5) * frame.width,
          y: (y / 100 - 0.5) * frame.height,
        })
        const ends = [pixels(box.x, box.y), pixels(box.x + box.w, box.y + box.h)].map(around)
        add(
          `box of ${clip.id}`,
          ends.flatMap(({ x, y }) => [x, y]),
        )
      }
      const within = state.compositions.find(({ id }) => id === clip.compositionId)?.tracks ?? []
      for (const { clips, time } of clip.nested ?? [])
        look(clips, time, within, ({ x, y }) => at(x / frame.width + 0.5, y / frame.height + 0.5))
    }
  }
  for (const time of [0.5, 1.4, 3.5, 6])
    look(visibleClipsAt({ ...state, mediaById }, time), time, state.tracks)
  return places
}

/** Canvas pixels that nobody sees. */
const UNSEEN = 0.5

export const areSeenAlike = (one: readonly number[] = [], other: readonly number[] = []): boolean =>
  one.length === other.length && one.every((value, i) => Math.abs(value - other[i]!) < UNSEEN)
