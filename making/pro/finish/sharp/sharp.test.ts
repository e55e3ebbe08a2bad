/*
 * Tests the way from the clips of a film to sharp pieces and back into the film, with the desktop
 * replaced by plain functions. Most cases build a small film, load pieces with makeSharpPieces or
 * the prefetch, and look at the actions, the report or the calls that were made. Times are chosen
 * so that seconds of the footage can be read straight off the clips.
 */
import { expect, test, vi } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import { makeSharpPieces, pieceActions, sharpPrefetch, sharpReport } from '.'
import type { SharpDeps } from './deps'
import { sharpSpans } from './spans'

let onDisk: EditorState
// Replaces readFilm alone. It reads onDisk when it is called, so a test can set the film after the
// prefetch has begun.
vi.mock('@/making/world/projects', async (original) => ({
  ...(await original<object>()),
  readFilm: async () => onDisk,
}))

/**
 * The link makes a fresh load worth it without any look at pixels.
 */
const linked: MediaItem = {
  id: 'm',
  name: 'Vortrag',
  type: 'video',
  path: '/p/m.mp4',
  duration: 900,
  width: 1280,
  height: 720,
  sourceUrl: 'https://videos/1',
}
/**
 * The clip lies on the timeline at the same seconds that it shows of the footage. The runId
 * matters, as clips without one are passed over.
 */
const use = (id: string, from: number, to: number, more: Partial<TimelineClip> = {}) =>
  clip(id, from, to - from, {
    type: 'video',
    mediaId: 'm',
    inPoint: from,
    outPoint: to,
    runId: 'run',
    ...more,
  })
const film = (clips: TimelineClip[], media: MediaItem[] = [linked]) =>
  project([track('t1', clips)], {
    media,
    canvasSettings: { width: 1920, height: 1080 } as EditorState['canvasSettings'],
  })

/**
 * No measuring functions by default, so a piece keeps the start that was asked for. The piece is
 * 4:3 while the footage is 16:9, which makes a rescaling visible, and its 14 seconds fit a clip of
 * 10 with 2 of margin on each side.
 */
const depsWith = (more: Partial<SharpDeps> = {}): SharpDeps => ({
  downloadSection: vi.fn(async () => '/store/piece.mp4'),
  cut: vi.fn(async () => '/tmp/cut.mp4'),
  pixelsOf: async () => 3840 * 2160,
  importFile: async () => ({
    saved: { id: 's', path: '/p/s.mp4', url: 'local-media://s' },
    width: 1440,
    height: 1080,
    fps: 25,
    duration: 14,
  }),
  forget: vi.fn(async () => {}),
  ...more,
})
const spansOf = (state: EditorState) => sharpSpans(state).map(({ startS, endS }) => [startS, endS])

test.each<[string, TimelineClip[], number[][]]>([
  ['near to each other share a piece', [use('a', 100, 110), use('b', 150, 160)], [[98, 162]]],
  [
    'far apart get one each',
    [use('a', 100, 110), use('b', 200, 210)],
    [
      [98, 112],
      [198, 212],
    ],
  ],
  ['that the user has laid keep their file', [use('a', 100, 110, { runId: undefined })], []],
])('clips %s', (_, clips, expected) => expect(spansOf(film(clips))).toEqual(expected))

test('a clip on an excerpt is measured on its source; what came from outside has no sharper file', () => {
  const excerpt: MediaItem = { id: 'e', name: 'e', type: 'video', excerptOf: 'm', excerptStartS: 600 }
  const found: MediaItem = { ...linked, id: 'w', source: 'webVideo' }
  const clips = [use('a', 5, 9, { mediaId: 'e' }), use('b', 20, 30, { mediaId: 'w' })]
  const state = film(clips, [linked, excerpt, found])
  // Seconds 5–9 of an excerpt that starts at 600 are 605–609 of the footage, and the margin makes
  // that 603–611. The clip on the web video adds no span.
  expect(spansOf(state)).toEqual([[603, 611]])
  const piece = {
    mediaId: 'm',
    width: 1920,
    height: 1080,
    fps: 25,
    duration: 9,
    from: 'link' as const,
    saved: { id: 's', path: '/p/s.mp4', url: '' },
    startS: 602.6,
  }
  // The clip still shows 605–609: less the start of the piece at 602.6, that is 2.4–6.4.
  expect(clipOf(run(state, ...pieceActions(state, piece)), 'a')).toMatchObject({
    mediaId: 's',
    inPoint: 2.4,
    outPoint: 6.4,
  })
})

test('a piece is laid where its sound and picture belong, as large as before, also while it grows', async () => {
  const keyframes = { scale: [{ time: 0, value: 90 }] }
  const state = film([use('a', 100, 110, { props: { scale: 100 }, keyframes })])
  const deps = depsWith({
    audioOffset: vi.fn(async () => ({ success: true as const, offsetS: 0.4, score: 3 })),
    pictureOffset: vi.fn(async () => ({ success: true as const, offsetS: -0.1, pairs: 2 })),
  })
  const made = await makeSharpPieces(state, { projectPath: '/p', deps })
  // Listening starts at the first use, 100, and not in the margin; that is 2 seconds into a piece
  // asked for from 98. The 12 seconds left to the end of the span are capped at 8.
  expect(deps.audioOffset).toHaveBeenCalledWith('/p/m.mp4', '/store/piece.mp4', {
    refStartS: 100,
    pieceStartS: 2,
    durS: 8,
  })
  // The sound moves the start from 98 to 97.6, and the picture then corrects it by 0.1 to 97.7.
  expect(made.pieces[0]!.startS).toBeCloseTo(97.7)
  const after = run(state, ...pieceActions(state, made.pieces[0]!))
  const sharp = clipOf(after, 'a')
  expect(sharp).toMatchObject({ mediaId: 's', inPoint: 2.3, outPoint: 12.3, props: { scale: 133.33 } })
  expect(sharp.keyframes?.scale).toMatchObject([{ value: 120 }])
  expect(deps.forget).toHaveBeenCalledWith('/store/piece.mp4')
  expect(sharpReport(made)).toEqual(['Scharfe Ausschnitte: 1 Stück(e) in bester Qualität (1440×1080)'])
  // Loaded once, it is found again.
  const again = await makeSharpPieces(after, { projectPath: '/p', deps: depsWith() })
  // The actions left the piece in the project with its place in the footage, so the second run
  // neither loads nor cuts.
  expect(again.pieces.map(({ from }) => from)).toEqual(['project'])
})

test('the own file of the user is only cut where it is larger than the project’s copy', async () => {
  const own = { ...linked, sourceUrl: undefined, originalPath: '/own.mp4' }
  const state = film([use('a', 100, 110)], [own])
  // As many pixels as the copy has are not enough; the original must have more.
  const same = depsWith({ pixelsOf: async () => 1280 * 720 })
  expect(await makeSharpPieces(state, { projectPath: '/p', deps: same })).toEqual({ pieces: [], failed: [] })
  expect(same.cut).not.toHaveBeenCalled()
  const { pieces } = await makeSharpPieces(state, { projectPath: '/p', deps: depsWith() })
  // A cut from the original is not measured, so it starts exactly where the span does: 100 less
  // the margin of 2.
  expect(pieces[0]).toMatchObject({ from: 'original', startS: 98 })
})

test('pieces are loaded ahead, a few at once; one that fails is tried again and told', async () => {
  let busy = 0
  let most = 0
  const downloadSection = vi.fn(async (_: string, { startS }: { startS: number }) => {
    most = Math.max(most, ++busy)
    // Keeps each download open for a moment, so that loads overlap and the highest number at once
    // can be seen.
    await new Promise((done) => setTimeout(done, 1))
    busy--
    // The stretch of the clip at 200, which starts at 198 with its margin; it fails ahead and
    // again in the final run.
    if (startS === 198) throw new Error('fetch failed')
    return '/store/piece.mp4'
  })
  const state = film([100, 200, 300, 400].map((at) => use(`c${at}`, at, at + 10)))
  const deps = depsWith({ downloadSection })
  const ahead = sharpPrefetch(deps, 2)
  // The second call finds its stretches covered by the entries of the first, though none has
  // finished loading.
  expect([ahead.add(state, { projectPath: '/p' }), ahead.add(state, { projectPath: '/p' })]).toEqual([4, 0])
  await Promise.all(ahead.entries.map(({ piece }) => piece))
  expect(most).toBe(2)
  const made = await makeSharpPieces(state, { projectPath: '/p', deps, ready: ahead.entries })
  expect(made.pieces).toHaveLength(3)
  // Four loads ahead and one more try for the stretch that failed; the other three are taken from
  // the entries.
  expect(downloadSection).toHaveBeenCalledTimes(5)
  expect(sharpReport(made)[1]).toBe(
    'Scharfer Ausschnitt Vortrag 3:18–3:32 nicht geladen: Der Server ist nicht erreichbar — dieser Teil bleibt auf der bisherigen Datei.',
  )
})

test('a run that ends early leaves only the pieces that the film shows, also those still on their way', async () => {
  const remove = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopApi', { assetAPI: { remove } })
  let count = 0
  const importFile: SharpDeps['importFile'] = async () => ({
    saved: { id: `s${count++}`, path: '/p/s.mp4', url: '' },
    width: 1920,
    height: 1080,
    fps: 25,
    duration: 14,
  })
  // One lane makes the order certain: the piece for clip a becomes s0 and that for clip b becomes
  // s1.
  const ahead = sharpPrefetch(depsWith({ importFile }), 1)
  ahead.add(film([use('a', 100, 110), use('b', 200, 210)]), { projectPath: '/p' })
  // The film that is read at the end shows s0 and no longer has a clip on s1.
  onDisk = film([use('a', 2, 12, { mediaId: 's0' })])
  ahead.close()
  // The pieces are still loading when close returns, and it gives no promise to wait for.
  await vi.waitFor(() => expect(remove).toHaveBeenCalled())
  expect(remove.mock.calls).toEqual([['/p', 's1', true]])
})
