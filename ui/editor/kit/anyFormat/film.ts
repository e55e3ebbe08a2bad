// Films by chance, with all kinds of clips where people put them.
import { type Chance, chance } from '@/common/editing/anyEdit/testing'
import { clip, project, run, track } from '@/common/editing/testing'
import type { Size } from '@/common/geometry'
import { buildGraphicClip } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { drawnPicture, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import {
  type ClipProps,
  canvasOf,
  clipEnd,
  type EditorState,
  type KeyframeMap,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { planPin, RESPONSIVE_PINS } from '../responsivePins'

const SIZES = { wide: [1920, 1080], upright: [1080, 1920], square: [1500, 1500], old: [1440, 1080] } as const
const MEDIA = Object.entries(SIZES).map(
  ([id, [width, height]]): MediaItem => ({ id, name: id, type: 'image', width, height }),
)
const FRAME = { width: 1920, height: 1080 }
const { doc } = new Desk()
  .run('comp.settings', { background: 'transparent' })
  .run('layer.new.shape', { shape: { type: 'rect' }, size: [500, 300], position: [900, 500] })

const rectangle = (width: number, height: number) => ({ shape: { shapeType: 'rectangle', width, height } })
const way = (name: string, duration: number, values: number[]): KeyframeMap => ({
  [name]: values.map((value, i) => ({ id: `${i}`, time: i * duration, value, easing: 'linear' })),
})

/** A part of the frame for a picture, as the inspector gives it. */
export const halfOf = (by: Chance, medium: Size, frame: Size, rotation = 0): ClipProps => ({
  clipRect: undefined,
  responsive: undefined,
  cropTop: 0,
  cropRight: 0,
  cropBottom: 0,
  cropLeft: 0,
  ...splitLayoutProps(by.one(SPLIT_LAYOUTS.slice(1)), frame, drawnPicture({}, medium, frame), rotation),
})

/** How somebody lays a picture that is all of the film there. */
const lying = (by: Chance, { width, height }: MediaItem): ClipProps =>
  by.one<() => ClipProps>([
    () => ({}),
    () => ({}),
    () => ({ fitMode: 'cover', fitX: by.one([50, 20]) }),
    () => ({ scale: 100 + by.below(200), posX: by.below(300), posY: by.below(200) }),
    () => ({ cropLeft: by.below(30), cropBottom: by.below(30) }),
    () => ({ rotation: by.one([90, 180, 2]) }),
    () => halfOf(by, { width: width!, height: height! }, FRAME),
  ])()

type Thing = Partial<TimelineClip>
const place = (by: Chance) => ({ posX: by.below(1500) - 750, posY: by.below(800) - 400 })

/** What lies over the pictures. */
const THINGS: readonly ((by: Chance) => Thing | Thing[])[] = [
  (by) => ({ type: 'sticker', props: { ...place(by), fontSize: 80, scale: 50 + by.below(100) } }),
  (by) => ({ type: 'shape', props: { ...place(by), shape: { shapeType: 'arrow', width: 300, height: 80 } } }),
  (by) => ({ type: 'shape', props: { ...rectangle(1920, 130), posY: by.one([-475, 300, 475]) } }),
  () => ({ type: 'shape', props: rectangle(1920, 1080) }),
  (by) => ({ type: 'solid', props: { ...place(by), scale: 20 } }),
  (by) => ({ type: '3dModel', props: { ...place(by), scale: 60 } }),
  (by) => ({ type: 'text', props: { ...place(by), text: 'Anna Müller', fontSize: 60 } }),
  (by) => ({
    type: 'text',
    props: { text: 'Ein Sommer am Meer, mit allen, die da waren', fontSize: 50 + by.below(60) },
  }),
  (by) => {
    const { posX, posY } = place(by)
    const plate = { type: 'shape' as const, props: { ...rectangle(500, 100), posX, posY } }
    return [{ type: 'text', props: { text: 'Anna', fontSize: 60, posX, posY } }, plate]
  },
  (by) => ({ type: 'image', mediaId: by.one(MEDIA).id, props: { ...place(by), scale: 20 + by.below(25) } }),
  (by) => {
    const clipRect = { x: 65, y: 60, w: 30, h: 30, r: 2 }
    return {
      type: 'image',
      mediaId: 'wide',
      props: { posX: 576, posY: 270, scale: 30 + by.below(5), clipRect },
    }
  },
  (by) => ({
    ...buildGraphicClip({ doc, canvas: FRAME })!,
    props: by.one([{}, { ...place(by), scale: 50 }]),
  }),
  () => ({
    type: 'text',
    isCaption: true,
    captionData: { words: [] } as never,
    props: {
      text: 'Ja.',
      responsive: { anchorX: 'center', anchorY: 'bottom', marginY: 14 },
      textBoxWidth: 1501,
    },
  }),
]

/** One timeline: pictures one after the other, and more and more that lies over them. */
export function anyFilm(by: Chance): EditorState {
  const starts = by.one([[0], [0, 4], [0, 2, 5]])
  const pictures = starts.map((start, i) => {
    const medium = by.one(MEDIA)
    const duration = (starts[i + 1] ?? 8) - start
    const keyframes = by.below(5) ? {} : way('scale', duration, [100, 130])
    return clip(`p${i}`, start, duration, {
      type: 'image',
      mediaId: medium.id,
      props: lying(by, medium),
      keyframes,
    })
  })
  const tracks = [track('v', pictures)]
  for (let i = 0; i < 1 + by.below(4); i++)
    for (const [j, thing] of [by.one(THINGS)(by)].flat().toReversed().entries()) {
      const [start, duration] = [by.one([0, 1, 3]), by.one([1, 3, 5])]
      const { posX = 0 } = thing.props ?? {}
      const keyframes = by.below(6) || thing.captionData ? {} : way('posX', 1, [posX - 1500, posX])
      tracks.unshift(
        track(`t${i}${j}`, [clip(`t${i}${j}`, start, duration, { mediaId: null, keyframes, ...thing })]),
      )
    }
  const film = project(tracks, { media: MEDIA, projectDuration: 8 })
  return tied(film, by)
}

/** Some things follow others, or are held at a place of the frame. */
function tied(film: EditorState, by: Chance): EditorState {
  const over = film.tracks.slice(0, -1).flatMap(({ clips }) => clips)
  const free = over.filter((one) => !one.captionData && !one.props?.clipRect)
  if (by.below(3) || free.length < 2) return film
  const one = by.one(free)
  if (by.below(2)) {
    const isThere = ({ start, duration }: TimelineClip) =>
      start <= one.start && clipEnd(one) <= start + duration
    const leader = free.find((other) => other !== one && isThere(other))
    if (!leader) return film
    return run(film, { type: 'SET_PARENT_CLIP', payload: { clipId: one.id, parentClipId: leader.id } })
  }
  const medium = film.media.find(({ id }) => id === one.mediaId)
  return run(film, ...planPin(one, by.one(RESPONSIVE_PINS), null, canvasOf(film), one.start, medium))
}

export { type Chance, chance }
