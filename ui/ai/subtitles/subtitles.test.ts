import { expect, it } from 'vitest'
import { overlayToTextClip, wordsToCaptionClips } from '@/common/captions'
import { editorReducer } from '@/common/editing'
import { createEditorState, emptyTrack, type MediaItem, type TimelineClip } from '@/common/project'
import { resolveTextFit } from '@/common/text'
import { areFromElsewhere, madeCaption, placeCaptions } from './placeCaptions'
import { collectClipDescriptors, hasSubtitleSource } from './spokenSound'
import { heardNow, wordsOnTimeline } from './timelineWords'

const film: MediaItem = { id: 'm', name: 'Rede', type: 'video', path: '/rede.mp4', duration: 60 }
const stateWith = (clips: Partial<TimelineClip>[], track = {}) => ({
  ...createEditorState(),
  media: [film],
  tracks: [
    {
      ...emptyTrack({ id: 't', name: 'Video 1', type: 'video' }),
      ...track,
      clips: clips.map((clip, index) => ({
        id: `c${index}`,
        type: 'video',
        mediaId: 'm',
        title: '',
        start: 0,
        duration: 4,
        ...clip,
      })) as TimelineClip[],
    },
  ],
})
const word = (text: string, start: number, end = start + 0.5) => ({
  text,
  start: start * 1000,
  end: end * 1000,
})

it('sends trimmed clips at their time, and fast ones as they were spoken', () => {
  const sound = collectClipDescriptors(
    stateWith([
      { start: 2, duration: 4, inPoint: 10, outPoint: 14 },
      { start: 6, duration: 3, inPoint: 20, outPoint: 26, speed: { rate: 2 } } as Partial<TimelineClip>,
    ]),
  )
  expect(sound.descriptors).toEqual([
    { filePath: '/rede.mp4', startTime: 2, sourceIn: 10, duration: 4, volume: 1 },
    { filePath: '/rede.mp4', startTime: 7, sourceIn: 20, duration: 6, volume: 1 },
  ])
  expect(sound.duration).toBe(13)
  const { utterances } = wordsOnTimeline(
    { words: [word('eins', 3), word('zwei', 9, 10), word('drei', 11)] },
    sound,
  )
  expect(utterances).toMatchObject([
    { words: [{ text: 'eins', start: 3000, end: 3500 }] },
    {
      words: [
        { text: 'zwei', start: 7000, end: 7500 },
        { text: 'drei', start: 8000, end: 8250 },
      ],
    },
  ])
})

it('sends a long recording whose clock was put right in step with the others', () => {
  // In forty seconds as far off as another one in ten minutes.
  const rate = 1.0009
  const { descriptors } = collectClipDescriptors(
    stateWith([{ duration: 40, inPoint: 10, outPoint: 10 + 40 * rate, speed: { rate } } as never]),
  )
  const ends = descriptors.map(({ startTime, sourceIn, duration }) => [
    startTime + duration,
    sourceIn + duration,
  ])
  for (const [time, source] of ends) expect(Math.abs(10 + time! * rate - source!)).toBeLessThan(0.021)
  expect(ends.at(-1)![0]).toBeCloseTo(40, 6)
})

it('sends of two microphones the one that is heard', () => {
  const only = (mode: string, enabled = true) => ({ audio: { effects: { channelFill: { enabled, mode } } } })
  const clips = [only('mono-left'), only('mono-right'), only('mono-mix'), only('mono-left', false)]
  const { descriptors } = collectClipDescriptors(
    stateWith(clips.map((clip, i) => ({ ...clip, start: 4 * i }))),
  )
  expect(descriptors.map(({ side }) => side)).toEqual([0, 1, undefined, undefined])
})

it.each<[string, Partial<TimelineClip>[], [string, number][]]>([
  [
    'stay',
    [{}, { start: 4, inPoint: 20, outPoint: 24 }],
    [
      ['eins', 1],
      ['zwei', 5],
      ['drei', 7.8],
    ],
  ],
  [
    'go with their clip when the one before is deleted',
    [{ start: 0, inPoint: 20, outPoint: 24 }],
    [
      ['zwei', 1],
      ['drei', 3.8],
    ],
  ],
  [
    'are left out with what was cut off',
    [{}, { start: 4, duration: 2, inPoint: 20, outPoint: 22 }],
    [
      ['eins', 1],
      ['zwei', 5],
    ],
  ],
  ['begin no earlier than the film', [{ duration: 2.9, inPoint: 1.1, outPoint: 4 }], [['eins', 0]]],
  [
    'come as fast as they are said',
    [{ duration: 2, speed: { rate: 2 } } as Partial<TimelineClip>, { start: 2, inPoint: 20, outPoint: 24 }],
    [
      ['eins', 0.5],
      ['zwei', 3],
      ['drei', 5.8],
    ],
  ],
])('words that are written down while people cut %s', (_, clips, expected) => {
  const sent = collectClipDescriptors(stateWith([{}, { start: 4, inPoint: 20, outPoint: 24 }]))
  const now = collectClipDescriptors(stateWith(clips))
  // The last one goes on behind the sound.
  const transcript = { words: [word('eins', 1), word('zwei', 5), word('drei', 7.8, 8.6)] }
  const { words, utterances } = wordsOnTimeline(heardNow(transcript, sent, now), now)
  const heard = words ?? utterances!.flatMap((one) => one.words ?? [])
  expect(heard.map(({ text, start }) => [text, start / 1000])).toEqual(expected)
})

const said = { inPoint: 10, outPoint: 14 }
it.each<[string, Partial<TimelineClip>[], Partial<TimelineClip>[], number[]]>([
  [
    'once where one was deleted',
    [said, { start: 4 }, { start: 8, ...said }],
    [{}, { start: 4, ...said }],
    [5],
  ],
  [
    'in each place that moved',
    [said, { start: 4, ...said }],
    [5, 9].map((start) => ({ start, ...said })),
    [6, 10],
  ],
  ['in a place that was added', [{ start: 4, ...said }], [said, { start: 4 }, { start: 8, ...said }], [1, 9]],
  ['once where its sound lies below it', [said, said], [1, 1].map((start) => ({ start, ...said })), [2]],
])('a sentence that is heard twice is written %s while people cut', (_, before, after, expected) => {
  const [sent, now] = [before, after].map((clips) => collectClipDescriptors(stateWith(clips)))
  const starts = new Set(before.flatMap(({ inPoint, start = 0 }) => (inPoint ? [start + 1] : [])))
  const transcript = { words: [...starts].map((start) => word('eins', start)) }
  const { words } = wordsOnTimeline(heardNow(transcript, sent!, now!), now!)
  expect(words?.map(({ start }) => start / 1000)).toEqual(expected)
})

it('sends music as quiet as it lies under the speaker, who may be quiet, too', () => {
  const speaker = { audio: { volume: 40 } }
  const rises = [
    { time: 0, value: 40 },
    { time: 0.3, value: 4 },
    { time: 4, value: 4 },
  ]
  const music = { keyframes: { volume: rises.map((key) => ({ ...key, easing: 'linear' })) } }
  const { descriptors } = collectClipDescriptors(stateWith([speaker, music as Partial<TimelineClip>]))
  expect(descriptors.map(({ volume }) => volume)).toEqual([1, expect.closeTo(0.1, 2)])
})

it.each<[string, Partial<TimelineClip>[], object, boolean]>([
  ['a clip', [{}], {}, true],
  ['nothing', [], {}, false],
  ['a disabled clip', [{ disabled: true }], {}, false],
  ['a clip without volume', [{ props: { volume: 0 } }], {}, false],
  ['a clip that fades in and out', [{ audio: { fadeIn: 1, fadeOut: 1 } }], {}, true],
  ['a muted track', [{}], { muted: true }, false],
  ['a hidden track', [{}], { hidden: true }, false],
])('a timeline with %s can be heard: %o', (_, clips, track, expected) => {
  expect(hasSubtitleSource(stateWith(clips, track))).toBe(expected)
})

it('captions that are made once more take the place of the first ones, and leave written ones alone', () => {
  const caption = (id: string, start: number): TimelineClip => ({ id, type: 'text', start, duration: 2 })
  const run = (state: ReturnType<typeof createEditorState>, ...clips: TimelineClip[]) =>
    placeCaptions(state.tracks, { said: {}, write: () => clips }).actions.reduce(editorReducer, state)
  const first = run(createEditorState(), caption('cap_a1', 1), caption('cap_a2', 4), caption('mine', 8))
  const { tracks } = run(first, caption('cap_b1', 1.5), caption('cap_b2', 4))
  const texts = tracks.filter(({ type }) => type === 'text')
  expect(texts.map(({ name, clips }) => [name, clips.map(({ id }) => id).toSorted()])).toEqual([
    ['Untertitel', ['cap_b1', 'cap_b2', 'mine']],
  ])
})

it.each<[string, [number, string][], [number, string][]]>([
  [
    'stays when all are made once more',
    [
      [1.2, 'Guten Abend Herr Maier'],
      [4, 'schön dass Sie da sind'],
    ],
    [
      [1, 'Guten Abend Herr Mayr'],
      [4, 'Schön dass Sie da sind'],
    ],
  ],
  [
    'says no word twice, and keeps none out, that is heard in one go with others',
    [[1, 'Guten Abend Herr Maier schön dass Sie da sind']],
    [
      [1, 'Guten Abend Herr Mayr'],
      [3.15, 'Schön dass Sie da sind'],
    ],
  ],
  [
    'goes to where it is said by now, and leaves its old time to what is said there',
    [
      [1, 'Das ist unser Studio'],
      [21, 'Guten Abend Herr Meier'],
      [24, 'schön dass Sie da sind'],
    ],
    [
      [1, 'Das ist unser Studio'],
      [21, 'Guten Abend Herr Mayr'],
      [24, 'schön dass Sie da sind'],
    ],
  ],
  [
    'gives way where the recording of another episode has taken the place of its own',
    [
      [1.2, 'Willkommen in der Werkstatt'],
      [4, 'hier entstehen kleine Boote'],
    ],
    [
      [1.2, 'Willkommen in der Werkstatt'],
      [4, 'hier entstehen kleine Boote'],
    ],
  ],
  [
    'stays where its words are heard otherwise this time',
    [
      [1, 'Gutn Amd Hermeier'],
      [4, 'schön dass Sie da sind'],
    ],
    [
      [1, 'Guten Abend Herr Mayr'],
      [4, 'Schön dass Sie da sind'],
    ],
  ],
])('a caption that was corrected by hand %s', (_, heard, expected) => {
  const make = (state: ReturnType<typeof createEditorState>, batchId: string, said: [number, string][]) => {
    const utterances = said.map(([at, text]) => ({
      words: text.split(' ').map((one, index) => word(one, at + index / 2)),
    }))
    const write = (rest: object) =>
      wordsToCaptionClips({ ...rest, batchId }).map((overlay) => madeCaption(overlayToTextClip(overlay)))
    return placeCaptions(state.tracks, { said: { utterances }, write }).actions.reduce(editorReducer, state)
  }
  const first = make(createEditorState(), 'a', [
    [1, 'Guten Abend Herr Maier'],
    [4, 'schön dass Sie da sind'],
  ])
  const props = { text: 'Guten Abend Herr Mayr' }
  const corrected = editorReducer(first, {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'cap_a_0000', props },
  })
  // A sentence that was cut away comes back when its clip is pulled out.
  const cutAway = [{ id: 'cap_a_0002', type: 'text', start: 8, duration: 2, mediaId: 'm' } as const]
  const shortened = { ...corrected, tracks: corrected.tracks.map((one) => ({ ...one, unsaid: cutAway })) }
  const { tracks } = make(shortened as typeof corrected, 'b', heard)
  const captions = tracks.flatMap(({ clips }) => clips).sort((one, other) => one.start - other.start)
  expect(captions.map(({ start, props }) => [start, props?.text])).toEqual(expected)
  const isSameSpeech = expected.some(([, text]) => text.endsWith('Mayr'))
  const written = tracks.find(({ clips }) => clips.length > 0)!
  expect(written.unsaid).toHaveLength(isSameSpeech ? 1 : 0)
})

/** Writes captions for these words, each time anew. */
const captioning =
  (words: ReturnType<typeof word>[]) => (state: ReturnType<typeof createEditorState>, batchId: string) => {
    const write = (rest: object) =>
      wordsToCaptionClips({ ...rest, wordsPerLine: 1, batchId }).map((one) =>
        madeCaption(overlayToTextClip(one)),
      )
    return placeCaptions(state.tracks, { said: { words }, write }).actions.reduce(editorReducer, state)
  }

it('a locked caption stays as it is, and all others are written anew around it', () => {
  const make = captioning(['Eins', 'Zwei', 'Drei'].map((text, i) => word(text, 2 * i, 2 * i + 1)))
  const locked = editorReducer(make(createEditorState(), 'a'), {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'cap_a_0001', props: { locked: true } },
  })
  const captions = make(locked, 'b').tracks.flatMap(({ clips }) => clips)
  expect(captions.map(({ start, props, locked }) => [start, props?.text, locked]).sort()).toEqual([
    [0, 'Eins', undefined],
    [2, 'Zwei', true],
    [4, 'Drei', undefined],
  ])
})

it('a short word right before a corrected caption is shown until that begins', () => {
  const make = captioning([word('ja', 1, 1.08), word('Maier', 1.1, 3)])
  const corrected = editorReducer(make(createEditorState(), 'a'), {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'cap_a_0001', props: { text: 'Mayr' } },
  })
  const captions = make(corrected, 'b').tracks.flatMap(({ clips }) => clips)
  const shown = captions.map(({ start, duration, props }) => [props?.text, start, start + duration])
  expect(shown.sort()).toEqual([
    ['Ja', 1, expect.closeTo(1.1)],
    ['Mayr', 1.1, expect.closeTo(3.15)],
  ])
})

it.each([
  ['wide', 1920, 1],
  ['upright', 1080, 2],
])('a long caption stays within a %s film', (_, width, count) => {
  const said = 'Heute backen wir zusammen das Brot meiner Großmutter'.split(' ')
  const words = said.map((text, index) => word(text, index / 2))
  const [caption] = wordsToCaptionClips({ words, wordsPerLine: 8, batchId: 'b' }).map(overlayToTextClip)
  const { props = {} } = caption!
  const frame = { canvasW: width, canvasH: 1080, cx: width / 2, cy: 900 }
  const fit = resolveTextFit(props, String(props.text), frame, (text) => 27 * text.length)
  expect(fit?.lines).toHaveLength(count)
})

it('corrected captions whose words are said faster by now each stand where theirs begin', () => {
  const make = (state: ReturnType<typeof createEditorState>, batchId: string, from: number, each: number) => {
    const words = ['Guten', 'Abend', 'Maier'].map((text, i) =>
      word(text, from + i * each, from + (i + 1) * each),
    )
    const write = (rest: object) =>
      wordsToCaptionClips({ ...rest, wordsPerLine: 1, batchId }).map((one) =>
        madeCaption(overlayToTextClip(one)),
      )
    return placeCaptions(state.tracks, { said: { words }, write }).actions.reduce(editorReducer, state)
  }
  const first = make(createEditorState(), 'a', 1, 1)
  const corrected = ['Guten 0', 'Abend 1', 'Maier 2'].reduce(
    (state, text, i) =>
      editorReducer(state, {
        type: 'UPDATE_CLIP_PROPS',
        payload: { clipId: `cap_a_000${i}`, props: { text } },
      }),
    first,
  )
  const captions = make(corrected, 'b', 10, 0.5).tracks.flatMap(({ clips }) => clips)
  expect(captions.map(({ start, props }) => [props?.text, start]).sort()).toEqual([
    ['Abend 1', 10.5],
    ['Guten 0', 10],
    ['Maier 2', 11],
  ])
})

it('asks before paying where all captions are from a file, and may be in the language that is spoken', () => {
  const caption = (id: string): TimelineClip => ({
    id,
    type: 'text',
    title: '',
    start: 0,
    duration: 2,
    isCaption: true,
    props: { text: 'Good evening' },
  })
  const track = (clips: TimelineClip[], more = {}) => ({
    ...emptyTrack({ id: 's', name: 'Untertitel', type: 'text' }),
    clips,
    ...more,
  })
  const file = track([caption('a'), caption('b')])
  expect(areFromElsewhere([file])).toBe(true)
  expect(areFromElsewhere([file, track([caption('cap_1')])])).toBe(false)
  expect(areFromElsewhere([{ ...file, hidden: true }])).toBe(false)
  expect(areFromElsewhere([])).toBe(false)
})
