import { describe, expect, test } from 'vitest'
import type { MediaItem, TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { elementTimeOf, mediaAddress } from './address'
import { standbyAfter } from './standby'
import { planSync } from './syncPlan'

const media = (extra: Partial<MediaItem>) =>
  ({ id: 'm', name: 'm', type: 'video', path: '/a.mp4', ...extra }) as MediaItem
const local = (path: string) => `local-media://${encodeURIComponent(path)}`

describe('the file that a clip plays', () => {
  const light = { width: 1920, height: 1080, fps: 30, codec: 'h264', proxyPath: '/proxy.mp4' }
  test.each<[string, Partial<MediaItem>, Partial<TimelineClip>, Parameters<typeof mediaAddress>[2], string]>([
    ['the original while it plays well', light, {}, {}, '/a.mp4'],
    ['its proxy when asked for', light, {}, { proxyMode: 'proxy' }, '/proxy.mp4'],
    ['the proxy of a large picture', { ...light, width: 3840, height: 2160 }, {}, {}, '/proxy.mp4'],
    ['the proxy of a file nobody knows', { proxyPath: '/proxy.mp4' }, {}, {}, '/proxy.mp4'],
    ['the original in an export', { ...light, codec: 'hevc' }, {}, { exportMode: true }, '/a.mp4'],
    [
      'the reversed copy, not a forward proxy',
      { ...light, codec: 'hevc' },
      { isReversed: true, reversedMediaPath: '/r.mp4' },
      {},
      '/r.mp4',
    ],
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

describe('a cut to a picture that is not there yet', () => {
  const clip = (layerKey: string) => ({ id: layerKey, layerKey, type: 'video' }) as ActiveClip
  const [a, b] = [clip('a'), clip('b')]
  const at = (now: number, ready: boolean, visible = [b], previous = [a]) => ({
    visible,
    previous,
    isReady: () => ready,
    now,
  })

  test('keeps the old one until then, but not for ever', () => {
    const standby = standbyAfter(null, at(0, false))
    expect(standby?.clip).toMatchObject({ layerKey: 'a', standby: true })
    expect(standbyAfter(standby, at(100, false, [b], [b]))).toBe(standby)
    expect(standbyAfter(standby, at(100, true, [b], [b]))).toBeNull()
    expect(standbyAfter(standby, at(5000, false, [b], [b]))).toBeNull()
  })

  test('needs nothing kept when it is ready', () => {
    expect(standbyAfter(null, at(0, true))).toBeNull()
  })
})
