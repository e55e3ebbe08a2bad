/*
 * Checks what a finished automatic film does to a project: most tests build a commit from one
 * small storyboard, apply its actions to an editor state and compare the tracks, starts, lengths
 * and volumes that come out. The storyboard and its shot and line ids are made once and shared, so
 * a test states just the assets, layout or project that differ. The title and language tests ask
 * materialOf directly, and the last ones run rewordCaptions on hand-made caption tracks.
 */
import { expect, test } from 'vitest'
import { captionLanguage } from '@/common/captions'
import { clip, project, run, track } from '@/common/editing/testing'
import { VIDEO_ENGINES } from '@/common/generation'
import { lowerPlan } from '@/common/plan'
import { defaultTracks, type EditorState } from '@/common/project'
import { textOf } from '@/common/text'
import { createSeriesBible, type Storyboard, storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { createManifest } from '../manifest'
import type { AutoAssets, LineAsset, ShotAsset } from '../records'
import { buildAutoCommit, type CommitRequest, commitFrameRate } from './build'
import { materialOf } from './material'
import { rewordCaptions } from './swap'

/**
 * Engines are chosen by what they can do, not by id. If none fits, reading id of undefined throws
 * while the file loads, before a single test runs.
 */
const VOICED = VIDEO_ENGINES.find(({ voicedClipHasLine }) => voicedClipHasLine)!.id
const OWN_SOUND = VIDEO_ENGINES.find(({ ownSound }) => ownSound)!.id
/**
 * shot() uses this engine unless told otherwise, which is why films of plain shots expect 16
 * frames per second further down.
 */
const SLOW = VIDEO_ENGINES.find(({ fps }) => fps === 16)!.id

const { storyboard } = storyboardFromModel({
  title: 'Am Meer',
  entities: [{ id: 'lea', kind: 'character', name: 'Lea' }],
  scenes: [
    {
      narration: [{ text: 'Das Meer ist heute ganz still und grau.' }],
      shots: [{ action: 'Wellen', sfx: 'Rauschen' }, { action: 'Lea winkt' }],
    },
  ],
}) as { storyboard: Storyboard }
/**
 * The ids come into being with the storyboard, so they are read back from it. Layouts and asset
 * maps must use these same ids, or a shot and its file don't meet.
 */
const [s1, s2] = storyboard.scenes[0]!.shots.map(({ id }) => id) as [string, string]
const line = storyboard.scenes[0]!.narration[0]!.id

const file = (mediaId: string) => ({ mediaId, url: mediaId, path: `/${mediaId}` })
/**
 * The overrides are spread last, so they win over the defaults, the file's own fields included.
 */
const shot = (mediaId: string, more: Partial<ShotAsset> = {}): ShotAsset => ({
  ...file(mediaId),
  kind: 'video',
  durationS: 4,
  engineId: SLOW,
  ...more,
})
const spoken = (durationS: number): LineAsset => ({
  ...file('voice'),
  durationS,
  text: 'Das Meer',
  speaker: 'narrator',
  voiceId: null,
  voiceProvider: null,
  voiceModel: null,
})

/**
 * The end is rounded to milliseconds to keep stray digits of a float sum out. The source is as
 * long as the place, so nothing is slowed down unless a test overrides sourceSeconds.
 */
const span = (id: string, startS: number, durationS: number) => ({
  id,
  sceneId: 'sc1',
  startS,
  durationS,
  endS: Number((startS + durationS).toFixed(3)),
  sourceSeconds: durationS,
})

/**
 * Overrides replace whole entries and aren't merged: a test that passes shots with one clip has
 * one clip, and then needs a layout without the second.
 */
function commit(assets: Partial<AutoAssets>, more: Partial<CommitRequest> = {}, state = project([])) {
  const built = buildAutoCommit({
    runId: 'r1',
    baseState: state,
    storyboard,
    layout: { shots: [span(s1, 0, 4), span(s2, 4, 4)], lines: [], totalSeconds: 8, warnings: [] },
    assets: { shots: { [s1]: shot('a'), [s2]: shot('b') }, lines: {}, sfx: {}, ...assets },
    ...more,
  })
  return { ...built, after: run(state, ...built.actions) }
}
/**
 * Gives undefined if no track has that name, which is how a test can say that a track was never
 * added.
 */
const clipsOn = ({ tracks }: EditorState, name: string) =>
  tracks
    .find((one) => one.name === name)
    ?.clips.map(({ start, duration, props }) => [start, duration, props?.volume])

test.each([
  ['at most 0.02 s after it, the clip speaks its line', 0.02, [[0, 4, 100]], undefined],
  ['0.03 s after it, the line gets a clip of its own', 0.03, [[0, 4, 0]], [[0.03, 3, 100]]],
])('a line that begins %s', (_, startS, video, voice) => {
  // The clip holds this very line, and whole. Up to the tolerance it speaks for itself and no
  // track of speech appears; beyond it the clip goes to 0 and the recording is heard instead, so
  // the words are never doubled.
  const voiced = shot('a', { engineId: VOICED, voiced: true, voicedWhole: true, voicedLineId: line })
  const { after } = commit(
    { shots: { [s1]: voiced }, lines: { [line]: spoken(3) } },
    { layout: { shots: [span(s1, 0, 4)], lines: [span(line, startS, 3)], totalSeconds: 4, warnings: [] } },
  )
  expect(clipsOn(after, 'KI-Video')).toEqual(video)
  expect(clipsOn(after, 'Sprecher')).toEqual(voice)
})

test('a clip whose mouth follows a recording doesn’t say it a second time', () => {
  // A clip of this engine is otherwise heard at 100, as the next test shows for its second shot.
  // The 0 expected here is thus due to lipsynced.
  const synced = shot('a', {
    engineId: OWN_SOUND,
    lipsynced: { from: '/raw', framesWithFace: 90, seconds: 4 },
  })
  const layout = { shots: [span(s1, 0, 4)], lines: [span(line, 0, 3)], totalSeconds: 4, warnings: [] }
  const { after } = commit({ shots: { [s1]: synced }, lines: { [line]: spoken(3) } }, { layout })
  expect([clipsOn(after, 'KI-Video'), clipsOn(after, 'Sprecher')]).toEqual([[[0, 4, 0]], [[0, 3, 100]]])
})

test('noises take the place of a clip’s own sound, and go down under words', () => {
  const own = shot('a', { engineId: OWN_SOUND })
  const sfx = { [s1]: { ...file('sea'), durationS: 2.5, text: 'Rauschen' } }
  // Just the first shot has a noise: its clip falls silent, while the second keeps its own sound
  // at 100.
  const quiet = commit({ shots: { [s1]: own, [s2]: { ...own, mediaId: 'b' } }, sfx })
  expect(clipsOn(quiet.after, 'KI-Video')).toEqual([
    [0, 4, 0],
    [4, 4, 100],
  ])
  expect(clipsOn(quiet.after, 'Geräusche')).toEqual([[0, 2.5, 70]])
  // Both outcomes pass: the track of noises may be left empty, or be gone altogether.
  const silenced = run(quiet.after, ...lowerPlan(quiet.after, 'Sound: keine').actions)
  expect(clipsOn(silenced, 'Geräusche') ?? []).toEqual([])
  // The line runs from 1 to 4 s and the noise from 0 to 2.5 s. They overlap in part, yet the whole
  // noise goes from 70 down to 30.
  const layout = { shots: [span(s1, 0, 4)], lines: [span(line, 1, 3)], totalSeconds: 4, warnings: [] }
  const loud = commit({ shots: { [s1]: own }, sfx, lines: { [line]: spoken(3) } }, { layout })
  expect(clipsOn(loud.after, 'Geräusche')).toEqual([[0, 2.5, 30]])
})

test('a film is heard behind pictures that somebody has silenced, and these stay silent', () => {
  const [main, sound] = defaultTracks()
  const clips = [clip('own', 0, 8)]
  const { after } = commit(
    {},
    {},
    project([
      { ...main!, clips },
      { ...sound!, muted: true },
    ]),
  )
  // The mute of the sound track is lifted so that the film can be heard, and the clip that was
  // there gets a gain of 0 in its place. Undefined stands for a clip without a gain as well as for
  // a track without clips.
  const gains = after.tracks.map(({ name, muted, clips: [one] }) => [name, muted, one?.audio?.clipGain])
  expect(gains).toEqual([
    ['KI-Video', false, undefined],
    ['Main Track', false, 0],
    ['Audio 1', false, undefined],
  ])
})

test('noises stay with their pictures when one of these is cut shorter', () => {
  const noise = (id: string) => ({ ...file(id), durationS: 2.5, text: 'Rauschen' })
  const { after } = commit(
    { sfx: { [s1]: noise('sea'), [s2]: noise('dog') } },
    {},
    project([track('t1', [])]),
  )
  // The film has moved into the empty track t1, so its pictures are found by that id and not by
  // the name of a new track.
  const clipId = after.tracks.find(({ id }) => id === 't1')!.clips[0]!.id
  const cut = run(after, { type: 'TRIM_AWAY_BEHIND', payload: { clipId, time: 2 } })
  // The cut at 2 s takes the last half second of the first noise, and the second one moves from 4
  // to 2.
  expect(clipsOn(cut, 'Geräusche')).toEqual([
    [0, 2, 70],
    [2, 2.5, 70],
  ])
})

test('neighbours that rounding has laid onto each other lie side by side; a real overlap ends the run', () => {
  const layout = (start: number) => ({
    layout: { shots: [span(s1, 0, 4), span(s2, start, 4)], lines: [], totalSeconds: 8, warnings: [] },
  })
  // An overlap of 0.001 s is within the 0.002 s that inRow allows, while 0.5 s makes it throw. The
  // start is expected at 4, the frame nearest to 3.999 at 16 frames per second.
  const { after } = commit({}, layout(3.999))
  expect(clipsOn(after, 'KI-Video')?.map(([start]) => start)).toEqual([0, 4])
  expect(() => commit({}, layout(3.5))).toThrow(/Videospur: clip .* starts at 3.500s/)
})

test('a clip that is hardly shorter than its words runs slower, and leaves nothing black', () => {
  // The place is 0.5 s longer than the file, more than the 0.1 s that placedClip lets pass, so 4 s
  // of film are stretched over 4.5 s at a rate of about 0.89.
  const place = { ...span(s1, 0, 4.5), sourceSeconds: 4 }
  const layout = { shots: [place], lines: [], totalSeconds: 4.5, warnings: [] }
  const [made] = commit({}, { layout }).after.tracks[0]!.clips
  expect(made).toMatchObject({ outPoint: 4, speed: { rate: expect.closeTo(4 / 4.5, 2) } })
  expect(made!.duration).toBeCloseTo(4.5, 1)
})

test('clips that meet on half a picture leave none between them black', () => {
  // At 30 frames per second the clips meet on frame 1708.5. Rounded apart, the first would start
  // at 1519 and last 189 frames, ending at 1708, while the second could begin at 1709: one black
  // frame.
  const layout = {
    shots: [span(s1, 50.635, 6.315), span(s2, 56.95, 4)],
    lines: [],
    totalSeconds: 61,
    warnings: [],
  }
  const { after } = commit(
    { shots: { [s1]: shot('a', { engineId: null }), [s2]: shot('b') } },
    { layout },
    project([track('v', [clip('c', 0, 1)])], { fps: 30 }),
  )
  const [[start, duration] = [], [next] = []] = clipsOn(after, 'KI-Video')!
  expect(start! + duration!).toBeCloseTo(next!, 6)
})

test('a film gets the size and rate that it needs, but never changes those of a project with clips', () => {
  // A shot that also has a raw file counts with 32, twice the 16 of its engine.
  expect(commitFrameRate(storyboard, { shots: { [s1]: shot('a', { raw: file('r') }) } })).toBe(32)
  expect(commit({}, {}, project([track('v', [])], { fps: 30 })).after.fps).toBe(16)
  // The hidden track is empty too, but the film must pass it over and take the free one.
  const used = project(
    [track('v', [clip('mine', 0, 5)]), { ...track('unseen', []), hidden: true }, track('free', [])],
    { fps: 30 },
  )
  used.canvasSettings = { ...used.canvasSettings, width: 1080, height: 1920 }
  const { after, summary } = commit({}, {}, used)
  expect(after.fps).toBe(30)
  expect(summary).toMatchObject({ ratioId: '9:16', fps: 30 })
  const scene = { ...used.compositions[0]!, id: 'scene', tracks: used.tracks }
  const empty = project([track('v', [])], { fps: 30 })
  // The open tracks are empty, but another composition holds clips, and that is enough to keep the
  // project's rate.
  const nested = { ...empty, compositions: [...empty.compositions, scene] }
  expect(commit({}, {}, nested).after.fps).toBe(30)
  // It begins behind what is there.
  expect(after.tracks.map(({ id, clips }) => [id, ...clips.map(({ start }) => start)])).toEqual([
    ['v', 0],
    ['unseen'],
    ['free', 5, 9],
  ])
})

test('under an own song the film begins with it, is heard, and no caption goes on over black', () => {
  // The project holds nothing but sound, so the film still sets the rate and starts at 0 instead
  // of behind the 180 s of the song.
  const song = track('a', [clip('song', 0, 180, { type: 'audio' })], { type: 'audio' })
  const muted = { ...track('m', []), muted: true }
  // It would end at 8.4 s, but the pictures end at 8, so 2 s of it are left.
  const captionClips = [clip('late', 6, 2.4, { type: 'text', isCaption: true })]
  const subtitled = { ...storyboard, brief: { ...storyboard.brief, subtitles: true } }
  const wish = { captionClips, storyboard: subtitled }
  // Both empty tracks are unfit for the film: one is turned down to 20, the other muted. onTrack
  // wants full gain and no mute.
  const trackControls = { low: { volume: 20 } }
  const film = project([track('low', []), muted, song], { fps: 30, trackControls })
  const { after } = commit({}, wish, film)
  expect(after.fps).toBe(16)
  expect(after.tracks.flatMap(({ id, clips }) => (id === 'm' || id === 'low' ? clips : []))).toEqual([])
  expect(clipsOn(after, 'KI-Video')?.map(([start]) => start)).toEqual([0, 4])
  expect(clipsOn(after, 'Untertitel')).toEqual([[6, expect.closeTo(2), 100]])
})

test('upscaling finds out how large a clip’s own picture is', () => {
  const { after } = commit({ shots: { [s1]: shot('a', { width: 832, height: 480 }), [s2]: shot('b') } })
  expect(after.media.map(({ id, width, height }) => [id, width, height])).toEqual([
    ['a', 832, 480],
    ['b', undefined, undefined],
  ])
})

test('two films in one project share no names', () => {
  const first = commit({})
  // The second film has the same run id and the same files as the first, so unique clip ids can't
  // come from those. Two clips per film make four.
  const second = commit({}, {}, first.after)
  const ids = second.after.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))
  expect(new Set(ids).size).toBe(4)
})

test.each([
  ['new', '', 'Am Meer\nFolge 1'],
  ['known', 'Die Insel', 'Die Insel\nFolge 3: Am Meer'],
])('the title card of a %s series', (_, title, text) => {
  // Without a series title the storyboard's own takes the first line and isn't repeated behind the
  // episode; with one, it follows the number.
  const brief = { ...DEFAULT_AUTO_BRIEF, videoTypeId: 'series', episodeNo: title ? 3 : 1 }
  const film = createManifest({ runId: 'r1', brief, storyboard })
  const { titleClip } = materialOf({ ...film, series: createSeriesBible({ title }) })
  expect(titleClip?.props?.text).toBe(text)
})

test('subtitles of a film in English are known as such when it gets German ones', () => {
  const brief = { ...DEFAULT_AUTO_BRIEF, language: 'en', subtitles: true }
  const film = createManifest({ runId: 'r1', brief, storyboard })
  const shots = { [s1]: shot('a'), [s2]: shot('b') }
  const { captionClips } = materialOf({
    ...film,
    assets: { ...film.assets, shots, lines: { [line]: spoken(3) } },
  })
  // Exactly one language may come out. Were there no captions at all, the set would be empty and
  // the test would fail.
  expect(new Set(captionClips?.map(captionLanguage))).toEqual(new Set(['en']))
})

test('other words in a clip stand in its subtitles, broken like all others, and in no others', () => {
  const caption = (id: string, start: number, duration: number, text = id) =>
    clip(id, start, duration, { type: 'text', isCaption: true, props: { text, color: '#ffff00' } })
  // The clip that gets new words is shown from 4 to 8 and from 12 to 16 s, so the second, third
  // and last captions lie over it and the other two must stay.
  const captions = [
    caption('before', 0, 4),
    caption('first', 4, 2, 'Lea: Das Meer'),
    caption('second', 6, 2),
    caption('after', 8, 2),
    caption('shown again', 12, 2),
  ]
  const made = { mediaId: 'made' }
  const clips = [clip('a', 0, 4), clip('b', 4, 4, made), clip('c', 8, 4), clip('again', 12, 4, made)]
  const english = [clip('en', 4, 4, { type: 'text', isCaption: true, props: { language: 'en' } })]
  const texts = [track('e', english, { type: 'text' }), track('t', captions, { type: 'text' })]
  // Ripple is on, while rewordCaptions deletes with forceRipple false: captions further back are
  // to keep their places.
  const film = project([...texts, track('v', clips)], { rippleMode: true })
  const entities = [{ ...storyboard.entities[0]!, id: 'lea', name: 'Lea' }]
  const manifest = { brief: DEFAULT_AUTO_BRIEF, storyboard: { ...storyboard, entities } }
  const after = (words: string) => {
    const [translated, { clips: changed = [] } = {}] = run(
      film,
      ...rewordCaptions(film, 'made', words, manifest),
    ).tracks
    expect(translated).toEqual(texts[0])
    expect(changed.every(({ props }) => props?.color === '#ffff00' && !props.wordTimes)).toBe(true)
    return changed.toSorted((a, b) => a.start - b.start).map(({ props }) => props?.text)
  }
  // The name returns where the old caption had one. The second showing began without a name and
  // gets none, though the words are the same.
  expect(after('Für niemanden, Toni. Geh schlafen!')).toEqual([
    'before',
    'Lea: Für niemanden Toni',
    'Geh schlafen',
    'after',
    'Für niemanden Toni',
    'Geh schlafen',
  ])
  // One short cue replaces the two captions that stood over the first showing.
  expect(after('Ja')).toEqual(['before', 'Lea: Ja', 'after', 'Ja'])
})

test.each<[string, object]>([
  ['light up', { props: { text: 'Das Meer', wordActive: { color: '#ff0000', times: [0, 3] } } }],
  ['lit up in earlier versions', { captionData: { text: 'Das Meer', words: [{ text: 'Das' }] } }],
])('captions whose spoken words %s say the new ones, each at its time', (_, look) => {
  const caption = clip('caption', 0, 4, { type: 'text', isCaption: true, ...look })
  const film = project([track('t', [caption]), track('v', [clip('a', 0, 4, { mediaId: 'made' })])])
  const manifest = { brief: DEFAULT_AUTO_BRIEF, storyboard }
  const [made] = run(film, ...rewordCaptions(film, 'made', 'Geh jetzt schlafen', manifest)).tracks[0]!.clips
  expect(textOf(made!)).toBe('Geh jetzt schlafen')
  const { captionData, props } = made!
  // Arrays must match in length too, so the old times [0, 3] would fail: three words need three
  // entries.
  expect(captionData?.words ?? props?.wordActive).toMatchObject(
    captionData
      ? [{ text: 'Geh' }, { text: 'jetzt' }, {}]
      : { times: [0, expect.any(Number), expect.any(Number)] },
  )
})
