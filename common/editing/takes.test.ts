/*
 * Checks that something found at one second of a clip's file lands on the right second of the file
 * which the clip plays after other edits. Each case applies its edits to a shadow of the project,
 * has keepFound write the finding for the clip as it was before them, and compares the faces kept
 * by each clip. Where none are expected, keepFound has to throw.
 */
import { expect, it } from 'vitest'
import type { EditorAction } from '.'
import { createShadow, keepFound } from '.'
import { clip, project, track } from './testing'

/**
 * With sameTakeFrom the new file counts as the same take, without it as another film.
 */
const replaced = (sameTakeFrom?: number): EditorAction => ({
  type: 'REPLACE_CLIP_SOURCE',
  payload: { clipId: 'a', newMediaId: 'other', newInPoint: 0, newOutPoint: 4, sameTakeFrom },
})

// The clip plays its file from second 3, the sharper file shows that moment at 0, so second 5
// becomes 2. After the cut, a_b starts 2 seconds later in both files, and the shift is still 3.
it.each<[string, EditorAction[], Record<string, number[]>]>([
  ['is as it was', [], { a: [5] }],
  ['got a sharper file of what it shows', [replaced(3)], { a: [2] }],
  [
    'got one and was cut',
    [replaced(3), { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } }],
    { a_a: [2], a_b: [2] },
  ],
  [
    'was written anew at a steady rate',
    [
      {
        type: 'VFR_CONFORM_COMPLETE',
        payload: { mediaId: 'm', conformedPath: '/m_30fps.mp4', targetFps: 30 },
      },
    ],
    { a: [5] },
  ],
  ['got another file', [{ type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/n.mp4' } }], {}],
  ['is locked', [{ type: 'UPDATE_TRACK', payload: { trackId: 'v', updates: { locked: true } } }], {}],
  ['shows another film', [replaced()], {}],
  [
    'was cut out and pasted elsewhere',
    [
      { type: 'SELECT_CLIP', payload: 'a' },
      { type: 'COPY_CLIPS' },
      { type: 'DELETE_CLIP', payload: { clipId: 'a' } },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 9 } },
    ],
    { a: [5] },
  ],
  ['is gone', [{ type: 'DELETE_CLIP', payload: { clipId: 'a' } }], {}],
])('what was found in the film of a clip fits it: one that %s by now', (_, edits, found) => {
  const was = clip('a', 0, 4, { mediaId: 'm', path: '/m.mp4', inPoint: 3, outPoint: 7 })
  const media = [{ id: 'm', name: 'Film', type: 'video' as const, path: '/m.mp4' }]
  const state = project([track('v', [was])], { media })
  const film = createShadow({
    path: '/p',
    id: null,
    signal: new AbortController().signal,
    state: () => state,
    apply() {},
    save: async () => true,
  })
  film.apply(edits)
  const keep = () => keepFound(film, was, 'faces', 'Gesichter', (_, placed) => [placed(5)])
  // The pattern covers both refusals: no piece of the take is left, or every piece is locked.
  if (Object.keys(found).length) keep()
  else expect(keep).toThrow(/zeigt etwas anderes|gesperrt/)
  const clips = film.state().tracks.flatMap((one) => one.clips)
  const kept = clips.flatMap(({ id, props }) => (props?.faces ? [[id, props.faces]] : []))
  expect(Object.fromEntries(kept)).toEqual(found)
})
