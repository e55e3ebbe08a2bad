/*
 * Checks what happens to clips, captions, markers and linked sounds when a medium is added, moved,
 * replaced or removed. Tests build a small project, send actions through the reducer or an edit
 * history, and look at the resulting state. Relinking comes in two kinds here: with a path alone
 * the same recording has moved, and with `other` a different file takes its place. Replacing a
 * file with a `pace` says how many times as fast the new one runs, so a moment at 10 s lies at 5 s
 * for pace 2 and at 20 s for pace 0.5.
 */
import { expect, test } from 'vitest'
import { ASPECT_RATIOS } from '@/common/geometry'
import { frameAspectProps, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import {
  createEditorState,
  listedMedia,
  type MediaItem,
  sourceRange,
  timelineStateOf,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { clipOfMedium } from '@/common/timeline'
import { createEditorHistory } from '../history/history'
import type { EditorAction } from '../reducer/table'
import { caption, clip, clipOf, layout, project, run, take, track } from '../testing'

test('a medium that its project knows already is not listed twice', () => {
  // The second action has the same id and a new name; the one entry left must carry the later
  // name.
  const twice = run(
    project([]),
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'meer.mp4', type: 'video' } },
    { type: 'ADD_MEDIA', payload: { id: 'a', name: 'Das Meer', type: 'video' } },
  )
  expect(twice.media).toMatchObject([{ id: 'a', name: 'Das Meer' }])
})

test('a value that is offered with a template again is offered once', () => {
  // Four offers are sent and the last repeats the first. Another property or another clip counts
  // as a different offer, which leaves three.
  const size = { clipId: 'A', propertyPath: 'scale', label: 'Größe', type: 'number' }
  const offers = [size, { ...size, propertyPath: 'opacity' }, { ...size, clipId: 'B' }, size].map(
    (payload) => ({ type: 'EXPOSE_ESSENTIAL_GRAPHIC', payload }) as const,
  )
  expect(run(project([]), ...offers).essentialGraphics).toHaveLength(3)
})

test('the original that a rendered clip can have back follows its medium to a new place', () => {
  const state = project([track('v2', [clip('A', 0, 4, { path: '/alt/m.mp4' })])], {
    media: [{ id: 'm', name: 'm', type: 'video', path: '/alt/m.mp4' }],
  })
  // The relink comes while the render is in place, so the path to restore has to be updated
  // although the clip is not playing it.
  const back = run(
    state,
    { type: 'REPLACE_WITH_RENDER', payload: { clipId: 'A', mediaId: 'r', format: 'mp4' } },
    { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu/m.mp4' } },
    { type: 'RESTORE_RENDERED_CLIP', payload: { clipId: 'A' } },
  )
  expect(clipOf(back, 'A').path).toBe('/neu/m.mp4')
})

test('a clip that plays a film of its look shows the other file that its recording gets, with that look', () => {
  const item = { id: 'm', name: 'm', type: 'video' as const, path: '/alt.mp4' }
  const state = project([track('v2', [clip('A', 0, 4, { props: { scale: 70 } })])], { media: [item] })
  // The clip is not restored by an action of its own: relinking to another file has to bring it
  // back to its recording, with the scale of 70 it had before.
  const next = run(
    state,
    { type: 'REPLACE_WITH_RENDER', payload: { clipId: 'A', mediaId: 'r', format: 'mp4' } },
    { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu.mp4', other: item } },
  )
  expect(clipOf(next, 'A')).toMatchObject({ mediaId: 'm', path: '/neu.mp4', props: { scale: 70 } })
})

test('a missing film gets another file also where a locked clip was measured on it', () => {
  const measured = { locked: true, props: { autoExposure: { faces: [[0, 1]] } } }
  const state = project([track('v', [clip('A', 0, 4, measured)])], {
    media: [{ id: 'm', name: 'm', type: 'video', path: '/alt.mp4', sourceUrl: 'https://a.b/alt', said: [] }],
  })
  // Has neither sourceUrl nor said, so what was known about the old file must be gone afterwards
  // and not be carried over to the new one.
  const other = { id: 'm', name: 'm', type: 'video' as const }
  const payload = { mediaId: 'm', newPath: '/neu.mp4', other }
  const { media, tracks } = run(state, { type: 'RELINK_MEDIA', payload })
  expect([media[0], tracks[0]!.clips[0]]).toMatchObject([
    { path: '/neu.mp4', sourceUrl: undefined, said: undefined },
    { path: '/neu.mp4', locked: true },
  ])
})

test('an upright stereo film in the place of a wide recording with microphones is laid, masked and heard as it is as another source', () => {
  const film = { id: 'm', name: 'm', type: 'video' as const, duration: 8, path: '/m.mp4' }
  const wide = { ...film, width: 1920, height: 1080, traits: { microphones: 4 } as never }
  const other = { ...film, width: 1080, height: 1920, traits: {} as never }
  const frame = { width: 1920, height: 1080 }
  const left = SPLIT_LAYOUTS.find(({ id }) => id === 'split-left')!
  // The upright film fits the frame at 607.5 × 1080 and at scale 40 measures 243 × 432, against
  // 768 × 432 for the wide one. That leaves 262.5 pixels free on either side, 13.67 % of 1920, so
  // a right margin of 25 has to shrink to 11.33 to keep the visible edge in place.
  const held = {
    scale: 40,
    responsive: { anchorX: 'right', marginX: 25, anchorY: 'bottom', marginY: 25 },
  } as const
  const looks = [
    { ...splitLayoutProps(left, frame, frame), splitLayout: left.id },
    frameAspectProps(ASPECT_RATIOS.find(({ id }) => id === '1:1')!, frame),
    { mask: { enabled: true, presetId: 'circle', transform: { x: 0, y: 0, scale: 1 } } },
    held,
    { ...held, rotation: 90 },
  ]
  // Clips of 8 s lie end to end, one for each look, so a single relink is tested on them together.
  const clips = looks.map((props, i) => ({ ...clipOfMedium(wide, 8 * i), id: `c${i}`, props }))
  const state = project([track('v', clips)], { media: [wide, { ...other, id: 'n' }] })
  // Starts a fresh history from the same project, so one action's result does not leak into the
  // next.
  const after = (action: EditorAction) => {
    const { apply, getState } = createEditorHistory(state)
    apply([action])
    return getState()
  }
  const relinked = after({ type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/n.mp4', other } })
  for (const { id: clipId, props, audio } of clips) {
    const payload = { clipId, newMediaId: 'n' }
    const replaced = clipOf(after({ type: 'REPLACE_CLIP_SOURCE', payload }), clipId)
    const now = clipOf(relinked, clipId)
    // Replacing the source of one clip is the yardstick: relinking the medium must give the same
    // props and audio. The two checks after it make sure that something changed at all, as two
    // untouched clips would be equal too.
    expect([now.props, now.audio]).toEqual([replaced.props, replaced.audio])
    expect(now.props).not.toEqual(props)
    expect(now.audio).not.toEqual(audio)
  }
  // It lies as far from the corner as the wide one did.
  expect(clipOf(relinked, 'c3').props!.responsive).toMatchObject({ marginX: 11.33, marginY: 25 })
  // Turned by 90 degrees, the free 262.5 pixels lie above and below: 24.3 % of the height of 1080,
  // which takes the lower margin from 25 to about 0.7 and leaves the right one alone.
  expect(clipOf(relinked, 'c4').props!.responsive).toMatchObject({
    marginX: 25,
    marginY: expect.closeTo(0.7, 1),
  })
})

test('the second microphone of a recording is no longer that of another one that takes its place', () => {
  const camera = { id: 'm', name: 'Kamera', type: 'video' as const, path: '/alt.mp4' }
  const soundOf = { mediaId: 'm', title: 'Mikrofon 2' }
  const lapel = { id: 'l', name: 'Kamera Mikrofon 2.m4a', type: 'audio' as const, soundOf }
  const { apply, getState, undo } = createEditorHistory(project([], { media: [camera, lapel] }))
  // Without `other` the same recording was found elsewhere and keeps its microphone. With it the
  // link goes, and one undo must bring it back.
  const relinked = (other?: MediaItem) => {
    apply([{ type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu.mp4', other } }])
    return getState().media[1]!.soundOf
  }
  expect(relinked()).toEqual(soundOf)
  expect(relinked(camera)).toBeUndefined()
  undo()
  expect(getState().media[1]!.soundOf).toEqual(soundOf)
})

test('a logo gets another file also behind all clips and in the graphics of a film, nested ones too', () => {
  const image = 'local-media://%2Falt.png'
  const graphicDocument = { items: [{ image }] }
  const clips = ['A', 'B'].map((id, i) => clip(id, 4 * i, 4, { type: 'graphic', graphicDocument }))
  const state = project([track('v', clips)], {
    media: [{ id: 'm', name: 'Logo', type: 'image', url: image }],
    canvasSettings: { ...createEditorState().canvasSettings, backgroundImage: image },
  })
  // Precomposing first puts one of the two graphics into a nested composition, so the relink has
  // to reach that depth as well.
  const next = run(
    state,
    { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['A'], name: 'Titel' } },
    { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu.png' } },
  )
  const { canvasSettings, compositions } = next
  // Searching the text of the whole structure finds a leftover path at whatever depth it sits.
  expect(JSON.stringify({ canvasSettings, compositions })).not.toContain('alt.png')
  expect(canvasSettings.backgroundImage).toBe(next.media[0]!.url)
})

test('captions and chapters go along with a film that runs at another pace, there and back', () => {
  // A shows 10–14 s of the recording during the first 4 s, followed by B. The last caption belongs
  // to B's stretch and must stay at 5–6 s throughout.
  const film = project(
    [
      track('t1', [clip('A', 0, 4, { mediaId: 'm', ...sourceRange(10, 14) }), take('B', 4, 4)]),
      track('captions', [caption('Hallo', 1, 1), caption('Ende', 3, 1), caption('B sagt', 5, 1)], {
        type: 'text',
        syncLock: true,
      }),
    ],
    { media: [medium('m')], markers: [{ id: 'Kapitel', time: 1, isChapter: true }] },
  )
  const placesAt = (...paces: number[]) => {
    const other = (pace: number) => ({
      type: 'REPLACE_MEDIA_FILE' as const,
      payload: { mediaId: 'm', path: `/${pace}.mp4`, pace },
    })
    // Each call starts from the untouched film; several paces are applied one after the other.
    const state = run(film, ...paces.map(other))
    return [layout(state, 'captions'), state.markers[0]!.time]
  }
  expect(placesAt(2)).toEqual(['Hallo 0.5–1, Ende 1.5–2, B sagt 5–6', 0.5])
  // At half pace "Ende" would run from 6 to 8 s, past the end of A at 4 s, so it is not shown.
  expect(placesAt(0.5)).toEqual(['Hallo 2–4, B sagt 5–6', 2])
  // Going there and back must restore the first places, including the caption that drops out at
  // half pace.
  for (const pace of [2, 0.5])
    expect(placesAt(pace, 1 / pace)).toEqual(['Hallo 1–2, Ende 3–4, B sagt 5–6', 1])
})

/**
 * Has to stand above the test tables that call it, since those are built while the module loads.
 * Calls inside a test body run later and may stand further up.
 */
const medium = (id: string, facts?: object): MediaItem => ({ id, name: id, type: 'video', ...facts })

test.each<[string, EditorAction]>([
  ['has left the media', { type: 'REMOVE_MEDIA', payload: 'm' }],
  ['was found elsewhere', { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/neu/m.mp4' } }],
])('what was cut out is pasted with its film, also when that %s meanwhile', (_, change) => {
  const path = '/alt/m.mp4'
  const film = project([track('v1', [clip('A', 0, 4, { path })])], { media: [medium('m', { path })] })
  const pasted = run(
    film,
    { type: 'SELECT_CLIPS', payload: ['A'] },
    { type: 'COPY_CLIPS' },
    { type: 'DELETE_CLIP', payload: { clipId: 'A' } },
    change,
    { type: 'PASTE_CLIPS', payload: { pasteTime: 0 } },
  )
  const { media, tracks } = timelineStateOf(pasted)
  // The one pasted clip and the one medium must agree on the path, whichever of the two changes
  // came in between.
  expect(media.map((item) => item.path)).toEqual(tracks[0]!.clips.map((one) => one.path))
})

test('what was copied or marked shows the same pictures when its film runs at another pace by now', () => {
  const film = project([track('v1', [clip('A', 0, 4, { path: '/m.mp4', ...sourceRange(10, 14) })])], {
    media: [medium('m', { path: '/m.mp4' })],
    sourceMarks: { m: { in: 10, out: 14 } },
  })
  const { tracks } = run(
    film,
    { type: 'SELECT_CLIPS', payload: ['A'] },
    { type: 'COPY_CLIPS' },
    { type: 'REPLACE_MEDIA_FILE', payload: { mediaId: 'm', path: '/slow.mp4', pace: 0.5 } },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 9 } },
    { type: 'OVERWRITE_FROM_SOURCE', payload: { mediaId: 'm', targetTime: 20 } },
  )
  // The moment at 10 s now lies at 20 s. Clip and copy keep their 4 s, while the marked stretch of
  // 10–14 s becomes 20–28 s in the slow file and is laid down 8 s long.
  expect(tracks[0]!.clips.map((one) => [one.path, one.duration, sourceRangeOf(one).in])).toEqual([
    ['/slow.mp4', 4, 20],
    ['/slow.mp4', 4, 20],
    ['/slow.mp4', 8, 20],
  ])
})

test('the other languages of a film run as fast as its picture does by now', () => {
  const film = project(
    [
      track('v1', [clip('A', 0, 4, { ...sourceRange(10, 14) })]),
      track('a2', [clip('EN', 0, 4, { type: 'audio', mediaId: 'en', ...sourceRange(10, 14) })], {
        type: 'audio',
      }),
    ],
    { media: [medium('m'), medium('en', { type: 'audio', soundOf: { mediaId: 'm', title: 'English' } })] },
  )
  const faster = (pace: number) => ({
    type: 'REPLACE_MEDIA_FILE' as const,
    payload: { mediaId: 'm', path: `/${pace}.mp4`, pace },
  })
  // Gives the sound clip's length, its range in its own file, its speed, and the pace noted on its
  // medium.
  const heard = ({ tracks, media }: typeof film) => {
    const { duration, speed } = tracks[1]!.clips[0]!
    return [duration, sourceRangeOf(tracks[1]!.clips[0]!), speed?.rate, media[1]!.soundOf?.pace]
  }
  // Four seconds of the fast copy cover eight of the recording, so the sound has to play 10–18 s
  // at rate 2 to stay with the picture.
  const fast = run(film, faster(2))
  // In the fast copy the picture begins at 5 s, which is 10 s of the recording.
  expect(heard(fast)).toEqual([4, { in: 10, out: 18 }, 2, 2])
  // The second pace is relative to the file in use: 2 × 0.5 is 1, the recording's own speed.
  expect(heard(run(fast, faster(0.5)))).toEqual([4, { in: 10, out: 14 }, 1, 1])
})

test.each([
  ['is played by a clip', [clip('A', 0, 4)], [], true],
  ['is the whole of a piece', [], [medium('piece', { excerptOf: 'm' })], true],
  [
    'has more to show than its enlarged part',
    [],
    [medium('part', { partOf: { mediaId: 'm', from: 0, wholePlace: {}, place: {} } })],
    true,
  ],
  ['nobody needs', [], [], false],
])('a medium that %s has no card any more once it is removed', (_, clips, pieces, isKept) => {
  const film = project([track('v1', clips)], { media: [medium('m'), ...pieces] })
  const history = createEditorHistory(film)
  const isIn = (media: readonly MediaItem[]) => media.some(({ id }) => id === 'm')
  // Looks at the state as it would be passed on by timelineStateOf, which may leave out media that
  // the running state still holds.
  const isSaved = () => isIn(timelineStateOf(history.getState()).media)
  history.dispatch({ type: 'REMOVE_MEDIA', payload: 'm' })
  const { media } = history.getState()
  // The card goes in all four cases, while the medium itself stays as long as a clip or another
  // medium refers to it.
  expect([isIn(listedMedia(media)), isIn(media), isSaved()]).toEqual([false, isKept, isKept])
  // With its last clip deleted, the medium is no longer needed. The undo here takes back that
  // deletion, so that the next one reaches the removal of the medium.
  if (clips.length > 0) {
    history.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'A' } })
    expect(isSaved()).toBe(false)
    history.undo()
  }
  history.undo()
  expect(isIn(listedMedia(history.getState().media))).toBe(true)
})
