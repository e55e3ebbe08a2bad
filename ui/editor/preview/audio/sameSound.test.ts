import { expect, test } from 'vitest'
import type { AudioCrossfade, Composition, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import {
  planSounds,
  soundingClipsAt,
  type Timeline,
  visibleClipsAt,
  withNested,
  withNestedSounds,
} from '@/common/timeline'
import { elementTimeOf } from '../media/address'

const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type: 'video',
  mediaId: 'm',
  start: 1,
  duration: 4,
  inPoint: 2,
  ...extra,
})
const track = (clips: TimelineClip[], extra: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id: 't',
  name: 't',
  type: 'video',
  clips,
  ...extra,
})
const media = [
  { id: 'm', name: 'm', type: 'video', duration: 30, fps: 30 },
  { id: 'silent', name: 'silent', type: 'video', duration: 30, fps: 30, hasAudio: false },
] as MediaItem[]
const mediaById = new Map(media.map((item) => [item.id, item]))
const keys = (...points: [number, number][]) => points.map(([time, value]) => ({ time, value }))
const speech = track([clip({ id: 's', type: 'audio', start: 2, duration: 1, props: { isSpeech: true } })], {
  id: 'voice',
  type: 'audio',
})
const inner = { id: 'in', name: 'in', duration: 6, frameRate: 30 } as Composition
const nest = (tracks: TimelineTrack[], extra: Partial<TimelineClip> = {}): Partial<Timeline> => ({
  tracks: [
    track([
      clip({ id: 'nest', type: 'precomp', mediaId: undefined, compositionId: 'in', inPoint: 0, ...extra }),
    ]),
  ],
  compositions: [{ ...inner, tracks }],
})

const fade = (type: AudioCrossfade['type']): AudioCrossfade => ({ type, duration: 1, linkedClipId: 'x' })

const MOMENTS = [0.9, 1.05, 1.4, 1.9, 2.05, 2.7, 3.1, 3.6, 4.2, 4.95, 5.1]
const rounded = (value: number) => Number(value.toFixed(3))

/** What the players of the page are told to sound like at a moment, for rates at which nothing is decoded. */
function fromElements(timeline: Timeline, time: number) {
  const visible = visibleClipsAt(timeline, time)
  return [...withNested(visible), ...withNestedSounds(soundingClipsAt(timeline, time), visible)]
    .filter(({ volume, level, sourceRate, mediaItem }) => {
      return volume * level > 0 && sourceRate > 0 && mediaItem && mediaItem.hasAudio !== false
    })
    .map((use) => [
      ...[use.layerKey, rounded(use.volume), rounded(use.level), rounded(use.pan)],
      ...[Math.round(elementTimeOf(use) * 10), rounded(use.sourceRate)],
    ])
    .sort()
}

/** What is mixed from samples, for the film and while it plays. */
const fromPlan = (timeline: Timeline, time: number) =>
  planSounds(timeline)
    .flatMap(({ layerKey, pieces, volumeAt, levelAt, panAt }) => {
      const piece = pieces.find(({ start, end }) => start <= time && time < end)
      if (!piece || !(volumeAt(time) * levelAt(time) > 0)) return []
      const place = piece.source + (time - piece.start) * piece.rate
      return [
        [
          ...[layerKey, rounded(volumeAt(time)), rounded(levelAt(time)), rounded(panAt(time))],
          ...[Math.round(place * 10), rounded(piece.rate)],
        ],
      ]
    })
    .sort()

test.each<[string, Partial<Timeline>]>([
  ['a clip as it is', { tracks: [track([clip()])] }],
  ['at double speed', { tracks: [track([clip({ speed: { rate: 2 } })])] }],
  [
    'fades, volume, gain and pan',
    {
      tracks: [track([clip({ audio: { volume: 60, clipGain: 150, fadeIn: 1, fadeOut: 1.5, pan: -40 } })])],
    },
  ],
  [
    'a drawn volume and pan',
    {
      tracks: [
        track([clip({ keyframes: { volume: keys([0, 0], [3, 90]), pan: keys([0, -100], [4, 100]) } })]),
      ],
    },
  ],
  [
    'fader, level and automation of a track',
    {
      tracks: [track([clip()], { gauge: 50, automationKeyframes: { volume: keys([1, 100], [4, 20]) } })],
      trackControls: { t: { volume: 130 } },
    },
  ],
  [
    'music under speech',
    { tracks: [speech, track([clip({ type: 'audio', props: { isDuckable: true } })], { type: 'audio' })] },
  ],
  [
    'crossfades',
    {
      tracks: [
        track([clip({ crossfadeIn: fade('constantPower'), crossfadeOut: fade('sCurve') })], {
          type: 'audio',
        }),
      ],
    },
  ],
  ['a muted clip', { tracks: [track([clip({ audio: { muted: true } })])] }],
  ['a disabled clip', { tracks: [track([clip({ disabled: true })])] }],
  ['a still frame', { tracks: [track([clip({ type: 'image', isFreezeFrame: true, freezeSourceTime: 3 })])] }],
  ['a film without sound', { tracks: [track([clip({ mediaId: 'silent' })])] }],
  ['a muted track', { tracks: [track([clip()], { muted: true })] }],
  [
    'the sound of the videos as a whole',
    {
      tracks: [track([clip()]), track([], { id: 'sound', type: 'audio', isMainAudioTrack: true, gauge: 50 })],
      trackControls: { sound: { volume: 40 } },
    },
  ],
  [
    'the sound of the videos muted as a whole',
    { tracks: [track([clip()]), track([], { type: 'audio', isMainAudioTrack: true, muted: true })] },
  ],
  ['a hidden track', { tracks: [track([clip()], { hidden: true })] }],
  ['a soloed track', { tracks: [speech, track([clip()])], trackControls: { voice: { solo: true } } }],
  [
    'a nested composition, quieter and at half its speed',
    nest([track([clip({ start: 0 })]), speech], { speed: { rate: 0.5 }, audio: { volume: 50 } }),
  ],
  [
    'music that is nested, under speech around it',
    {
      ...nest([track([clip({ start: 0, props: { isDuckable: true } })])], { speed: { rate: 0.5 } }),
      tracks: [speech, ...nest([], { speed: { rate: 0.5 } }).tracks!],
    },
  ],
  ['a nested composition in a muted clip', nest([track([clip({ start: 0 })])], { audio: { muted: true } })],
  ['a muted track in a nested composition', nest([track([clip({ start: 0 })], { muted: true })])],
])('players and mixes agree on %s', (_name, changes) => {
  const timeline = { tracks: [], mediaById, ...changes } as Timeline
  for (const time of MOMENTS)
    expect(fromElements(timeline, time), `at ${time}`).toEqual(fromPlan(timeline, time))
})
