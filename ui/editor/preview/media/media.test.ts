import { describe, expect, test } from 'vitest'
import type { MediaItem, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { elementTimeOf, mediaAddress } from './address'
import { planSync } from './syncPlan'
import { LONGEST_WAIT_MS, stoodStill, WholeFrames } from './wholeFrames'

const media = (extra: Partial<MediaItem>) =>
  ({ id: 'm', name: 'm', type: 'video', path: '/a.mp4', ...extra }) as MediaItem
const local = (path: string) => `local-media://${encodeURIComponent(path)}`

describe('the file that a clip plays', () => {
  const light = { width: 1920, height: 1080, fps: 30, codec: 'h264', proxyPath: '/proxy.mp4' }
  const photo = { type: 'image', path: '/a.jpg', displayUrl: local('/small.jpg') } as const
  test.each<[string, Partial<MediaItem>, Partial<TimelineClip>, Parameters<typeof mediaAddress>[2], string]>([
    ['the original while it plays well', light, {}, {}, '/a.mp4'],
    ['its proxy when asked for', light, {}, { proxyMode: 'proxy' }, '/proxy.mp4'],
    ['the proxy of a large picture', { ...light, width: 3840, height: 2160 }, {}, {}, '/proxy.mp4'],
    ['the proxy of a file nobody knows', { proxyPath: '/proxy.mp4' }, {}, {}, '/proxy.mp4'],
    [
      'the original of a recording that goes on',
      { ...light, width: 3840, height: 2160, isGrowing: true },
      {},
      { proxyMode: 'proxy' },
      '/a.mp4',
    ],
    ['the original in an export', { ...light, codec: 'hevc' }, {}, { exportMode: true }, '/a.mp4'],
    [
      'the reversed copy, not a forward proxy',
      { ...light, codec: 'hevc' },
      { isReversed: true, reversedMediaPath: '/r.mp4' },
      {},
      '/r.mp4',
    ],
    ['the small copy of a large photo', photo, {}, {}, '/small.jpg'],
    ['the photo itself in an export', photo, {}, { exportMode: true }, '/a.jpg'],
    [
      'the copy where pages know no other',
      { ...photo, path: '/a.heic' },
      {},
      { exportMode: true },
      '/small.jpg',
    ],
    ['a large picture that moves', { ...photo, path: '/a.gif' }, {}, {}, '/a.gif'],
    ['a Windows path', { path: 'C:\\Meine Clips\\a.mp4' }, {}, {}, 'C:/Meine Clips/a.mp4'],
  ])('%s', (_, item, clip, choice, path) => {
    expect(mediaAddress(media(item), clip as TimelineClip, choice)).toBe(local(path))
  })

  test('a reversed copy begins where its stretch began', () => {
    const clip = { clipTime: 5, inPoint: 3, isReversed: true, reversedMediaPath: '/r.mp4' } as ActiveClip
    expect(elementTimeOf(clip)).toBe(2)
    expect(elementTimeOf({ ...clip, reversedSourceIn: 1 })).toBe(4)
    expect(elementTimeOf({ ...clip, isReversed: false })).toBe(5)
  })
})

describe('keeping an element with its clip', () => {
  const element = (time: number, extra = {}) => ({
    time,
    duration: 60,
    seeking: false,
    paused: false,
    ...extra,
  })
  const playing = (time: number, rate = 1) => ({ time, rate, fps: 30 })

  test.each([
    [10.3, 0.9, null],
    [9.7, 1.1, null],
    [10.02, 1, null],
    [11.5, 1, 10],
  ])('playing, an element at %s s for 10 s runs at %s', (time, rate, seekTo) => {
    expect(planSync(element(time), playing(10))).toMatchObject({ play: true, rate, seekTo })
  })

  test('a file that takes longer for each jump than may be made good is not chased on and on', () => {
    const { seekTo } = planSync(element(10, { missed: 0.8 }), playing(10.8))
    expect(planSync(element(seekTo!, { missed: 0.8 }), playing(11.6))).toMatchObject({
      seekTo: null,
      rate: 1,
    })
  })

  test('catches up to less than a frame before it lets go', () => {
    expect(planSync(element(9.98), playing(10), true).rate).toBeGreaterThan(1)
    expect(planSync(element(9.98), playing(10), false).rate).toBe(1)
  })

  test('a step of one frame moves a still picture, into the middle of its frame', () => {
    const still = element(10 + 0.5 / 30, { paused: true })
    expect(planSync(still, playing(10 + 1 / 30, 0)).seekTo).toBeCloseTo(10 + 1.5 / 30)
    expect(planSync(still, playing(10, 0))).toMatchObject({ play: false, seekTo: null })
  })

  test('a player that is stopped is put on its frame, since it may show the next one', () => {
    expect(planSync(element(10 + 0.9 / 30), playing(10, 0)).seekTo).toBeCloseTo(10 + 0.5 / 30)
  })

  test('backwards is a row of still pictures, each shown before the next is asked for', () => {
    expect(planSync(element(10), playing(9, -2))).toMatchObject({
      play: false,
      seekTo: expect.closeTo(9 + 0.5 / 30),
    })
    expect(planSync(element(10, { seeking: true }), playing(9, -2)).seekTo).toBeNull()
  })

  test('never aims behind the end of a file', () => {
    expect(planSync(element(1, { duration: 10 }), playing(12, 0)).seekTo).toBeLessThan(10)
  })
})

describe('the way from frame to frame', () => {
  const clip = (layerKey: string, more: Partial<ActiveClip> = {}) =>
    ({ id: layerKey, layerKey, type: 'video', trackId: 't', ...more }) as ActiveClip
  const [a, b, c, title] = [clip('a'), clip('b'), clip('c'), clip('title', { type: 'text' })]

  /** A source whose pictures come some time after a clip is first asked for. */
  function lateSource(after: Record<string, number>) {
    const frames = new WholeFrames()
    const asked = new Map<string, number>()
    return (now: number, visible: readonly ActiveClip[]) => {
      const isReady = ({ layerKey }: ActiveClip) =>
        now >= (asked.get(layerKey) ?? now) + (after[layerKey] ?? 0)
      const parts = frames.next({ visible, isReady, now })
      for (const { layerKey } of visible) if (!asked.has(layerKey)) asked.set(layerKey, now)
      return parts.filter(({ isHidden }) => !isHidden).map(({ clip }) => clip.layerKey)
    }
  }

  test.each<[string, [now: number, visible: ActiveClip[], seen: string[]][]]>([
    [
      'a picture that takes seconds',
      [
        [0, [a], ['a']],
        [10, [b], ['a']],
        [3900, [b], ['a']],
        [4010, [b], ['b']],
      ],
    ],
    [
      'another jump before the picture is there',
      [
        [0, [a], ['a']],
        [10, [b], ['a']],
        [20, [c], ['a']],
        [1020, [c], ['c']],
      ],
    ],
    [
      'a jump back before it is there',
      [
        [0, [a], ['a']],
        [10, [b], ['a']],
        [20, [a], ['a']],
      ],
    ],
    [
      'a title of the next frame waits for its film, one of both stays',
      [
        [0, [a, title], ['a', 'title']],
        [10, [b, title, clip('next', { type: 'text' })], ['a', 'title']],
        [4010, [b, title, clip('next', { type: 'text' })], ['b', 'title', 'next']],
      ],
    ],
    [
      'a place without clips',
      [
        [0, [a], ['a']],
        [10, [], []],
        [20, [b], ['b']],
      ],
    ],
    [
      'a picture that never comes',
      [
        [0, [a], ['a']],
        [10, [clip('never')], ['a']],
        [LONGEST_WAIT_MS + 10, [clip('never')], ['never']],
      ],
    ],
  ])('%s', (_name, steps) => {
    const show = lateSource({ b: 4000, c: 1000, never: Number.POSITIVE_INFINITY })
    for (const [now, visible, seen] of steps) expect(show(now, visible)).toEqual(seen)
  })

  test('a transition begins when both of its pictures are there', () => {
    const mixing = (layerKey: string, role: 'from' | 'to') =>
      clip(layerKey, {
        movement: { role, progress: 0.5 } as ActiveClip['movement'],
        crossfadeUnderlay: role === 'from',
      })
    const frames = new WholeFrames()
    const pair = [mixing('a', 'from'), mixing('b', 'to')]
    const isReadyAt =
      (now: number) =>
      ({ id }: ActiveClip) =>
        id === 'a' || now > (id === 'b' ? 100 : 300)
    const at = (now: number) => frames.next({ visible: pair, isReady: isReadyAt(now), now })
    expect(at(0)).toMatchObject([{ clip: { id: 'a', movement: undefined } }, { isHidden: true }])
    // Nothing else would make the page look again.
    expect([50, 200].map((now) => frames.hasNews(isReadyAt(now), now))).toEqual([false, true])
    expect(at(200)).toEqual(pair.map((clip) => ({ clip })))
    // Whoever goes on to the next cut sees this one until the clip behind that is there.
    const next = [mixing('b', 'from'), mixing('c', 'to')]
    const shown = frames.next({ visible: next, isReady: isReadyAt(250), now: 250 })
    expect(shown).toMatchObject([...pair.map((clip) => ({ clip })), { isHidden: true }])
  })

  test('what stays from the last frame stands still and is not heard, in compositions too', () => {
    const inner = clip('inner', { sourceRate: 1, level: 1 })
    const nested = [{ weight: 1, time: 0, clips: [inner], looks: [] }]
    const held = stoodStill(clip('nest', { nested }), { standby: true })
    expect(held.nested![0]!.clips[0]).toMatchObject({ sourceRate: 0, level: 0, standby: true })
  })
})
