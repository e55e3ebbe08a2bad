/*
 * Checks that an effect which holds pictures gets the same one from earlierMoments for as long as
 * it holds it. Each moment is worked out alone, as if nothing had been drawn before: the clip is
 * looked up on a timeline, the effect runs on a single pixel, and the picture number it asks for
 * is noted.
 */
import { expect, test } from 'vitest'
import { clipTimeOf } from '@/common/layout'
import type { EffectInstance, MediaItem, SpeedSettings, TimelineClip } from '@/common/project'
import { frameIndexAt, visibleClipsAt } from '@/common/timeline'
import { applyEffectStack } from '@/ui/render/effects'
import { drawnEffects } from './clipEffects'
import { earlierMoments } from './earlierMoments'

const held = (headStart?: number): EffectInstance => ({
  instanceId: 'i',
  effectId: 'posterize-time',
  name: '',
  enabled: true,
  params: { fps: 10 },
  keyframes: {},
  order: 0,
  headStart,
})

/** The numbers of the medium's pictures that a clip shows at these moments of the timeline. */
function shown(clip: Partial<TimelineClip>, mediaFps: number, fps: number, moments: number[]): number[] {
  const media = { id: 'm', type: 'video', duration: 60, fps: mediaFps } as MediaItem
  const whole: TimelineClip = { id: 'c', type: 'video', mediaId: 'm', start: 0, duration: 10, ...clip }
  const tracks = [{ id: 't', name: '', type: 'video' as const, clips: [whole] }]
  return moments.map((time) => {
    const [use] = visibleClipsAt({ tracks, mediaById: new Map([['m', media]]) }, time)
    // The clip's own effects are replaced by one that holds; only the head start of the first is
    // taken over.
    const effects = [held(clip.effectInstances?.[0]?.headStart)]
    const { count, timeOf } = earlierMoments(use!, effects, fps)
    // Stays -1 if the effect never asks for an earlier frame.
    let asked = -1
    const image = { width: 1, height: 1, data: new Uint8ClampedArray(4) }
    applyEffectStack(image, effects, clipTimeOf(use!), {
      fps,
      earlierFrame(framesAgo) {
        // No effect may look further back than count says there is something to get.
        expect(framesAgo).toBeLessThanOrEqual(count)
        asked = frameIndexAt(timeOf(framesAgo), mediaFps)
        return image
      },
    })
    return asked
  })
}

const NTSC = 30_000 / 1001
/**
 * Ninety moments from frame number from on. For a clip that starts at 1.015, frame 31 at 30 a
 * second is the first after its start, at about 1.033.
 */
const frames = (fps: number, from = 0) => Array.from({ length: 90 }, (_, i) => (from + i) / fps)
const slowing: SpeedSettings = {
  mode: 'curve',
  curve: {
    points: [
      { t: 0, v: 2 },
      { t: 1, v: 0.5 },
    ],
  },
}

test.each<[string, Partial<TimelineClip>, media: number, project: number, moments: number[]]>([
  ['at 29.97', {}, 29.97, 29.97, frames(29.97)],
  ['at 30000/1001 an hour on', { start: 3600 }, NTSC, NTSC, frames(NTSC, Math.ceil(3600 * NTSC))],
  ['from between two frames', { start: 1.015, inPoint: 0.31 }, 60, 30, frames(30, 31)],
  ['at the clock’s own moments', { start: 1.015 }, 60, 30, frames(47.3, 49)],
  ['in a film with more frames', {}, 60, 30, frames(60)],
  ['at a speed that changes', { speed: slowing }, 60, 30, frames(30)],
  ['on a fast timeline', {}, 60, 120, frames(120)],
])('one picture is held until the next step %s', (_, clip, media, project, moments) => {
  const pictures = shown(clip, media, project, moments)
  const seconds = moments.at(-1)! - moments[0]!
  // Time never runs backwards: a held picture that trembled would break the order.
  expect(pictures).toEqual(pictures.toSorted((a, b) => a - b))
  // At 30 a second, 90 moments span 2.97 seconds, so about 29.7 different pictures are due and 28
  // to 31 pass. At 120 the rate is 120 / 11, about 10.9 a second, instead of 10.
  expect(Math.abs(new Set(pictures).size - seconds * Math.max(10, project / 11))).toBeLessThanOrEqual(2)
})

test('a piece of a cut clip holds what the whole clip held', () => {
  // Ten pictures a second hold each for three frames at 30. Frame 32 is no multiple of three, so
  // the cut falls within a held picture, and the piece must reach back before its own start for
  // it.
  const cut = 1 + 2 / 30
  const moments = frames(30, 32)
  const piece = { start: cut, inPoint: cut, effectInstances: [held(cut)] }
  expect(shown(piece, 30, 30, moments)).toEqual(shown({}, 30, 30, moments))
})

test('the first picture after a cut is calmed like the next ones where a film flickers', () => {
  const media = { id: 'm', type: 'video', duration: 60, fps: 25 } as MediaItem
  const props = { quality: { deflicker: { enabled: true } } }
  const piece: TimelineClip = {
    id: 'c',
    type: 'video',
    mediaId: 'm',
    start: 4,
    duration: 5,
    inPoint: 10,
    props,
  }
  const tracks = [{ id: 't', name: '', type: 'video' as const, clips: [piece] }]
  const [use] = visibleClipsAt({ tracks, mediaById: new Map([['m', media]]) }, 4)
  const { count, timeOf } = earlierMoments(use!, drawnEffects(use!, null), 25)
  // At the piece's very first frame it has no earlier ones of its own, so all of this count comes
  // from the effect's head start.
  expect(count).toBeGreaterThan(4)
  // Second 10 of the medium is picture 250 at 25 a second; one and four frames earlier are 249 and
  // 246, from before the cut.
  expect([1, 4].map((ago) => frameIndexAt(timeOf(ago), 25))).toEqual([249, 246])
})
