import { expect, test } from 'vitest'
import type { EditorState, TimelineClip } from '@/common/project'
import { masksWithPicture } from './masksWithPicture'

const corner = { x: 20, y: 60, outX: 5, outY: 5 }
const clip = {
  id: 'car',
  type: 'video',
  mediaId: 'film',
  start: 0,
  duration: 4,
  bezierMasks: [
    {
      id: 'm',
      name: 'Kennzeichen',
      feather: 10,
      vertices: [corner],
      keyframes: { vertices: [{ time: 1, vertices: [corner] }] },
    },
  ],
} as TimelineClip
const state = (canvasWidth: number, canvasHeight: number, clips: TimelineClip[]) =>
  ({
    canvasWidth,
    canvasHeight,
    fps: 30,
    media: [{ id: 'film', width: 1920, height: 1080 }],
    tracks: [{ id: 't', clips }],
    activeCompositionId: 'film',
    compositions: [{ id: 'inner', tracks: [{ id: 'i', clips }] }],
  }) as unknown as EditorState
const cornerOf = ({ tracks }: EditorState) => tracks[0]!.clips[0]!.bezierMasks![0]!

test('a mask stays on what it covers when the film gets another format and is filled, and comes back', () => {
  const wide = state(1920, 1080, [clip])
  const upright = masksWithPicture(wide, state(1080, 1920, [clip]))
  // The picture is 1080 × 607.5 in the middle of the frame.
  const [x, y] = [20, 50 + (100 * 0.1 * 607.5) / 1920]
  expect(cornerOf(upright).vertices[0]).toMatchObject({ x, y: expect.closeTo(y), outX: 5 })
  expect(cornerOf(upright).keyframes!.vertices![0]!.vertices[0]!.y).toBeCloseTo(y)
  expect(upright.compositions[0]!.tracks[0]!.clips[0]!.bezierMasks).toEqual([cornerOf(upright)])
  expect(cornerOf(upright).feather).toBeCloseTo(5.625)

  const filled = { ...upright.tracks[0]!.clips[0]!, props: { fitMode: 'cover', fitX: 10 } }
  const full = masksWithPicture(upright, state(1080, 1920, [filled]))
  // 3413 pixels wide, of which the tenth part of the hidden ones lies to the left.
  const width = (1920 * 1920) / 1080
  expect(cornerOf(full).vertices[0]!.x).toBeCloseTo((100 * (0.2 * width - 0.1 * (width - 1080))) / 1080)
  expect(cornerOf(full).vertices[0]!.y).toBeCloseTo(60)

  const back = masksWithPicture(full, state(1920, 1080, [{ ...full.tracks[0]!.clips[0]!, props: {} }]))
  expect(cornerOf(back).vertices[0]!.x).toBeCloseTo(corner.x)
  expect(cornerOf(back).vertices[0]!.y).toBeCloseTo(corner.y)
})

test('masks of a shape stay on what they cover in an upright film', () => {
  const mask = { enabled: true, presetId: 'circle', transform: { x: 0.5, y: 0, scale: 0.4 } }
  const shape = { ...clip, type: 'shape' as const, mediaId: undefined, props: { mask } }
  const upright = masksWithPicture(state(1920, 1080, [shape]), state(1080, 1920, [shape]))
  // As many pixels from the middle.
  expect(cornerOf(upright).vertices[0]!.x).toBeCloseTo(50 + ((corner.x - 50) * 1920) / 1080)
  expect(upright.tracks[0]!.clips[0]!.props!.mask).toMatchObject({
    transform: { x: expect.closeTo((0.5 * 1920) / 1080), scale: expect.closeTo(0.4) },
  })
})

test('the mask of a composition is as soft in 4K', () => {
  const scene = { ...clip, type: 'precomp' as const, mediaId: undefined }
  const mask = cornerOf(masksWithPicture(state(1920, 1080, [scene]), state(3840, 2160, [scene])))
  expect(mask).toMatchObject({ feather: 20, vertices: [corner] })
})

test('a ready-made mask goes with its picture, too, and comes back', () => {
  const mask = { enabled: true, presetId: 'circle', feather: 0.2, transform: { x: 0.5, y: -0.5, scale: 0.4 } }
  const keyframes = { maskX: [{ time: 1, value: -1 }] }
  const circled = { ...clip, bezierMasks: undefined, props: { mask }, keyframes }
  const maskOf = ({ tracks }: EditorState) => tracks[0]!.clips[0]!.props!.mask
  const upright = masksWithPicture(state(1920, 1080, [circled]), state(1080, 1920, [circled]))
  // The picture is 1080 × 607.5 in the middle of the frame.
  const transform = { x: 0.5, y: expect.closeTo((-0.5 * 607.5) / 1920), scale: expect.closeTo(0.4 * 0.5625) }
  expect(maskOf(upright)).toMatchObject({ transform, feather: expect.closeTo(0.2 * 0.5625) })
  expect(upright.tracks[0]!.clips[0]!.keyframes!.maskX![0]!.value).toBeCloseTo(-1)
  const back = masksWithPicture(upright, state(1920, 1080, upright.tracks[0]!.clips))
  const { x, y, scale } = (maskOf(back) as typeof mask).transform
  expect([x, y, scale]).toEqual([0.5, -0.5, 0.4].map((value) => expect.closeTo(value)))
})

test('a ready-made mask stays as round on an upright recording that takes the place of another one', () => {
  const mask = { enabled: true, presetId: 'circle', transform: { x: 0, y: 0, scale: 1 } }
  const media = [
    { id: 'film', width: 1920, height: 1080 },
    { id: 'phone', width: 2160, height: 3840 },
  ]
  const playing = (mediaId: string, one: TimelineClip) =>
    ({ ...state(1920, 1080, [{ ...one, mediaId }]), media }) as EditorState
  const circled = (scale: number) => ({ props: { mask: { transform: { scale: expect.closeTo(scale) } } } })
  const before = playing('film', { ...clip, props: { mask } })
  const after = masksWithPicture(before, playing('phone', before.tracks[0]!.clips[0]!))
  const [now] = after.tracks[0]!.clips
  expect(now).toMatchObject({ ...circled(0.5625), bezierMasks: clip.bezierMasks })
  expect(masksWithPicture(after, playing('film', now!)).tracks[0]!.clips[0]).toMatchObject(circled(1))
  const filling = { ...clip, props: { fitMode: 'cover', mask } }
  const filled = masksWithPicture(playing('film', filling), playing('phone', filling))
  expect(filled.tracks[0]!.clips[0]).toMatchObject(circled(1))
})

test('a mask goes with a picture that is framed anew around what moves', () => {
  const focusPath = [
    { time: 0, x: 50, y: 50 },
    { time: 2, x: 70, y: 50 },
    { time: 3, x: 70, y: 50 },
  ]
  const autoReframe = { enabled: true, targetAspect: '9:16', safeZone: 100, focusPoint: 'face', focusPath }
  const [mask] = clip.bezierMasks!
  const still = { ...clip, bezierMasks: [{ ...mask!, keyframes: undefined }] } as TimelineClip
  const framed = { ...still, props: { quality: { autoReframe } } } as TimelineClip
  const upright = masksWithPicture(state(1080, 1920, [still]), state(1080, 1920, [framed]))
  // The picture is 1920 pixels high, and what lies at 70 % of it comes to the middle.
  const width = (1920 * 1920) / 1080
  const path = cornerOf(upright).keyframes!.vertices!
  const seen = path.map(({ time, vertices }) => [Math.round(time), Math.round(vertices[0]!.x)])
  const at = (focus: number) => Math.round(50 + (100 * (0.2 - focus) * width) / 1080)
  expect(seen).toEqual([
    [0, at(0.5)],
    [2, at(0.7)],
    [4, at(0.7)],
  ])
  const trimmed = { ...upright.tracks[0]!.clips[0]!, inPoint: 1 }
  const later = state(1080, 1920, [trimmed])
  expect(masksWithPicture(upright, later)).toBe(later)
})

test('a mask that follows something does so after the film was steadied; one that stands still goes on doing so', () => {
  const move = { translateX: 192, translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }
  const stabilization = { status: 'applied', width: 1920, height: 1080, corrections: [{ time: 0, ...move }] }
  const steadied = { ...clip, stabilization } as unknown as TimelineClip
  const mask = cornerOf(masksWithPicture(state(1920, 1080, [clip]), state(1920, 1080, [steadied])))
  expect(mask.vertices[0]!.x).toBeCloseTo(20)
  expect(mask.keyframes!.vertices![0]!.vertices[0]!.x).toBeCloseTo(30)
})
