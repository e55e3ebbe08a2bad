import { describe, expect, test } from 'vitest'
import { createEditorState, type EditorState, type MediaItem } from '@/common/project'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

const film: MediaItem = { id: 'm', name: 'Film', type: 'video', duration: 20 }

describe('a new clip', () => {
  const state = project([track('v2', [clip('A', 0, 5), clip('B', 8, 2)])])
  const add = (start: number): EditorAction => ({
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: 'v2', clip: clip('new', start, 2) },
  })

  test.each([[], ['audio' as const]])('photos over a film cover no titles, below %s', (...top) => {
    const film = track('film', [clip('A', 0, 60)], { isMainTrack: true })
    const names = track('names', [
      clip('name', 0, 9, { type: 'graphic' }),
      clip('line', 9, 9, { type: 'shape' }),
    ])
    const state = project([
      ...top.map((type) => track('music', [clip('song', 0, 60, { type })], { type })),
      track('t', [clip('title', 0, 9, { type: 'text' })], { type: 'text' }),
      names,
      film,
    ])
    const photo: MediaItem = { id: 'p', name: 'Foto', type: 'image' }
    const { tracks } = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: [photo], placement: 'atPlayhead' },
    })
    expect(tracks.map(({ clips }) => clips[0]!.type)).toEqual([...top, 'text', 'graphic', 'image', 'video'])
  })

  test.each([
    ['a logo that lies above its titles', 30, ['logo', 'title', 'p', 'A']],
    ['a cutaway that covers its titles, which it would vanish behind', 100, ['p', 'logo', 'title', 'A']],
  ])('a photo that is laid over a film with %s is seen', (_, scale, order) => {
    const state = project([
      track('l', [clip('logo', 0, 60, { type: 'image', mediaId: 'logo', props: { scale } })]),
      track('t', [clip('title', 0, 9, { type: 'text', mediaId: 'title' })]),
      track('film', [clip('A', 0, 60, { mediaId: 'A' })], { isMainTrack: true }),
    ])
    const { tracks } = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: [{ id: 'p', name: 'Foto', type: 'image' }], placement: 'atPlayhead' },
    })
    expect(tracks.map(({ clips }) => clips[0]!.mediaId)).toEqual(order)
  })

  test('the layers of a template lie over the film in their order, and below its captions', () => {
    const clips = [clip('name', 0, 4, { type: 'text' }), clip('bar', 0, 4, { type: 'shape' })]
    const captions = track('captions', [clip('caption', 0, 4, { type: 'text' })], { type: 'text' })
    const captioned = { ...state, tracks: [captions, ...state.tracks] }
    const { tracks } = run(captioned, { type: 'IMPORT_MOGRT', payload: { clips } })
    expect(tracks.map((one) => one.clips[0]!.id)).toEqual(['caption', 'name', 'bar', 'A'])
    // The picture behind them too, when another template has come before.
    const behind = [...clips, clip('back', 0, 4, { type: 'image' })]
    const twice = run({ ...captioned, tracks }, { type: 'IMPORT_MOGRT', payload: { clips: behind } })
    const order = twice.tracks.map((one) => one.clips[0]!.id)
    expect(order).toEqual(['caption', 'name', 'bar', 'back', 'name', 'bar', 'A'])
  })

  test.each(['video', 'audio'] as const)('%s put at markers ends where the next one begins', (type) => {
    const at = (time: number, label = '') => ({ id: `m${time}`, time, label, color: '#fff' })
    // A film that is new has no track for sounds yet.
    const state = project([track('t1', [], { isMainTrack: true })], {
      markers: [at(0), at(3, 'Marker 2'), at(5, 'Strand')] as never,
    })
    const item = { ...film, type }
    const { tracks } = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: [item, item, item], placement: 'atMarkers' },
    })
    const own = tracks.find((track) => track.type === type)!
    expect(own.clips.map(({ start, duration }) => [start, duration])).toEqual([
      [0, 5],
      [5, 20],
      [25, 20],
    ])
  })

  test('put at markers begins at its In mark and leaves no black before the next one', () => {
    const at = (time: number) => ({ id: `m${time}`, time, label: '', color: '#fff' })
    const photo: MediaItem = { id: 'p', name: 'Foto', type: 'image' }
    const state = project([track('t1', [], { isMainTrack: true })], {
      markers: [0, 3.05, 6.1, 9.15].map(at) as never,
      sourceMarks: { m: { in: 4, out: 7 } },
    })
    const payload = {
      mediaItems: [film, photo, { ...film, id: 'n', duration: 2 }, film],
      placement: 'atMarkers',
    }
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload } as EditorAction)
    const ranges = tracks[0]!.clips.map(({ start, duration, inPoint }) => [start, duration, inPoint])
    expect(ranges.flat().map((time) => Math.round(time! * 100) / 100)).toEqual(
      [
        [0, 3.05, 4],
        [3.05, 3.05, 0],
        [6.1, 2, 0],
        [9.15, 3, 4],
      ].flat(),
    )
  })

  test('leave each marker to a picture, wherever the song was chosen', () => {
    const markers = [0, 3, 6].map((time) => ({ id: `m${time}`, time, label: '', color: '#fff' }))
    const photo: MediaItem = { id: 'p', name: 'Foto', type: 'image' }
    const song = { ...film, id: 's', type: 'audio' as const, duration: 30 }
    const payload = { mediaItems: [song, photo, photo, photo], placement: 'atMarkers' }
    const state = project([track('t1', [], { isMainTrack: true })], { markers: markers as never })
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload } as EditorAction)
    expect(tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[0, 3, 6], [0]])
  })

  test('play their song with them, and not under the film that stands before', () => {
    const photo: MediaItem = { id: 'p', name: 'Foto', type: 'image' }
    const song = { ...film, id: 's', type: 'audio' as const, duration: 30 }
    const state = project([track('t1', [clip('A', 0, 20)], { isMainTrack: true })])
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload: { mediaItems: [song, photo] } })
    expect(tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[0, 20], [20]])
  })

  test.each([
    ['of a longer file', { in: 2, out: 100 }, [2, 20]],
    ['behind its end', { in: 30 }, [0, 20]],
  ])('is laid as far as its file reaches where its marks are %s', (_, marks, range) => {
    const state = project([track('t1', [], { isMainTrack: true })], { sourceMarks: { m: marks } })
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload: { mediaItems: [film] } })
    const { inPoint, outPoint } = tracks[0]!.clips[0]!
    expect([inPoint, outPoint]).toEqual(range)
  })

  test('put at a marker right behind another one touches it, and a cut before it shows no black', () => {
    const at = (time: number) => ({ id: `m${time}`, time, label: '', color: '#fff' })
    const films = [3.98, 4].map((duration, i) => ({ ...film, id: `m${i}`, duration }))
    const state = project([track('t1', [], { isMainTrack: true })], {
      fps: 25,
      markers: [at(0), at(4)] as never,
    })
    const laid = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: films, placement: 'atMarkers' },
    })
    const [first] = laid.tracks[0]!.clips
    const cut = run(laid, { type: 'TRIM_AWAY_BEHIND', payload: { clipId: first!.id, time: 2 } })
    expect([laid, cut].map((one) => one.tracks[0]!.clips[1]!.start)).toEqual([3.98, 2])
    // Films of today may have such a gap.
    const apart = [
      { ...first!, duration: 3.98 },
      { ...laid.tracks[0]!.clips[1]!, start: 4 },
    ]
    const gap = project([track('t1', apart, { isMainTrack: true })], { fps: 25 })
    const closed = run(gap, { type: 'TRIM_AWAY_BEHIND', payload: { clipId: first!.id, time: 2 } })
    expect(closed.tracks[0]!.clips[1]!.start).toBeCloseTo(2)
  })

  test.each([
    { times: [30], goesOver: true },
    { times: [0, 30], goesOver: false },
  ])('put at markers $times goes over only into one that it touches', ({ times, goesOver }) => {
    const markers = times.map((time) => ({ id: `m${time}`, time, label: '', color: '#fff' }))
    const state = project([track('t1', [], { isMainTrack: true })], { markers: markers as never })
    const { tracks } = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: [film, film], placement: 'atMarkers', transition: 'crossDissolve' },
    })
    const [one, other] = tracks[0]!.clips
    expect([Boolean(one!.transitionOut), Boolean(other!.transitionIn)]).toEqual([goesOver, goesOver])
  })

  test('of a film is silent where sounds are not wanted', () => {
    const state = project([track('t1', [], { isMainTrack: true })])
    const payload = { mediaItems: [film, { ...film, type: 'audio' as const }], ignoreAudio: true }
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload })
    expect(tracks.flatMap(({ clips }) => clips.map(({ audio }) => audio?.muted))).toEqual([true])
  })

  test.each([
    [4, 10],
    [5, 5],
    [6, 6],
    [4.99999, 5],
  ])('sent to %s lands at %s', (start, at) => {
    const added = run(state, add(start))
    expect(clipOf(added, 'new').start).toBe(at)
    expect(added.projectDuration).toBeGreaterThanOrEqual(at + 2)
    expect(added.compositions[0]!.tracks).toBe(added.tracks)
  })

  test.each(['locked', 'hidden'])('of a film gets a track of its own where the only one is %s', (off) => {
    const state = project([track('t1', [clip('A', 0, 5)], { [off]: true })], {
      media: [film],
      playheadPosition: 3,
    })
    const { tracks } = run(state, { type: 'ADD_MEDIA_TO_TIMELINE', payload: { mediaId: 'm' } })
    expect(tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[3], [0]])
  })

  test('of many films goes on behind the main track, whatever lies above it', () => {
    const state = project([track('shape', [clip('A', 0, 5)]), track('t1', [], { isMainTrack: true })])
    const { tracks } = run(state, { type: 'ADD_CLIPS_BATCH', payload: { mediaItems: [film, film] } })
    expect(tracks.map(({ clips }) => clips.length)).toEqual([1, 2])
  })

  test.each([{ muted: true }, { hidden: true }])('of a sound is not laid on a track that is %o', (off) => {
    const state = project([track('a1', [], { type: 'audio', ...off })])
    const { tracks } = run(state, { type: 'ADD_TONE_CLIP', payload: {} })
    expect(tracks.map(({ clips }) => clips.length)).toEqual([0, 1])
  })

  test.each<EditorAction>([
    { type: 'ADD_TONE_CLIP', payload: { start: 20 } },
    { type: 'ADD_PRECOMP_CLIP', payload: { trackId: 'v', compositionId: 'inner', start: 20 } },
  ])('is chosen, so that the next key means it: %o', (action) => {
    const inner = { ...createEditorState().compositions[0]!, id: 'inner' }
    const film = project([track('v', [clip('A', 0, 5)])], { selectedClipId: 'A', selectedClipIds: ['A'] })
    const added = run({ ...film, compositions: [...film.compositions, inner] }, action)
    expect(clipOf(added, added.selectedClipId!).start).toBe(20)
  })

  test('pasted, it lies at the playhead, on another track when its own is taken', () => {
    const pasted = run(
      state,
      { type: 'SELECT_CLIPS', payload: ['A'] },
      { type: 'COPY_CLIPS' },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 7 } },
    )
    const copy = clipOf(pasted, pasted.selectedClipId!)
    expect([copy.start, copy.title]).toEqual([7, 'A'])
    expect(pasted.tracks).toHaveLength(2)
  })

  test('cut and pasted, clips of several tracks keep their places, their order and their links', () => {
    const film = project(
      [
        track('v3', [clip('title', 1, 2)]),
        track('v2', [clip('picture', 0, 4)]),
        track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
      ],
      { linkedPairs: [linkPair('picture', 'sound')] },
    )
    const cut = run(
      film,
      { type: 'SELECT_CLIPS', payload: ['title', 'picture', 'sound'] },
      { type: 'COPY_CLIPS' },
      { type: 'DELETE_SELECTED_CLIPS' },
    )
    const places = (state: EditorState) =>
      state.tracks.flatMap(({ type, clips }) => clips.map(({ title, start }) => [type, title, start]))
    const pasted = run(cut, { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } })
    const there = [
      ['video', 'title', 6],
      ['video', 'picture', 5],
      ['audio', 'sound', 5],
    ]
    expect(places(pasted)).toEqual(there)
    expect(pasted.linkedPairs).toHaveLength(1)
    const elsewhere = run(
      cut,
      { type: 'CREATE_COMPOSITION', payload: { id: 'new', name: 'Neu' } },
      { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'new' } },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } },
    )
    expect(places(elsewhere)).toEqual(there)
  })

  test('pasted with its title, a film does not cover it', () => {
    const film = project([
      track('text', [clip('title', 0, 2)], { type: 'text' }),
      track('t1', [clip('film', 0, 9)]),
    ])
    const pasted = run(
      film,
      { type: 'SELECT_CLIPS', payload: ['title', 'film'] },
      { type: 'COPY_CLIPS' },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } },
    )
    const titles = pasted.tracks.map(({ clips }) => clips.map(({ title }) => title))
    expect(titles).toEqual([['title', 'title'], ['film'], ['film']])
  })

  test('duplicated on the main track, it follows its original and the rest makes room', () => {
    const main = project([track('t1', [clip('A', 0, 4), clip('B', 4, 2)])])
    const doubled = run(main, { type: 'DUPLICATE_CLIP', payload: { clipId: 'A', trackId: 't1' } })
    expect(clipOf(doubled, doubled.selectedClipId!).start).toBe(4)
    expect(clipOf(doubled, 'B').start).toBe(8)
  })

  test('duplicated by its menu, a picture takes the sound beside it along', () => {
    const film = project(
      [track('v2', [clip('P', 0, 4)]), track('a1', [clip('p', 0, 4, { type: 'audio' })])],
      {
        linkedPairs: [linkPair('P', 'p')],
      },
    )
    const doubled = run(film, { type: 'DUPLICATE_CLIP', payload: { clipId: 'P', trackId: 'v2' } })
    expect(doubled.tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([
      [0, 4],
      [0, 4],
    ])
    expect(doubled.linkedPairs).toHaveLength(2)
  })
})
