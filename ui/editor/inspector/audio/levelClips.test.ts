/*
 * Runs levelClips against a real editor history and reads the autoLevel effect back from the
 * project. The mixer is replaced by one that yields computed tones, so differences in loudness are
 * known beforehand, while the loudness meter is the real one. Tests about changes made meanwhile
 * start levelClips without awaiting it, dispatch or start another wish, and await the first one
 * afterwards. Clips with a file need a stubbed desktopApi with an ffmpegEncodeAPI, or
 * canMeasureClip refuses them.
 */
import { expect, test, vi } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import { actionWith } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { clipsOfFilm, type MediaItem } from '@/common/project'
import { openEditor } from '@/making/world/projects/testing'
import { lastingWork } from '@/ui/editor/state'
import type { MixOptions } from '@/ui/render/mix'
import { levelAnew, levelClips } from './levelClips'

// One loud microphone left, a quiet one right, and another recording with a clap, in a page without sound.
vi.mock('@/ui/render/mix', () => ({
  Mixer: class {
    /**
     * Has to stay empty: `hear` throws after mixing if anything was skipped.
     */
    skipped = []
    constructor(readonly options: MixOptions) {}
    async *mix() {
      // `hear` mixes one clip alone on one track, so this is the clip being measured.
      const [clip] = this.options.tracks[0]!.clips
      const isLeft = clip!.audio?.effects?.channelFill?.mode === 'mono-left'
      // A sine of 48 samples per period, 1 kHz at 48,000 samples a second, two seconds long
      // whatever the clip's duration. 0.4 against 0.1 is 20 · log10(4), about 12 dB.
      const tone = Float32Array.from(
        { length: 96_000 },
        (_, n) => (isLeft ? 0.4 : 0.1) * Math.sin((n * 2 * Math.PI) / 48),
      )
      // A single sample at 20 · log10(0.9), about -0.9 dB: it raises the peak above a maxPeak of
      // -1 but hardly changes the loudness.
      if (clip!.mediaId === 'clap') tone[48_000] = 0.9
      // Both channels may share one array, since `hear` divides the samples into new ones.
      yield [tone, tone]
    }
    close() {}
  },
}))

test('two speakers of one recording, each on a microphone of their own, become equally loud', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const piece = (id: string, start: number, mode: string) =>
    clip(id, start, 2, {
      type: 'audio',
      mediaId: 'm',
      audio: { effects: { channelFill: { enabled: true, mode } } },
    })
  // The voice is told by medium and channel mode, so a and c are measured with one meter although
  // b lies between them.
  const clips = [piece('a', 0, 'mono-left'), piece('b', 2, 'mono-right'), piece('c', 4, 'mono-left')]
  const medium: MediaItem = { id: 'm', name: 'Interview', type: 'audio', path: '/Interview.wav' }
  const { history } = openEditor('/p', project([track('t', clips, { type: 'audio' })], { media: [medium] }))
  expect(await levelClips(clips, { targetLUFS: -23, maxPeak: -1 })).toMatchObject({ failures: '' })
  const gain = (id: string) => clipOf(history.getState(), id).audio?.effects?.autoLevel?.offsetDb
  // The right microphone is 12 dB quieter and needs that much more gain; a precision of 0 allows
  // for half a decibel.
  expect(Number(gain('b')) - Number(gain('a'))).toBeCloseTo(12, 0)
  expect(gain('c')).toBe(gain('a'))
})

test('a clip that was cut and put into a composition while it was measured gets its loudness in all pieces', async () => {
  const answer = clip('a', 0, 4, { mediaId: 'm', audio: { effects: {} } })
  const media: MediaItem[] = [{ id: 'm', name: 'Interview', type: 'video', path: '/Interview.mp4' }]
  const { history } = openEditor('/p', project([track('t', [answer])], { media }))
  const working = levelClips([answer], { targetLUFS: -23, maxPeak: -1 })
  // The clip that levelClips was given no longer exists under its id once this is done; the result
  // has to find the pieces a_a and a_b instead.
  history.dispatch({ type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } })
  history.dispatch({ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['a_a', 'a_b'], name: 'Szene' } })
  await working
  // clipsOfFilm is needed here as the pieces now lie inside the composition, not on the open
  // timeline.
  const levelled = clipsOfFilm(history.getState()).filter(({ audio }) => audio?.effects?.autoLevel)
  expect(levelled.map(({ id }) => id)).toEqual(['a_a', 'a_b'])
})

test('a sound that was laid beside its picture while it was measured gets the loudness', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const answer = clip('a', 0, 4, { mediaId: 'm', audio: { effects: {} } })
  const media: MediaItem[] = [{ id: 'm', name: 'Interview', type: 'video', path: '/Interview.mp4' }]
  const { history } = openEditor('/p', project([track('t', [answer])], { media }))
  const working = levelClips([answer], { targetLUFS: -23, maxPeak: -1 })
  history.dispatch(actionWith('EXTRACT_AUDIO_FROM_CLIP', { clipIds: ['a'] }))
  await working
  const levelled = clipsOfFilm(history.getState()).filter(({ audio }) => audio?.effects?.autoLevel)
  // The effect belongs to the clip that is heard, so the picture must not get it as well.
  expect(levelled.map(({ type }) => type)).toEqual(['audio'])
})

test('leaving a clip while it is measured is asked about, and of two wishes the later one holds', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const answer = clip('a', 0, 4, { mediaId: 'm', audio: { effects: {} } })
  const media: MediaItem[] = [{ id: 'm', name: 'Interview', type: 'video', path: '/Interview.mp4' }]
  const { history } = openEditor('/p', project([track('t', [answer])], { media }))
  const working = [-14, -23].map((targetLUFS) => levelClips([answer], { targetLUFS, maxPeak: -1 }))
  // Both calls name their work after the same clip ids, so the second stops the first and takes
  // its place.
  expect(Object.keys(lastingWork.get())).toHaveLength(1)
  await Promise.all(working)
  expect(clipOf(history.getState(), 'a').audio!.effects!.autoLevel).toMatchObject({ targetLUFS: -23 })
  // The stopped call must neither add an undo step nor leave an entry of lasting work behind.
  expect([history.historyStack.length, lastingWork.get()]).toEqual([2, {}])
})

test('a composition is as loud as a whole as it was levelled to', async () => {
  const scene = clip('a', 0, 4, { type: 'precomp', compositionId: 'scene' })
  const { history } = openEditor('/p', project([track('t', [scene])]))
  // A composition has no medium, and canMeasureClip accepts it without one.
  expect(await levelClips([scene], { targetLUFS: -14, maxPeak: -1 })).toMatchObject({ failures: '' })
  const levelled = clipOf(history.getState(), 'a')
  const { offsetDb } = levelled.audio!.effects!.autoLevel!
  // Without this, an offset of 0 would pass the next check too, as an unchanged volume of 1 is 0
  // dB.
  expect(offsetDb).toBeGreaterThan(3)
  expect(20 * Math.log10(clipVolumeAt(levelled, 1))).toBeCloseTo(Number(offsetDb))
})

test('speakers who are chosen together come out alike, also where somebody claps', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const speaker = (id: string, start: number, mediaId: string) =>
    clip(id, start, 2, { type: 'audio', mediaId, audio: { effects: {} } })
  const clips = [speaker('a', 0, 'clap'), speaker('b', 2, 'm')]
  const media = ['clap', 'm'].map((id): MediaItem => ({ id, name: id, type: 'audio', path: `/${id}.wav` }))
  const { history } = openEditor('/p', project([track('t', clips, { type: 'audio' })], { media }))
  // The clap is already over the limit of -1 dB, so its clip cannot rise from about -20 to -14
  // LUFS. Staying at least 1 dB below the target is what counts as held.
  expect(await levelClips(clips, { targetLUFS: -14, maxPeak: -1 })).toMatchObject({ isHeld: true })
  const [one, other] = ['a', 'b'].map(
    (id) =>
      clipOf(history.getState(), id).audio!.effects!.autoLevel as { measuredLUFS: number; offsetDb: number },
  )
  // Measured loudness plus offset is what each clip ends up at. The clip without a clap could
  // reach -14 by itself but is kept down to the level of the other.
  expect(other!.measuredLUFS + other!.offsetDb).toBeCloseTo(one!.measuredLUFS + one!.offsetDb, 0)
})

test('a camera that was set to lie beneath its recorder stays as far beneath', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const sound = (id: string, volume: number) =>
    clip(id, 0, 2, { type: 'audio', mediaId: id, audio: { volume, effects: {} } })
  // A sound follows the loudest one of its picture if its mean volume is less than half of that;
  // 20 against 100 is well below.
  const clips = [sound('camera', 20), sound('recorder', 100)]
  const media = clips.map(({ id }): MediaItem => ({ id, name: id, type: 'audio', path: `/${id}.wav` }))
  const linkedPairs = clips.map(({ id }) => ({
    videoClipId: 'picture',
    audioClipId: id,
    id1: 'picture',
    id2: id,
  }))
  const tracks = clips.map((one) => track(one.id, [one], { type: 'audio' }))
  const film = project([track('t', [clip('picture', 0, 2, { audio: { muted: true } })]), ...tracks], {
    media,
    linkedPairs,
  })
  const { history } = openEditor('/p', film)
  expect(await levelClips(clips, { targetLUFS: -23, maxPeak: -1 })).toMatchObject({ failures: '' })
  const [camera, recorder] = clips.map(({ id }) => clipOf(history.getState(), id))
  const { offsetDb } = recorder!.audio!.effects!.autoLevel!
  // The camera takes over the recorder's offset and keeps its volume of 20, so the distance
  // between them stays. Its own loudness is not measured.
  expect(camera!.audio).toMatchObject({ volume: 20, effects: { autoLevel: { offsetDb } } })
  // Also with another file.
  expect(levelAnew(camera!, camera!)).toBeUndefined()
})

test('of several clips that are made equally loud, one that gets another wish meanwhile keeps that, and the others go on', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  const clips = ['a', 'b'].map((id, i) => clip(id, 4 * i, 4, { mediaId: id, audio: { effects: {} } }))
  const media = ['a', 'b'].map((id): MediaItem => ({ id, name: id, type: 'video', path: `/${id}.mp4` }))
  const { history } = openEditor('/p', project([track('t', clips)], { media }))
  // Its work is named after both clips, so the wish for a alone does not stop it; it merely loses
  // its say over a.
  const all = levelClips(clips, { targetLUFS: -14, maxPeak: -1 })
  await levelClips([clips[0]!], { targetLUFS: -23, maxPeak: -1 })
  await all
  const targets = ['a', 'b'].map((id) => clipOf(history.getState(), id).audio?.effects?.autoLevel?.targetLUFS)
  // By the time the first call writes its result, a belongs to the later wish and is left out,
  // while b still gets -14.
  expect(targets).toEqual([-23, -14])
})
