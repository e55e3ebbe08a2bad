/*
 * Checks where a generated sound, film or picture ends up on the timeline and what is seen and
 * heard there afterwards. Most tests build a small project, pass a clip and a marker to
 * placeResult, and read the state back; some first send a tool with a fake `work` through runTool,
 * to see which recording and which seconds it is given. Simple projects are shadows over a fixed
 * state, while the talk tests use a real history so that undo works. Expected values such as "en
 * 25" name a medium and the second of it that is heard, which ties most cases to one calculation:
 * timeline second minus clip start plus in point.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { gainThrough } from '@/common/audio'
import { createEditorHistory, createShadow, type EditorAction, type OpenProject } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import {
  createEditorState,
  emptyTrack,
  findClip,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { createStore } from '@/common/store'
import { runScript } from '@/making/agent/testing'
import { type MediaTool, runTool } from './MediaTool'
import { addAIResultToTrack, placeBeside, placeResult } from './place'
import { forgetActions, type MarkerKey, markerAction, markerOf, sameLooks } from './results'
import { heardMedium } from './source'
import { backgroundRemoval, compression, imageUpscale, needsSound } from './tools/picture'
import { cutOutPicture, missingSides } from './tools/pictureEdits'
import { dubbing, voiceSwap } from './tools/soundEdits'
import { lipSync, translation } from './tools/speech'

const sound: MediaItem = { id: 's', name: 'Schritte', type: 'audio', path: '/s.wav', duration: 4 }
const film: MediaItem = { id: 'f', name: 'Frei', type: 'video', path: '/f.mp4', duration: 4 }
/**
 * Four seconds is also the length of both media above, so such a clip and a whole result cover the
 * same time unless a test says otherwise.
 */
const clip = (id: string, start: number): TimelineClip => ({ id, type: 'audio', start, duration: 4 })

const projectWith = (...clips: TimelineClip[]) => projectOn({}, ...clips)
/**
 * The shadow keeps applied actions to itself and state() shows them. The project below it can
 * therefore return a fixed state and have an apply that does nothing.
 */
const projectOn = (track: Partial<TimelineTrack>, ...clips: TimelineClip[]) =>
  createShadow({
    path: '/p',
    id: null,
    signal: new AbortController().signal,
    state: () => ({
      ...createEditorState(),
      media: [sound, film],
      tracks: [{ ...emptyTrack({ id: 'a', name: 'Audio 1', type: 'audio' }), ...track, clips }],
    }),
    apply() {},
    save: async () => false,
  })

// The sound needs 5 to 9 s. A clip at 10 leaves that free, while one at 4 lasts until 8 and is in
// the way. A muted track and one named as music are passed over although they are empty.
it.each([
  ['on a track with room there', {}, [clip('x', 10)], ['a']],
  ['on a new track where the others are taken', {}, [clip('x', 4)], ['a', expect.any(String)]],
  ['on a new track where the others are not heard', { muted: true }, [], ['a', expect.any(String)]],
  ['on a new track where the other is for music', { name: 'Musik' }, [], ['a', expect.any(String)]],
])('a sound made for a clip lies at its time, %s', (_, track, taken, tracks) => {
  const project = projectOn(track, ...taken)
  expect(placeBeside(project, 's', clip('film', 5))).toBe(5)
  const sounds = project.state().tracks.filter(({ type }) => type === 'audio')
  expect(sounds.map(({ id }) => id)).toEqual(tracks)
  // The last audio track is the right one to look at in all rows: it is either the sole track or
  // the one that was added.
  expect(sounds.at(-1)!.clips.find(({ mediaId }) => mediaId === 's')?.start).toBe(5)
})

// `begins` is the second of the clip's source at which the sound starts. With 60 and a clip that
// plays from 59, the first second has no sound, so it starts at 6 instead of 5 and lasts 4 s. At
// double speed one second on the timeline uses two of the sound, from 1 to 3. Where a clip plays
// on for longer than the sound, the sound ends at its own fourth second.
it.each([
  ['a part of its source', { inPoint: 1, duration: 2 }, 0, { duration: 2, inPoint: 1, outPoint: 3 }],
  [
    'it twice as fast',
    { inPoint: 1, duration: 1, speed: { rate: 2 } },
    0,
    { duration: 1, inPoint: 1, outPoint: 3 },
  ],
  ['more than the sound has', { inPoint: 1, duration: 9 }, 0, { duration: 3, inPoint: 1, outPoint: 4 }],
  [
    'more than the sound was made for',
    { inPoint: 59, duration: 5 },
    60,
    { start: 6, duration: 4, inPoint: 0 },
  ],
  ['what the sound was made for', { inPoint: 60, duration: 4 }, 60, { duration: 4, inPoint: 0, outPoint: 4 }],
])('a sound stays with the picture of a clip that plays %s', (_, film, begins, placed) => {
  const project = projectWith()
  placeBeside(project, 's', { ...clip('film', 5), ...film }, { begins })
  // The expected values are spread last, so a row can replace the usual start of 5.
  expect(project.state().tracks.flatMap(({ clips }) => clips)).toMatchObject([{ start: 5, ...placed }])
})

// Played backwards, the picture no longer runs with the sound, so the parts are put one after the
// other from 0 on: drums for 4 s, then the next at 4. Otherwise both lie at 5, where the clip
// begins.
it.each([
  ['under its clip', {}, [5, 5]],
  ['behind each other for a clip that runs backwards by now', { isReversed: true }, [0, 4]],
])('all tracks that a piece of music was parted into are placed, %s', (_, now, starts) => {
  const project = projectWith()
  project.apply([{ type: 'ADD_MEDIA', payload: { ...sound, id: 'drums' } }])
  // `others` holds the further files of the same result. They are placed before the one in
  // `mediaId`, as the expected order below shows.
  const marker = { at: 0, mediaId: 's', others: ['drums'] }
  expect(placeResult(project, { ...clip('film', 5), ...now }, marker, { isBeside: true })).toBe(starts[0])
  const placed = project.state().tracks.flatMap(({ clips }) => clips)
  expect(placed.map(({ mediaId, start }) => [mediaId, start])).toEqual([
    ['drums', starts[0]],
    ['s', starts[1]],
  ])
})

it('what was painted green comes silent and with its key, before the looks of its film', () => {
  const project = projectWith()
  const looks = [createEffectInstance('sepia')!]
  addAIResultToTrack(project, 'f', { effect: 'ultraKey', looks })
  const [placed] = project.state().tracks.flatMap(({ clips }) => clips)
  // The sound is turned down through the volume prop, and the key comes first in the order because
  // it has to find the plain green before sepia changes it.
  expect(placed!.props).toMatchObject({ volume: 0 })
  expect(placed!.effectInstances?.map(({ effectId, order }) => [effectId, order])).toEqual([
    ['ultraKey', 0],
    ['sepia', 1],
  ])
})

it.each([
  ['a film has the looks of the one that it was made from', 'video', undefined, true],
  ['a film that is still to be keyed has none', 'video', 'ultraKey', false],
  ['neither has a sound', 'audio', undefined, false],
] as const)('%s', (_, type, effect, isKept) => {
  const looks = { masterClipEffects: [createEffectInstance('sepia')!] }
  const project = projectWith()
  const result = type === 'video' ? film : sound
  // The looks are written to the medium and not to a clip, so they hold wherever the film is used.
  // A film that comes with an effect to be keyed and a sound both stay without them.
  project.apply(sameLooks({ type: 'video', ...looks }, { type, effect, mediaId: result.id }))
  const found = project.state().media.find(({ id }) => id === result.id)
  expect(found).toEqual({ ...result, ...(isKept && looks) })
})

// A square of 1000 needs a width of 1778 for 16:9, so 778 are missing, 389 on either side. A
// picture of 1600 by 900 needs a height of 2844 for 9:16, which leaves 972 above and below. A
// picture that has the ratio already yields null.
it.each([
  [{ width: 1000, height: 1000 }, 16 / 9, { left: 389, right: 389 }],
  [{ width: 1600, height: 900 }, 9 / 16, { up: 972, down: 972 }],
  [{ width: 1600, height: 900 }, 16 / 9, null],
])('%o lacks for a frame of %d: %o', (picture, ratio, sides) => {
  expect(missingSides(picture, ratio)).toEqual(sides)
})

// A clip is silenced when the new sound replaces its own and also lies under it. For a clip that
// runs backwards the sound is placed elsewhere, so muting would leave a silent gap.
it.each([
  ['is heard in its place', { isInstead: true }, {}, true],
  ['joins its own sound', {}, {}, undefined],
  ['lies elsewhere by now', { isInstead: true }, { isReversed: true }, undefined],
])('a clip falls silent only when what was made for it %s', (_, how, now, muted) => {
  const spoken = { ...clip('film', 5), ...now }
  const project = projectWith(spoken)
  placeResult(project, spoken, { at: 0, mediaId: 's' }, { isBeside: true, ...how })
  // Undefined, not false: the clip is expected to have no mute setting at all where it wasn't
  // silenced.
  expect(findClip(project.state().tracks, 'film')!.clip.audio?.muted).toBe(muted)
})

it('the parts of a song are as loud as the mixer has that', () => {
  const song = clip('song', 5)
  const project = projectWith(song)
  project.apply([{ type: 'SET_TRACK_VOLUME', payload: { trackId: 'a', volume: 50 } }])
  placeResult(project, song, { at: 0, mediaId: 's' }, { isBeside: true, isInstead: true })
  const { tracks, trackControls } = project.state()
  const home = tracks.find(({ clips }) => clips.some(({ mediaId }) => mediaId === 's'))!
  // A track volume of 50 is a gain of 0.5. The gain is measured on the track where the new sound
  // landed, because that may be another one than the song's.
  expect(gainThrough(home, tracks, trackControls)).toBe(0.5)
})

describe('what was made of a clip is shown in its place', () => {
  // The film is 60 s long and the clip shows 20 to 24 of it. A result with `begins: 20` therefore
  // fits the clip exactly with its four seconds.
  const street = { ...film, id: 'street', duration: 60 }
  const shown: TimelineClip = {
    ...clip('c', 3),
    type: 'video',
    mediaId: 'street',
    inPoint: 20,
    outPoint: 24,
    effectInstances: [createEffectInstance('sharpen')!],
  }
  const recorder: TimelineClip = { ...clip('r', 3), mediaId: 's' }
  const open = (
    medium: Partial<MediaItem> = {},
    look: Partial<TimelineClip> = {},
    sounds: TimelineClip[] = [],
  ) => {
    const project = projectWith(...sounds)
    const track = {
      ...emptyTrack({ id: 'v', name: 'Main Track', type: 'video' }),
      clips: [{ ...shown, ...look }],
    }
    const photo = { ...film, id: 'photo', type: 'image' as const, duration: undefined }
    project.apply([
      ...[{ ...street, ...medium }, photo].map((payload): EditorAction => ({ type: 'ADD_MEDIA', payload })),
      { type: 'ADD_TRACK', payload: { track } },
    ])
    const all = () => project.state().tracks.flatMap(({ clips }) => clips)
    // Images are left out because they make no sound although they aren't muted.
    const heard = () => all().filter((one) => !one.audio?.muted && one.type !== 'image')
    return { project, all, heard, now: () => findClip(project.state().tracks, 'c')!.clip }
  }
  // The clip keeps its place and length, while the in point changes from 20 to 0, as the result
  // has just the seconds that were shown.
  const place = { start: 3, duration: 4, inPoint: 0, outPoint: 4 }

  // The result brings a picture without a sound to be heard. What was heard before has to go on:
  // the street's own sound on a clip of its own, or the recorder that was there already. Where the
  // film had none, no clip may be added.
  it.each([
    ['its own sound', {}, {}, [], ['street 20']],
    ['its recorder', {}, { audio: { muted: true } }, [recorder], ['s 0']],
    ['no sound where it had none', { hasAudio: false }, {}, [], []],
  ])('with %s: a street without its car', (_, medium, look, sounds, sound) => {
    const { project, all, heard, now } = open(medium, look, sounds)
    expect(placeResult(project, now(), { at: 0, mediaId: 'f', begins: 20 }, {})).toBe(3)
    expect(now()).toMatchObject({ mediaId: 'f', ...place })
    // An absent in point counts as 0, which is how the recorder comes out as "s 0".
    expect(heard().map(({ mediaId, inPoint = 0 }) => `${mediaId} ${inPoint}`)).toEqual(sound)
    expect(heard().every(({ start, duration }) => start === 3 && duration === 4)).toBe(true)
    expect(all()).toHaveLength(1 + sound.length)
    // Moving the picture shows whether the separated sound is tied to it. The recorder row is left
    // out, since that clip was never linked to the picture.
    project.apply([{ type: 'MOVE_CLIP', payload: { clipId: 'c', trackId: 'v', newStart: 9 } }])
    if (sounds.length === 0) expect(heard().every(({ start }) => start === now().start)).toBe(true)
  })

  // The result covers 20 to 24 of the street. A clip that begins at 19 keeps one second of the
  // street before it, one that goes on until 25 keeps the last second behind it. A clip at 40
  // shares nothing with the result and keeps its source, so the result comes as a clip of its own.
  it.each([
    ['begins earlier', { start: 2, duration: 5, inPoint: 19, outPoint: 24 }, ['street 19', 'f 0']],
    ['ends later', { duration: 5, outPoint: 25 }, ['f 0', 'street 24']],
    ['shows something else', { inPoint: 40, outPoint: 44 }, ['street 40', 'f 0']],
  ])('a clip that %s by now', (_, look, films) => {
    const { project, all, now } = open({}, look)
    placeResult(project, now(), { at: 0, mediaId: 'f', begins: 20 }, {})
    const shown = all().filter(({ type }) => type === 'video')
    expect(shown.map(({ mediaId, inPoint }) => `${mediaId} ${inPoint}`)).toEqual(films)
  })

  it('the first result is shown again after a second one that was made of it', () => {
    const { project, all, now } = open()
    project.apply([{ type: 'ADD_MEDIA', payload: { ...film, id: 'f2' } }])
    // Each marker counts `begins` in the film that the clip played when it was made: 20 in the
    // street for the first result, 0 in f for the second one.
    const make = (key: MarkerKey, mediaId: string, begins: number) =>
      project.apply(markerAction(project, 'c', key, { mediaId, begins }))
    const show = (key: MarkerKey) => placeResult(project, now(), markerOf(now(), key)!, {})
    make('aiErase', 'f', 20)
    show('aiErase')
    make('aiBgRemove', 'f2', 0)
    show('aiBgRemove')
    expect(now()).toMatchObject({ mediaId: 'f2', ...place })
    // The marker still speaks of second 20 of the street while the clip plays f2 by now. The way
    // back through f has to be followed to find that both mean the same moment.
    expect(show('aiErase')).toBe(3)
    expect(now()).toMatchObject({ mediaId: 'f', ...place })
    // One picture and the street's separated sound: switching between results must not leave a
    // clip behind each time.
    expect(all()).toHaveLength(2)
  })

  it('a smaller file sounds as the clip did', () => {
    const { project, all, now } = open()
    // With `isHeard` the file's own sound is used, so nothing is separated and one clip remains.
    placeResult(project, now(), { at: 0, mediaId: 'f', begins: 20 }, { isHeard: true })
    expect(all()).toMatchObject([{ mediaId: 'f', ...place }])
    expect(now().audio?.muted).toBeFalsy()
  })

  it('what is green there goes before all its looks, once', () => {
    const { project, now } = open({ masterClipEffects: [createEffectInstance('sepia')!] })
    // The second round goes back to the street. The clip plays f from 0 by then, and second 0 of
    // the street lies 20 s before that, hence -20.
    for (const mediaId of ['f', 'street'])
      placeResult(
        project,
        now(),
        { at: 0, mediaId, begins: mediaId === 'f' ? 20 : -20, effect: 'ultraKey' },
        {},
      )
    // The key has to see the green before any look changes it, so it goes ahead of sepia, which
    // came with the medium, and of sharpen, which lay on the clip. Placing twice must not double
    // any of them.
    expect(now().effectInstances?.map(({ effectId }) => effectId)).toEqual(['ultraKey', 'sepia', 'sharpen'])
  })

  it('another film made of the same one has no holes where the first one is painted green', () => {
    const { project, now } = open()
    // Both results name the same film and the same second as their origin. That makes them
    // versions of one picture, between which the clip can change.
    const changeOf = { mediaId: 'street', from: 20, tool: 'x' }
    project.apply([
      { type: 'ADD_MEDIA', payload: { ...film, id: 'small', changeOf } },
      { type: 'UPDATE_MEDIA', payload: { mediaId: 'f', updates: { changeOf } } },
    ])
    // The key that comes with f belongs to its green. Left on the clip, it would cut holes into
    // the next film wherever that has such a colour, so the second placement has to take it away
    // while sharpen stays.
    placeResult(project, now(), { at: 0, mediaId: 'f', begins: 20, effect: 'ultraKey' }, {})
    placeResult(project, now(), { at: 0, mediaId: 'small', begins: 0 }, { isHeard: true })
    expect(now().mediaId).toBe('small')
    expect(now().effectInstances?.map(({ effectId }) => effectId)).toEqual(['sharpen'])
  })

  it('a film that stands gives its place to what was made of its picture, and that to the next one', async () => {
    // The clip is an image by type but still points at the film, from which it shows second 22.
    const { project, all, now } = open({}, { type: 'image', isFreezeFrame: true, freezeSourceTime: 22 })
    const sent: unknown[] = []
    for (const mediaId of ['photo', 'photo']) {
      const work: MediaTool['work'] = async ({ media }) => {
        sent.push(media?.id)
        return { name: mediaId, url: mediaId, kept: { mediaId, url: mediaId, path: mediaId } }
      }
      const media = project.state().media.find(({ id }) => id === now().mediaId)!
      const task = {
        signal: project.signal,
        clip: now(),
        media,
        project,
        throwIfCancelled() {},
        setPhase() {},
      }
      // Replacing `work` alone leaves the tool's own settings in force, so that runTool and
      // placeResult treat the result as they would in the program.
      const tool = { ...cutOutPicture, work }
      const marker = await runTool(tool, task as unknown as Parameters<typeof runTool>[1])
      placeResult(project, now(), { at: 0, ...marker }, tool)
      expect(now()).toMatchObject({ type: 'image', mediaId, start: 3, duration: 4 })
      // With the mark left on, the clip would still count as a still of a film although its medium
      // is a photo now.
      expect(now().isFreezeFrame).toBeUndefined()
    }
    // The second run gets the photo that the first one made, unlike the film tools further down,
    // which go back to the recording.
    expect(sent).toEqual(['street', 'photo'])
    expect(all()).toHaveLength(1)
  })

  it('a photo that was cropped, laid on its side and painted further fills the frame, as long as before', () => {
    const props = { scale: 180, posX: 40, opacity: 50, cropLeft: 30, flipH: true, rotation: 92 }
    const { project, now } = open({}, { type: 'image', mediaId: 'old', props })
    placeResult(project, now(), { at: 0, mediaId: 'photo' }, { isFilling: true })
    expect(now()).toMatchObject({ type: 'image', mediaId: 'photo', start: 3, duration: 4 })
    // Crop, mirroring, zoom and position are already part of the new picture and are reset, as
    // they would apply twice. Of the 92 degrees, the quarter turn is in the picture too and 2
    // remain. Opacity isn't part of the picture and stays.
    const there = { scale: 100, posX: 0, opacity: 50, cropLeft: 0, flipH: false, rotation: 2 }
    expect(now().props).toMatchObject(there)
  })
})

it('a made sentence lies at the playhead under a song, and the next one of its voice behind it', () => {
  const project = projectWith(clip('song', 0))
  const say = (id: string, spokenBy?: string): EditorAction => ({
    type: 'ADD_MEDIA',
    payload: { ...sound, id, duration: 2, spokenBy },
  })
  project.apply([
    say('late', 'Anna'),
    say('one', 'Anna'),
    say('two', 'Anna'),
    say('other', 'Ben'),
    say('steps'),
  ])
  const starts = ['late', 'one', 'two', 'other', 'steps'].map((id) => {
    // The playhead is set anew before each one, so a start other than 1 comes from the placing and
    // not from a moved playhead.
    project.apply([{ type: 'SET_PLAYHEAD', payload: id === 'late' ? 20 : 1 }])
    return addAIResultToTrack(project, id)
  })
  // The sentence two has the same voice as one, which lasts from 1 to 3, so it follows at 3. The
  // one at 20 is too far away to matter. Another voice and a sound without a speaker start at the
  // playhead, beside what is there.
  expect(starts).toEqual([20, 1, 3, 1, 1])
  // Entf takes away what was added last.
  const { tracks, selectedClipIds } = project.state()
  expect(selectedClipIds.map((id) => findClip(tracks, id)?.clip.mediaId)).toEqual(['steps'])
})

describe('a talk that gets another language', () => {
  it('is known to the assistant, by the names that stand here', async () => {
    // The scripted answer doesn't matter. What is examined is the first message of the request,
    // where the titles have to appear as they stand in the tools, so renaming a tool keeps both in
    // step.
    const { requests } = await runScript(['Dort.'], { instruction: 'Den Film bitte auf Englisch' })
    for (const { title } of [dubbing, translation])
      expect(requests[0]!.messages[0]!.content).toContain(`› ${title}`)
  })

  // It lies from 10 to 70 and plays 5 to 65 of the film, so the film's second is the timeline's
  // minus 5. At 30 s one hears second 25, the number that returns in most tests below.
  const talk: TimelineClip = {
    ...clip('talk', 10),
    type: 'video',
    mediaId: 'f',
    duration: 60,
    inPoint: 5,
    outPoint: 65,
    audio: { volume: 15 },
    props: { isSpeech: true },
  }
  // The settings of a dubbed voice: a sound beside the picture that takes the place of what was
  // spoken before.
  const spoken = { isHeard: true, isBeside: true, isInstead: true }

  // Builds on a real history instead of a shadow, because undo is tested as well. The voices last
  // 90 s like the film and share its clock unless `begins` says otherwise. The lips films last 60
  // s and match a film second of 5 when placed with `begins: 5`, so at 30 s they are at 20.
  function open() {
    const video = { ...emptyTrack({ id: 'v', name: 'Main Track', type: 'video' }), clips: [talk] }
    const media = [
      { ...film, duration: 90 },
      ...['en', 'en2'].map((id) => ({ ...sound, id, duration: 90, source: 'ai-generated' })),
      { ...sound, duration: 90 },
      ...['lips', 'lips2'].map((id) => ({ ...film, id, duration: 60, source: 'ai-generated' })),
    ]
    const history = createEditorHistory({ ...createEditorState(), media, tracks: [video] })
    const project: OpenProject = {
      path: '/p',
      id: null,
      signal: new AbortController().signal,
      apply: (actions, options) => void history.apply(actions, options),
      save: async () => false,
      state: history.getState,
    }
    const clips = () =>
      project
        .state()
        .tracks.flatMap((track) => track.clips)
        .toSorted((one, other) => one.start - other.start)
    return {
      project,
      undo: history.undo,
      clips,
      /** One that lasts from 30 to 40 s. */
      cutOutSentence() {
        for (const splitTime of [30, 40]) {
          // The last picture is the one to cut each time: after the cut at 30 it is the piece that
          // reaches from there to 70 and so contains 40.
          const film = clips().findLast(({ type }) => type === 'video')!
          project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: film.id, splitTime } }])
        }
      },
      /** What is heard at a second of the film, and at which of its own. */
      heardAt: (time: number) =>
        clips()
          .filter((clip) => !clip.audio?.muted && clip.start <= time && clip.start + clip.duration > time)
          .map((clip) => `${clip.mediaId} ${time - clip.start + (clip.inPoint ?? 0)}`),
    }
  }

  it('speaks it as loud as before, and goes on doing so in step after a cut', () => {
    const { project, clips, heardAt } = open()
    placeResult(project, talk, { at: 0, mediaId: 'en' }, spoken)
    // No `begins` is given, so the voice runs on the film's own clock and is at 25 just as the
    // film was.
    expect(heardAt(30)).toEqual(['en 25'])
    expect(clips().find(({ mediaId }) => mediaId === 'en')).toMatchObject({
      audio: { volume: 15 },
      props: { isSpeech: true },
    })
    project.apply([{ type: 'TRIM_CLIP_LEFT', payload: { clipId: 'talk', newStart: 20 } }])
    const [picture, voice] = clips()
    expect(picture).toMatchObject({ inPoint: 15, duration: 50 })
    // The start is compared with the picture's instead of a number, because trimming on the main
    // track may also move the picture. In point and length have to change with it, or the voice
    // would be out of step.
    expect(voice).toMatchObject({ start: picture!.start, inPoint: 15, duration: 50 })
  })

  it.each([
    ['another voice', 'en', spoken],
    ['another film', 'lips', { isHeard: true, isSpokenAnew: true }],
  ])('is left as it is while it is locked, and that is told: %s', (_, mediaId, how) => {
    const { project, heardAt } = open()
    // The lock comes before the placing, and the clip is read afterwards, so it is the locked one
    // that placeResult is given.
    project.apply([{ type: 'UPDATE_TRACK', payload: { trackId: 'v', updates: { locked: true } } }])
    const clip = project.state().tracks[0]!.clips[0]!
    expect(() => placeResult(project, clip, { at: 0, mediaId }, how)).toThrow('gesperrt')
    // The error alone wouldn't do: a half-finished change could have muted the film before the
    // refusal.
    expect(heardAt(30)).toEqual(['f 25'])
  })

  it('has only the latest noises under it, also while the picture is locked', () => {
    const { project, heardAt } = open()
    project.apply([{ type: 'UPDATE_TRACK', payload: { trackId: 'v', updates: { locked: true } } }])
    const film = findClip(project.state().tracks, 'talk')!.clip
    for (const mediaId of ['en', 'en2']) {
      // Without `isInstead` the noises join the talk and don't silence it, so nothing on the
      // locked track has to change. `earlier` names the former version, which has to give way to
      // the new one.
      placeResult(project, film, { at: 0, mediaId, earlier: ['en'] }, { isBeside: true })
      expect(heardAt(30).toSorted()).toEqual([`${mediaId} 25`, 'f 25'])
    }
  })

  // The mix lies on its own track from 0 to 80 and isn't linked to the talk. It must not be taken
  // for the talk's recorder, whether the talk carries its own sound or has had it moved to a
  // separate clip.
  it.each([false, true])('has the mix of the band below it under each version, parted: %s', (isParted) => {
    const { project, clips, heardAt } = open()
    if (isParted) project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
    const mix = { ...clip('mix', 0), mediaId: 's', duration: 80 }
    const track = { ...emptyTrack({ id: 'a', name: 'Audio 2', type: 'audio' }), clips: [mix] }
    project.apply([{ type: 'ADD_TRACK', payload: { track } }])
    // The third round repeats the second after its voice was deleted from the timeline. Placing
    // has to work from the marker alone then, without the former voice to take its place from.
    for (const mediaId of ['en', 'en2', 'en2']) {
      project.apply(markerAction(project, 'talk', 'aiVoiceSwap', { mediaId, earlier: ['en'] }))
      const now = findClip(project.state().tracks, 'talk')!.clip
      placeResult(project, now, markerOf(now, 'aiVoiceSwap')!, spoken)
      expect(heardAt(30).toSorted()).toEqual([`${mediaId} 25`, 's 30'])
      const clipId = clips().find((one) => one.mediaId === 'en2')?.id
      if (clipId) project.apply([{ type: 'DELETE_CLIP', payload: { clipId } }])
    }
  })

  it('has the second version alone where it was spoken anew, also in one sentence', () => {
    const { project, clips, heardAt, cutOutSentence } = open()
    placeResult(project, talk, { at: 0, mediaId: 'en' }, spoken)
    cutOutSentence()
    const sentence = clips().find(({ type, start }) => type === 'video' && start === 30)!
    project.apply([{ type: 'SELECT_CLIP', payload: sentence.id }])
    // The sentence shows the film from 25 on, and this voice begins at film second 20. At 35 s the
    // film is at 30, so the voice is at 10. The pieces before and after keep the first voice.
    placeResult(project, sentence, { at: 0, mediaId: 'en2', earlier: ['en'], begins: 20 }, spoken)
    expect([29, 35, 41].map(heardAt)).toEqual([['en 24'], ['en2 10'], ['en 36']])
    // Placing may rebuild clips, but the user's selection has to stay on the sentence.
    expect(project.state().selectedClipId).toBe(sentence.id)
  })

  // A film with new lips has the voice in its own sound, unless its marker names a sound it was
  // made for. That one is then heard on, and the film itself stays silent.
  it.each([
    ['with its own sound', {}, ['lips 20']],
    ['with the voice that lies beside it already', { audioMediaId: 'en' }, ['en 25']],
  ])('plays the film whose lips speak it %s', (_, made, heard) => {
    const { project, clips, heardAt } = open()
    project.apply(markerAction(project, 'talk', 'aiDubbedSound', { mediaId: 'en' }))
    placeResult(project, talk, { at: 0, mediaId: 'en' }, spoken)
    // The film second 5 is second 0 of the lips, so 30 s on the timeline is 20 in them.
    const marker = { at: 0, mediaId: 'lips', begins: 5, ...made }
    placeResult(project, clips()[0]!, marker, { isHeard: true, isSpokenAnew: true })
    expect(clips().filter(({ type }) => type === 'video')).toMatchObject([{ start: 10, mediaId: 'lips' }])
    expect(heardAt(30)).toEqual(heard)
    const film = clips()[0]!
    // The marker of the voice was written while the clip played f and is read from the clip that
    // plays lips. It has to survive the change of source, and its seconds still count in f, which
    // gives 25 again.
    placeResult(project, film, markerOf(film, 'aiDubbedSound')!, spoken)
    expect(heardAt(30)).toEqual(['en 25'])
  })

  it('has the next version alone also where the one before was forgotten', () => {
    const { project, clips, heardAt } = open()
    project.apply(markerAction(project, 'talk', 'aiDubbedSound', { mediaId: 'en' }))
    placeResult(project, clips()[0]!, { at: 0, mediaId: 'en' }, spoken)
    project.apply(forgetActions(project, clips()[0]!, 'aiDubbedSound'))
    const before = markerOf(clips()[0]!, 'aiDubbedSound')
    // Forgetting takes the medium out of the marker, while the voice itself still lies on the
    // timeline.
    expect(before?.mediaId).toBeUndefined()
    // Whatever is left of the old marker is passed along with the new medium, so that the voice
    // lying there can be recognised as the former version and replaced.
    placeResult(project, clips()[0]!, { ...before, at: 0, mediaId: 'en2' }, spoken)
    expect(heardAt(30)).toEqual(['en2 25'])
  })

  it('is forgotten by every piece of what it was made for', () => {
    const { project, clips, cutOutSentence } = open()
    project.apply(markerAction(project, 'talk', 'aiDubbedSound', { mediaId: 'en' }))
    cutOutSentence()
    const known = () => clips().filter((clip) => markerOf(clip, 'aiDubbedSound')?.mediaId).length
    // A cut copies the marker to the pieces. This makes sure of it, since the zero below would
    // otherwise prove nothing.
    expect(known()).toBeGreaterThan(1)
    project.apply(forgetActions(project, clips()[0]!, 'aiDubbedSound'))
    expect(known()).toBe(0)
  })

  // A medium that the project doesn't have yields null. A voice that begins at film second 70 has
  // nothing to say in a clip that ends at 65, so it is put at 70, the end of the talk. In neither
  // case may the voice that fits be removed for it.
  it.each([
    ['is gone', { mediaId: 'gone' }, null],
    ['says what is not shown any more', { mediaId: 'en2', begins: 70 }, 70],
  ])('keeps its voice when the next one %s', (_, next, start) => {
    const { project, clips, heardAt } = open()
    placeResult(project, talk, { at: 0, mediaId: 'en' }, spoken)
    expect(placeResult(project, clips()[0]!, { at: 0, earlier: ['en'], ...next }, spoken)).toBe(start)
    expect(heardAt(30)).toContain('en 25')
  })

  it.each([
    ['is linked to them', true],
    ['nobody has linked', false],
  ])('lets a recorder go on that %s below the pictures that keep their language', (_, isLinked) => {
    const { project, clips, heardAt, cutOutSentence } = open()
    cutOutSentence()
    const pictures = clips()
    // Makes a track with one clip that runs along with the whole talk. The volume of 40 and the
    // fade differ from the picture's values, so the test can tell from which of them the new voice
    // took its sound settings.
    const row = (id: string, name: string, mediaId: string): EditorAction => {
      const audio = { volume: 40, fadeIn: 2 }
      const clips = [{ ...talk, id, type: 'audio' as const, mediaId, props: {}, audio }]
      return { type: 'ADD_TRACK', payload: { track: { ...emptyTrack({ id, name, type: 'audio' }), clips } } }
    }
    project.apply([
      row('recorder', 'Audio 1', 's'),
      row('song', 'Musik', 'song'),
      ...pictures.flatMap(({ id }): EditorAction[] => [
        ...(isLinked ? [{ type: 'LINK_CLIPS' as const, payload: { clipId1: id, clipId2: 'recorder' } }] : []),
        { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: id, audio: { volume: 15, muted: true } } },
      ]),
    ])
    const sentence = clips().find(({ type, start }) => type === 'video' && start === 30)!
    // The pictures are muted already, so what has to fall silent here is the recorder. The song
    // runs beside it in the same way, linked to nothing, and has to be heard throughout.
    placeResult(project, sentence, { at: 0, mediaId: 'en' }, spoken)
    const voices = [29, 35, 41].map((time) => heardAt(time).toSorted())
    expect(voices).toEqual([
      ['s 24', 'song 24'],
      ['en 30', 'song 30'],
      ['s 36', 'song 36'],
    ])
    // Only the recorder begins with a fade.
    expect(clips().find(({ mediaId }) => mediaId === 'en')!.audio).toMatchObject({ volume: 40, fadeIn: 0 })
  })

  // Says that the larger film shows f from second 5 on. With the swap below, the clip plays a
  // medium that no marker of the clip has put there, and its recording must still be found.
  const changeOf = { mediaId: 'f', from: 5, tool: 'object-remove' }
  const larger = { clipId: 'talk', newMediaId: 'lips2', newInPoint: 0, newOutPoint: 60, sameTakeFrom: 0 }
  // The third column is the medium and second that the dubbing should be given. A film that a
  // service merely changed has no voice of its own, so the recording f is sent. Where the lips
  // speak anew, the voice in that film is what one hears, so it is sent itself.
  it.each<[string, boolean, unknown[], EditorAction[]?]>([
    ['beside a picture that a service has changed', false, ['f', 5]],
    [
      'beside one that was made larger since',
      false,
      ['f', 5],
      [
        { type: 'UPDATE_MEDIA', payload: { mediaId: 'lips2', updates: { changeOf } } },
        { type: 'REPLACE_CLIP_SOURCE', payload: larger },
      ],
    ],
    ['in a film whose lips speak anew', true, ['lips', 0]],
  ])('is translated from what is heard %s', async (_, speaks, recording, since = []) => {
    const { project, clips, heardAt } = open()
    project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
    project.apply(
      markerAction(project, 'talk', speaks ? 'aiLipSync' : 'aiErase', { mediaId: 'lips', begins: 5 }),
    )
    const film = clips().find(({ id }) => id === 'talk')!
    const marker = { at: 0, mediaId: 'lips', begins: 5 }
    placeResult(project, film, marker, speaks ? { isHeard: true, isSpokenAnew: true } : {})
    expect(heardAt(30)).toEqual([speaks ? 'lips 20' : 'f 25'])
    // The result of a second try isn't shown yet.
    if (!speaks)
      project.apply(markerAction(project, 'talk', 'aiErase', { mediaId: 'lips2', earlier: ['lips'] }))
    project.apply(since)
    const clip = findClip(project.state().tracks, 'talk')!.clip
    if (!speaks) {
      // Even when the changed picture is known to have no sound, the tool must not refuse the
      // clip, because heardMedium finds the recording that is heard beside it.
      const silent = { ...project.state().media.find(({ id }) => id === clip.mediaId)!, hasAudio: false }
      expect(needsSound(clip, heardMedium(project.state(), clip, silent))).toBeNull()
    }
    const sent: unknown[] = []
    const work: MediaTool['work'] = async (task) => {
      const begins = task.clip.inPoint!
      sent.push([task.media?.id, begins])
      const kept = { mediaId: 'en', url: 'en', path: 'en' }
      return { name: 'en', url: 'en', kept, marker: { begins } }
    }
    // The task is given the lips film on purpose. Whether `work` then receives f or lips is for
    // runTool to decide, and `sent` records it.
    const media = project.state().media.find(({ id }) => id === 'lips')!
    const nothing = () => {}
    const context = { throwIfCancelled: nothing, setPhase: nothing, setProgress: nothing, step: nothing }
    const tool = { ...dubbing, work }
    await runTool(tool, { ...context, signal: project.signal, clip, media, project })
    const now = findClip(project.state().tracks, 'talk')!.clip
    placeResult(project, now, markerOf(now, 'aiDubbedSound')!, tool)
    expect(sent).toEqual([recording])
    // Both ways end at 20: f is at 25 and was sent from 5 on, while lips is at 20 and was sent
    // from 0 on.
    expect(heardAt(30)).toEqual(['en 20'])
  })

  it('has a second voice say what was recorded, not what the first one said', async () => {
    const { project, clips, heardAt } = open()
    project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
    const sent: unknown[] = []
    for (const id of ['ann', 'bob']) {
      // Looks for the sound that can be heard at the time of the call. In the second round that is
      // ann and no longer the extracted recording, which is the situation to be tested.
      const heard = () => clips().find(({ type, audio }) => type === 'audio' && !audio?.muted)!
      const clip = heard()
      const work: MediaTool['work'] = async (task) => {
        const begins = task.clip.inPoint!
        sent.push([task.media?.id, begins])
        const item = { id, name: id, type: 'audio', duration: 50 } as const
        project.apply([{ type: 'ADD_MEDIA', payload: item }])
        return { name: id, url: id, kept: { mediaId: id, url: id, path: id }, marker: { begins } }
      }
      const media = project.state().media.find((item) => item.id === clip.mediaId)!
      const nothing = () => {}
      const context = { throwIfCancelled: nothing, setPhase: nothing, setProgress: nothing, step: nothing }
      const tool = { ...voiceSwap, work }
      await runTool(tool, { ...context, signal: project.signal, clip, media, project })
      placeResult(project, heard(), markerOf(heard(), 'aiVoiceSwap')!, tool)
    }
    // Had the second voice been made from the first, the medium would be ann with another second.
    // Both have to be the recording, or each round would copy the faults of the one before.
    expect(sent[1]).toEqual(sent[0])
    expect(heardAt(30)).toEqual(['bob 20'])
  })

  const speaking = { isHeard: true, isSpokenAnew: true }
  it.each([
    ['spoke anew', speaking, 'lips 20'],
    ['was changed', {}, 'f 25'],
  ])('speaks no earlier than its voice did beside the one before, also after it %s', (_, how, heard) => {
    const { project, clips, heardAt } = open()
    project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
    const { id: clipId } = clips().find(({ type }) => type === 'audio')!
    // Only the sound is shortened, so the picture still begins at 10 and is silent until 12. New
    // lips have a sound from their first frame on, and that must not fill the silence.
    project.apply([{ type: 'TRIM_CLIP_LEFT', payload: { clipId, newStart: 12 } }])
    // Listens at 11, where nothing was heard, and at 30. The talk is looked up anew for each call
    // because the first placement changes its source.
    const place = (mediaId: string, begins: number, how: Parameters<typeof placeResult>[3]) => {
      const now = clips().find(({ id }) => id === 'talk')!
      placeResult(project, now, { at: 0, mediaId, earlier: ['lips'], begins }, how)
      return [11, 30].map(heardAt)
    }
    expect(place('lips', 5, how)).toEqual([[], [heard]])
    // The second film is counted from the first one, which the clip plays by now, hence 0 instead
    // of 5.
    expect(place('lips2', 0, speaking)).toEqual([[], ['lips2 20']])
    // The count stays at three after two placements, so the second version has replaced the first
    // one's sound instead of adding to it.
    expect(clips()).toHaveLength(3)
    expect(clips().at(-1)!.audio).toMatchObject({ volume: 15 })
  })

  it.each([
    ['en', spoken],
    ['lips', speaking],
  ])('says all of it anew where its sound was cut in two: %s', (mediaId, how) => {
    const { project, clips, heardAt } = open()
    project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
    const { id: clipId } = clips().find(({ type }) => type === 'audio')!
    // The picture remains whole while its sound is in two pieces from here on. The new voice has
    // to cover both, not just the piece that is found first.
    project.apply([{ type: 'SPLIT_CLIP', payload: { clipId, splitTime: 30 } }])
    placeResult(project, clips()[0]!, { at: 0, mediaId, begins: 5 }, how)
    // At 20 and 45 s the film is at 15 and 40. Counted from 5 on, that is 10 and 35.
    expect([20, 45].map(heardAt)).toEqual([[`${mediaId} 10`], [`${mediaId} 35`]])
  })

  it('gets new lips while the recorder below goes on for the rest of a picture that was cut meanwhile', () => {
    const { project, clips, heardAt } = open()
    const recorder = { ...clip('recorder', 0), mediaId: 's', duration: 80 }
    const track = { ...emptyTrack({ id: 'a', name: 'Audio 1', type: 'audio' }), clips: [recorder] }
    project.apply([
      { type: 'ADD_TRACK', payload: { track } },
      { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'talk', audio: { muted: true } } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'talk', splitTime: 40 } },
    ])
    // The clips are sorted by start, so this is the piece from 10 to 40. The one behind it keeps
    // its old picture and needs the recorder from 40 on.
    const picture = clips().find(({ type }) => type === 'video')!
    placeResult(project, picture, { at: 0, mediaId: 'lips', begins: 5 }, speaking)
    // The recorder begins at 0 with its own second 0, so its seconds equal those of the timeline
    // before and after the new lips.
    expect([5, 30, 45].map(heardAt)).toEqual([['s 5'], ['lips 20'], ['s 45']])
  })

  // The second column is what is heard after the second run. Tools whose film carries the sound
  // give lips2, the others leave the recording f. The trim takes ten seconds off, and the main
  // track closes the gap, so the clip begins at 10 again with film second 15. At 30 s that is 35
  // in f and 20 in a film made from 15 on.
  it.each([
    [translation, 'lips2 20'],
    [lipSync, 'lips2 20'],
    [backgroundRemoval, 'f 35'],
    [compression, 'lips2 20'],
    [imageUpscale, 'f 35'],
    [cutOutPicture, 'f 35'],
  ])('$title is done once more from what was recorded, not from the first result', async (made, sound) => {
    const { project, clips, heardAt } = open()
    const sent: unknown[] = []
    async function translate(mediaId: string) {
      const clip = clips()[0]!
      const { media } = project.state()
      const work: MediaTool['work'] = async (task) => {
        const begins = task.clip.inPoint!
        sent.push([task.media?.id, begins])
        return {
          name: mediaId,
          url: mediaId,
          kept: { mediaId, url: mediaId, path: mediaId },
          // At first somebody wants nothing behind her, then white.
          marker: { begins, ...(made === backgroundRemoval && mediaId === 'lips' && { effect: 'ultraKey' }) },
        }
      }
      const task = { clip, media: media.find(({ id }) => id === clip.mediaId)!, project }
      const tool = { ...made, work }
      const [signal, nothing] = [project.signal, () => {}]
      const context = {
        signal,
        throwIfCancelled: nothing,
        setPhase: nothing,
        setProgress: nothing,
        step: nothing,
      }
      await runTool(tool, { ...task, ...context })
      placeResult(project, clips()[0]!, markerOf(clips()[0]!, made.marker)!, tool)
    }
    await translate('lips')
    // Just the background removal asks for a key in the first round. The other tools must not add
    // an effect.
    expect(clips()[0]!.effectInstances?.length ?? 0).toBe(made === backgroundRemoval ? 1 : 0)
    project.apply([{ type: 'TRIM_CLIP_LEFT', payload: { clipId: 'talk', newStart: 20 } }])
    await translate('lips2')
    // The second run starts from a clip that plays lips at 10. What is sent must be converted back
    // to the recording, where that moment is second 15.
    expect(sent).toEqual([
      ['f', 5],
      ['f', 15],
    ])
    expect(heardAt(30)).toEqual([sound])
    expect(clips().find(({ type }) => type === 'video')).toMatchObject({ mediaId: 'lips2', inPoint: 0 })
    // The second result comes without a key, so the one from the first round has to be gone from
    // all clips.
    expect(clips().flatMap(({ effectInstances = [] }) => effectInstances)).toEqual([])
  })

  it.each([
    ['the talks', false],
    ['their recorder', true],
  ])('fades from one new voice to the next as %s did', (_, isRecorded) => {
    const { project, clips } = open()
    // In the recorder row the pictures are muted and the fade lies between the two pieces of the
    // recorder. The new voices then have to take it over from there.
    if (isRecorded) {
      const recorder = { ...talk, id: 'recorder', type: 'audio', mediaId: 's' } as const
      const track = { ...emptyTrack({ id: 'r', name: 'Audio 1', type: 'audio' }), clips: [recorder] }
      const audio = { volume: 15, muted: true }
      project.apply([
        { type: 'ADD_TRACK', payload: { track } },
        { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'talk', audio } },
        { type: 'SPLIT_CLIP', payload: { clipId: 'recorder', splitTime: 30 } },
      ])
    }
    project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: 'talk', splitTime: 30 } }])
    const old = clips().filter(({ type }) => type === (isRecorded ? 'audio' : 'video'))
    const [clipId1, clipId2] = old.map(({ id }) => id) as [string, string]
    // The fade is taken over whole, with its kind and `beyondCut`, and not just its length.
    const fade = { duration: 0.5, type: 'constantPower', beyondCut: true } as const
    project.apply([{ type: 'ADD_AUDIO_CROSSFADE', payload: { clipId1, clipId2, ...fade } }])
    project.apply(markerAction(project, 'talk', 'aiDubbedSound', { mediaId: 'en' }))
    const pictures = clips().filter(({ type }) => type === 'video')
    // Each picture is looked up in the current state, because placing the first voice has changed
    // the project. The fade can be complete only when both voices lie there, as either end names
    // the id of the other.
    for (const { id } of pictures)
      placeResult(project, findClip(project.state().tracks, id)!.clip, { at: 0, mediaId: 'en' }, spoken)
    const [first, second] = clips().filter(({ mediaId }) => mediaId === 'en')
    expect(first!.crossfadeOut).toEqual({ ...fade, linkedClipId: second!.id })
    expect(second!.crossfadeIn).toEqual({ ...fade, linkedClipId: first!.id })
  })

  it.each(['picture', 'sound'])(
    'has one voice where its sound is cut later than its picture, by its %s',
    async (by) => {
      const { project, clips, heardAt, cutOutSentence } = open()
      project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
      cutOutSentence()
      const [before, sentence, after] = clips().filter(({ type }) => type === 'audio')
      project.apply([
        { type: 'TOGGLE_LINKED_SELECTION' },
        { type: 'ROLL_EDIT', payload: { leftClipId: before!.id, rightClipId: sentence!.id, editPoint: 31 } },
        { type: 'ROLL_EDIT', payload: { leftClipId: sentence!.id, rightClipId: after!.id, editPoint: 42 } },
      ])
      const clip = clips().find(({ start, type }) => start === 30 && type === 'video')!
      const chosen = by === 'picture' ? clip : clips().find(({ id }) => id === sentence!.id)!
      let ordered: TimelineClip | undefined
      const tool = {
        ...spoken,
        marker: 'aiVoiceSwap',
        work: async (task: { clip: TimelineClip }) => {
          ordered = task.clip
          return { kept: { mediaId: 'en' }, url: 'local-media:///en.wav', name: 'Anna' }
        },
      } as unknown as MediaTool
      const task = { project, clip: chosen, media: null, setPhase() {}, throwIfCancelled() {} }
      const marker = await runTool(tool, task as unknown as Parameters<typeof runTool>[1])
      // Whichever of the two was chosen, the tool is given the span of the sound: 11 s from 31 on.
      // With the picture's span, the last two seconds would keep the old voice.
      expect(ordered).toMatchObject({ start: 31, duration: 11 })
      placeResult(project, chosen, { at: 0, ...marker }, spoken)
      // The four moments lie half a second on either side of both cuts of the sound, so a voice
      // that begins or ends with the picture would be noticed.
      expect([30.5, 31.5, 41.5, 42.5].map(heardAt)).toEqual(
        ['f 25.5', 'en 26.5', 'en 36.5', 'f 37.5'].map((one) => [one]),
      )
    },
  )

  it.each([
    ['a translation', translation, null, ['lips 0.5', 'lips 13.5']],
    ['new lips', lipSync, null, ['lips 0.5', 'lips 13.5']],
    // Nobody pays for seconds that are heard as they were.
    ['lips in step with the sound itself', lipSync, 'f', ['f 23.5', 'f 36.5']],
  ])(
    'where it begins before its picture and ends behind it, nothing of a sound is lost: %s',
    async (...row) => {
      const [, made, audioMediaId, heard] = row
      const { project, clips, heardAt, cutOutSentence } = open()
      project.apply([{ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk' } }])
      cutOutSentence()
      const [before, sentence, after] = clips().filter(({ type }) => type === 'audio')
      project.apply([
        { type: 'TOGGLE_LINKED_SELECTION' },
        { type: 'ROLL_EDIT', payload: { leftClipId: before!.id, rightClipId: sentence!.id, editPoint: 28 } },
        { type: 'ROLL_EDIT', payload: { leftClipId: sentence!.id, rightClipId: after!.id, editPoint: 42 } },
      ])
      const clip = clips().find(({ start, type }) => start === 30 && type === 'video')!
      const ordered: unknown[] = []
      const work = async ({ clip: { inPoint: begins, duration } }: { clip: TimelineClip }) => {
        ordered.push(duration)
        // The made film gets the length that was ordered. If too little was ordered, the sound
        // would end too soon and the moments below would show it.
        project.apply([{ type: 'UPDATE_MEDIA', payload: { mediaId: 'lips', updates: { duration } } }])
        return { kept: { mediaId: 'lips' }, url: 'lips', name: 'lips', marker: { begins, audioMediaId } }
      }
      // The choice store holds which sound the lips should follow. A value of f names the
      // recording itself, and then its seconds stay as they were.
      const tool = { ...made, choice: createStore(audioMediaId), work } as unknown as MediaTool
      const media = project.state().media.find(({ id }) => id === 'f')!
      const task = { project, clip, media, setPhase() {}, throwIfCancelled() {} }
      const marker = await runTool(tool, task as unknown as Parameters<typeof runTool>[1])
      placeResult(project, clip, { at: 0, ...marker }, tool)
      expect(ordered).toEqual([audioMediaId ? 10 : 14])
      // With 14 s ordered, the film begins at film second 23, which is heard at 28 s. So 28.5 is
      // 0.5 in it and 41.5 is 13.5.
      expect([27.5, 28.5, 41.5, 42.5].map(heardAt)).toEqual(
        ['f 22.5', ...heard, 'f 37.5'].map((one) => [one]),
      )
      const shown = { start: 30, duration: 10, mediaId: 'lips' }
      // The picture keeps its own 10 s although the film made for it is longer. The rest is there
      // for the sound alone.
      expect(findClip(project.state().tracks, clip.id)!.clip).toMatchObject(shown)
    },
  )

  it('has one voice where each microphone of the film lay on a track, above its music', () => {
    const { project, clips, heardAt } = open()
    // The first entry names no medium and is heard as the film's own sound, the second one is a
    // separate recording. Both are the same talk and have to give way to one new voice.
    const tracks = [{ title: 'Kamera' }, { title: 'Anstecker', medium: { id: 's' } }]
    const song = { ...clip('song', 10), mediaId: 'song', duration: 60, essentialSoundType: 'music' } as const
    const track = { ...emptyTrack({ id: 'm', name: 'Musik', type: 'audio' }), clips: [song] }
    project.apply([
      { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'talk', tracks } },
      { type: 'ADD_TRACK', payload: { track } },
      { type: 'LINK_CLIPS', payload: { clipId1: 'talk', clipId2: 'song' } },
    ])
    expect(heardAt(30).toSorted()).toEqual(['f 25', 's 25', 'song 20'])
    placeResult(project, clips().find(({ id }) => id === 'talk')!, { at: 0, mediaId: 'en' }, spoken)
    expect(heardAt(30).toSorted()).toEqual(['en 25', 'song 20'])
  })

  it.each([
    ['its picture', 'talk', ['en 25']],
    ['its recorder', 'recorder', ['en 25']],
    ['its camera', 'camera', ['en 25']],
    ["one guest's own microphone", 'guest', ['en 25', 's 25']],
  ])(
    'has one voice, as loud as the recorder, where the camera is heard below that: by %s',
    (_, from, heard) => {
      const { project, clips, heardAt } = open()
      // All of these run in step with the talk and are linked to it. The differing volumes show
      // whose the new voice has taken.
      const beside = (id: string, mediaId: string, volume: number): EditorAction[] => {
        const clip = { ...talk, id, type: 'audio', mediaId, audio: { volume } } as const
        const track = { ...emptyTrack({ id: `${id}s`, name: id, type: 'audio' }), clips: [clip] }
        const link = { clipId1: 'talk', clipId2: id }
        return [
          { type: 'ADD_TRACK', payload: { track } },
          { type: 'LINK_CLIPS', payload: link },
        ]
      }
      project.apply([
        ...beside('camera', 'f', 20),
        ...beside('recorder', 's', 100),
        ...(from === 'guest' ? beside('guest', 'lapel', 100) : []),
        { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'talk', audio: { muted: true } } },
      ])
      const { clip } = findClip(project.state().tracks, from)!
      placeResult(project, clip, { at: 0, mediaId: 'en' }, spoken)
      expect(heardAt(30).toSorted()).toEqual(heard)
      // 100 is the volume of the recorder. The camera's 20 would make the new voice far too quiet,
      // even where the camera is the clip that was chosen.
      expect(clips().find(({ mediaId }) => mediaId === 'en')!.audio).toMatchObject({ volume: 100 })
    },
  )

  it.each(['talk', 'recorder'])(
    'has one voice where camera and recorder are both heard: by its %s',
    (from) => {
      const { project, heardAt } = open()
      const recorder = { ...talk, id: 'recorder', type: 'audio', mediaId: 's' } as const
      const track = { ...emptyTrack({ id: 'r', name: 'Audio 1', type: 'audio' }), clips: [recorder] }
      project.apply([
        { type: 'ADD_TRACK', payload: { track } },
        { type: 'LINK_CLIPS', payload: { clipId1: 'talk', clipId2: 'recorder' } },
      ])
      // Neither sound is muted beforehand. Replacing the chosen one alone would leave the old
      // language to be heard from the other.
      placeResult(project, findClip(project.state().tracks, from)!.clip, { at: 0, mediaId: 'en' }, spoken)
      expect(heardAt(30)).toEqual(['en 25'])
    },
  )

  // The recorder lasts until 70.8 in the first row and begins at 9 in the second, while the
  // picture has 10 to 70. The voice has to follow the recorder there, or the old words would be
  // missing at the edges.
  it.each([
    ['goes on over the next picture', { duration: 60.8, outPoint: 65.8 }, [11, 70.5]],
    ['begins under the one before', { start: 9, duration: 61, inPoint: 4 }, [9.5, 69]],
  ])('is spoken as long as its recorder, which %s', (_, cut, times) => {
    const { project, heardAt } = open()
    const recorder = { ...talk, ...cut, id: 'recorder', type: 'audio', mediaId: 's' } as const
    const track = { ...emptyTrack({ id: 'r', name: 'Audio 1', type: 'audio' }), clips: [recorder] }
    project.apply([
      { type: 'ADD_TRACK', payload: { track } },
      { type: 'LINK_CLIPS', payload: { clipId1: 'talk', clipId2: 'recorder' } },
      { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'talk', audio: { muted: true } } },
    ])
    placeResult(project, findClip(project.state().tracks, 'talk')!.clip, { at: 0, mediaId: 'en' }, spoken)
    // Picture and recorder share the offset of 5 in both rows, so the voice is at 65.5 at the
    // moment 70.5 and at 4.5 at the moment 9.5.
    expect(times.map(heardAt)).toEqual(times.map((time) => [`en ${time - 5}`]))
  })

  // Without `isHeard` this is a sound parted from one clip. It replaces what that clip sounds
  // like, not what is linked to it, so the song stays even on a track that isn't named as music.
  const parted = { isBeside: true, isInstead: true }
  it.each([
    ['the talk is translated', 'talk', spoken, 'Musik', ['en 25', 'song 25']],
    ['the song is parted', 'song', parted, 'Audio 1', ['en 25', 'f 25']],
    ["the picture's own sound is parted", 'talk', parted, 'Audio 1', ['en 25', 'song 25']],
  ])('leaves a song alone that is linked to it, where %s', (_, from, how, name, heard) => {
    const { project, heardAt } = open()
    const song = { ...talk, id: 'song', type: 'audio', mediaId: 'song' } as const
    project.apply([
      {
        type: 'ADD_TRACK',
        payload: { track: { ...emptyTrack({ id: 'm', name, type: 'audio' }), clips: [song] } },
      },
      { type: 'LINK_CLIPS', payload: { clipId1: 'talk', clipId2: 'song' } },
    ])
    // In the second row the chosen clip is the song itself, which gives way while the talk goes
    // on.
    placeResult(project, findClip(project.state().tracks, from)!.clip, { at: 0, mediaId: 'en' }, how)
    expect(heardAt(30).toSorted()).toEqual(heard)
  })

  const say = (from: string, mediaId: string, key: MarkerKey = 'aiDubbedSound') => ({ from, mediaId, key })
  // Each row is a series of results placed one after the other. Whichever clip they were ordered
  // from, and under whichever marker, the last one has to be heard alone.
  it.each([
    ['its picture', [say('talk', 'en')], ['en 25']],
    ['the recorder', [say('recorder', 'en')], ['en 25']],
    ['its picture and the recorder', [say('talk', 'en'), say('recorder', 'en2')], ['en2 25']],
    ['the recorder and its picture', [say('recorder', 'en'), say('talk', 'en2')], ['en2 25']],
    ['another voice', [say('talk', 'en'), say('talk', 'en2', 'aiVoiceSwap')], ['en2 25']],
    ['the same twice', [say('talk', 'en'), say('talk', 'en')], ['en 25']],
    ['a translated film', [say('talk', 'en'), say('talk', 'lips', 'aiDubbing')], ['lips 20']],
  ])('has one voice where a recorder was heard with it, until undone, by %s', (_, spokenBy, heard) => {
    const { project, clips, heardAt, undo } = open()
    const recorder = { ...talk, id: 'recorder', type: 'audio', mediaId: 's', audio: { volume: 40 } } as const
    const track = { ...emptyTrack({ id: 'r', name: 'Audio 1', type: 'audio' }), clips: [recorder] }
    project.apply([
      { type: 'ADD_TRACK', payload: { track } },
      { type: 'LINK_CLIPS', payload: { clipId1: 'talk', clipId2: 'recorder' } },
      { type: 'UPDATE_CLIP_AUDIO', payload: { clipId: 'talk', audio: { volume: 15, muted: true } } },
    ])
    expect(heardAt(30)).toEqual(['s 25'])
    let before: TimelineTrack[] = []
    let now = Date.now()
    // Each call returns a later time than the one before. Steps that the test makes within the
    // same millisecond can thus still be told apart by their time.
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => now++)
    // Registered on the test itself, so the real clock returns also when an expectation fails.
    onTestFinished(() => clock.mockRestore())
    for (const { from, mediaId, key } of spokenBy) {
      project.apply(markerAction(project, from, key, { mediaId, begins: mediaId === 'lips' ? 5 : 0 }))
      // Taken after the marker was written and before the result is placed, so the undo at the end
      // is measured against the placing alone.
      before = project.state().tracks
      const { clip } = findClip(before, from)!
      placeResult(
        project,
        clip,
        markerOf(clip, key)!,
        mediaId === 'lips' ? { isHeard: true, isSpokenAnew: true } : spoken,
      )
    }
    expect(heardAt(30)).toEqual(heard)
    // The recorder's 40 has to be handed on from voice to voice. The 15 of the muted picture must
    // not come back when the second one is ordered from there.
    for (const { audio } of clips().filter(({ mediaId }) => mediaId?.startsWith('en')))
      expect(audio?.volume).toBe(40)
    undo()
    // Placing changes several clips at once, yet one undo has to restore all tracks. Leftovers
    // such as a muted recorder would show up here.
    expect(project.state().tracks).toEqual(before)
  })
})
