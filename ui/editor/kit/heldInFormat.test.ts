import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import type { ResponsivePlacement } from '@/common/frame'
import { ASPECT_RATIOS } from '@/common/geometry'
import {
  type ClipProps,
  type ClipType,
  emptyTrack,
  findClip,
  type KeyframeMap,
  type TimelineClip,
} from '@/common/project'
import { titleWidth } from '@/common/titles'
import { changeFormat, takeFormat } from './format'
import { planPin, RESPONSIVE_PINS } from './responsivePins'

const wide = { width: 1920, height: 1080 }
const corner = RESPONSIVE_PINS.find(({ pin }) => pin === 'bottomLeft')!
const NAME = { text: 'x'.repeat(16), fontSize: 60 }
const LONG = 'xxx '.repeat(40).trim()

/** Something that a person holds “Unten links”, as large as it is drawn. */
function held(type: ClipType, props: ClipProps, [width, height]: [number, number]) {
  const clip: TimelineClip = {
    id: 'c',
    type,
    start: 0,
    duration: 5,
    props,
    ...(type === 'image' && { mediaId: 'm' }),
  }
  const tracks = [{ ...emptyTrack({ id: 't', name: 'T', type: 'video' }), clips: [clip] }]
  const media = [{ id: 'm', name: 'Foto', type: 'image' as const, width: 1080, height: 1920 }]
  const history = createEditorHistory({ ...createEditorHistory().getState(), tracks, media })
  history.apply(planPin(clip, corner, { width, height }, wide, 1))
  const now = () => findClip(history.getState().tracks, 'c')!.clip
  const write = (text: string) =>
    history.dispatch({
      type: 'UPDATE_CLIP_PROPS',
      payload: { clipId: 'c', props: { text } },
    })
  const placement = () => now().props!.responsive as Required<ResponsivePlacement>
  return { history, now, write, placement }
}

test.each<[string, ClipType, ClipProps, [number, number]]>([
  ['a name', 'text', NAME, [528, 72]],
  ['a bar', 'shape', { shape: { shapeType: 'rectangle', width: 600, height: 120 } }, [600, 120]],
  ['a large emoji', 'sticker', { emoji: '🎂', fontSize: 300 }, [300, 300]],
  ['a photo of a person', 'image', { scale: 40 }, [243, 432]],
])(
  '%s that is held at a corner has as much room there in an upright film, and in the wide one again',
  (_, type, props, size) => {
    const { history, placement } = held(type, props, size)
    const before = placement()
    for (const [id, width, height] of [
      ['9:16', 1080, 1920],
      ['16:9', 1920, 1080],
    ] as const) {
      changeFormat(history as never, ASPECT_RATIOS.find((ratio) => ratio.id === id)!)
      const { marginX, marginY } = placement()
      // A photo is as large as the frame lets it be.
      const larger = type === 'image' && id === '9:16' ? 16 / 9 : 1
      const free = [marginX * width, marginY * height].map((at, i) => at / 100 - (larger * size[i]!) / 2)
      expect(free[0]! / width).toBeCloseTo(0.05, 1)
      expect(free[1]! / height).toBeCloseTo(0.05, 1)
    }
    expect(placement().marginX).toBeCloseTo(before.marginX, 1)
    expect(placement().marginY).toBeCloseTo(before.marginY, 1)
  },
)

test.each<[string, ClipProps]>([
  ['whose lines break at the frame', {}],
  ['with lines that break by themselves', { textFit: { autoWrap: true } }],
])('a held title %s stands higher with more words, and in its corner again with few', (_, more) => {
  const { history, write, placement } = held('text', { ...NAME, ...more }, [528, 72])
  const before = placement()
  write(LONG)
  const long = placement()
  expect(long.marginX).toBe(50)
  expect(long.marginY).toBeGreaterThan(before.marginY + 5)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '9:16')!)
  // It has about twice as many lines there.
  expect((placement().marginY - 5) * 1920).toBeGreaterThan(1.5 * (long.marginY - 5) * 1080)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '16:9')!)
  write(NAME.text)
  expect(Math.abs(placement().marginX - before.marginX)).toBeLessThan(1)
  expect(Math.abs(placement().marginY - before.marginY)).toBeLessThan(1)
})

test('a name at a distance that people have set is whole in an upright film, and at that distance again in the wide one', () => {
  const { history, now, placement } = held('text', NAME, [528, 72])
  const responsive = { ...placement(), marginX: 16, isFitted: false }
  history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: now().id, props: { responsive } } })
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '9:16')!)
  expect((placement().marginX * 1080) / 100).toBeGreaterThan(264)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '16:9')!)
  expect(placement().marginX).toBeCloseTo(16, 1)
})

test('of a photo that reaches over the side of the frame, the same part is seen in an upright film', () => {
  const { history, now, placement } = held('image', {}, [608, 1080])
  const responsive = { ...placement(), marginX: 10, isFitted: false }
  history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: now().id, props: { responsive } } })
  const cutOff = (width: number, frame: number) => 0.5 - (placement().marginX * frame) / 100 / width
  const before = cutOff(607.5, 1920)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '9:16')!)
  expect(cutOff(1080, 1080)).toBeCloseTo(before, 2)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '16:9')!)
  expect(placement().marginX).toBeCloseTo(10, 1)
})

test.each<[string, KeyframeMap]>([
  ['grows', { scale: [90, 100].map((value, time) => ({ time, value })) }],
  ['rises', { posY: [100, 0].map((value, time) => ({ time, value })) }],
])('a held title that %s on its way is whole in an upright film, too', (_, keyframes) => {
  const { history, now } = held('text', { ...NAME, text: 'xxx '.repeat(12).trim() }, [1400, 72])
  for (const [property, list] of Object.entries(keyframes))
    history.dispatch({ type: 'SET_KEYFRAMES', payload: { clipId: 'c', property, keyframes: list! } })
  const wide = titleWidth(now())
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '9:16')!)
  expect(titleWidth(now())).toBeLessThan(1080)
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '16:9')!)
  expect(titleWidth(now())).toBeCloseTo(wide)
})

test('captions that begin at the left do so in an upright film, too, and in a finer one', () => {
  const responsive = { anchorX: 'center', anchorY: 'bottom', marginY: 14 } as const
  const { history, now } = held('text', { ...NAME, textBoxWidth: 1536 }, [528, 72])
  history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'c', props: { responsive } } })
  changeFormat(history as never, ASPECT_RATIOS.find(({ id }) => id === '9:16')!)
  expect(now().props!.textBoxWidth).toBe(0.8 * 1080)
  takeFormat(history as never, { width: 3840, height: 2160 })
  expect(now().props).toMatchObject({ textBoxWidth: 1536, scale: 200 })
})
