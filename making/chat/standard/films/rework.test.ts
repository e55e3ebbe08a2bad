import { expect, test } from 'vitest'
import { createShadow, type EditorAction } from '@/common/editing'
import { clip, project, run, track } from '@/common/editing/testing'
import { clipsOfFilm, type EditorState } from '@/common/project'
import { type MadeShot, type Remade, rewordCaptions, swapClips } from '@/making/auto'
import { readingIn } from '../../reading'
import { reworkTool } from './rework'

const film = project([
  track('v', [clip('one', 0, 4), clip('two', 4, 4, { mediaId: 'made' })]),
  track('w', []),
])
const nest: EditorAction = {
  type: 'PRECOMPOSE_CLIPS',
  payload: { clipIds: ['one', 'two'], name: 'Szene', compositionId: 'scene' },
}
const open = (compositionId: string): EditorAction => ({
  type: 'SET_ACTIVE_COMPOSITION',
  payload: { compositionId },
})

const another: EditorAction = {
  type: 'ADD_CLIP_TO_TRACK',
  payload: { trackId: 'v', clip: clip('three', 8, 4, { mediaId: 'made too' }) },
}
/** A clip of an earlier film, in front of it. */
const before: EditorAction = {
  type: 'ADD_CLIP_TO_TRACK',
  payload: { trackId: 'w', clip: clip('earlier', 0, 4, { mediaId: 'made too' }) },
}

test.each<[string, EditorAction[], object?, object?, string?]>([
  ['in the film', []],
  [
    'that a tool has enlarged',
    [{ type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'two', newMediaId: 'large', sameTakeFrom: 0 } }],
  ],
  [
    'that plays a film of itself',
    [{ type: 'REPLACE_WITH_RENDER', payload: { clipId: 'two', mediaId: 'film', format: 'mp4' } }],
  ],
  [
    'that stands still',
    [
      { type: 'DELETE_CLIP', payload: { clipId: 'two' } },
      {
        type: 'ADD_CLIP_TO_TRACK',
        payload: {
          trackId: 'v',
          clip: clip('two', 4, 4, { mediaId: 'made', isFreezeFrame: true, freezeSourceTime: 1 }),
        },
      },
    ],
  ],
  ['in a composition of it', [nest]],
  ['where the user looks', [nest, open('scene')]],
  ['in a composition, by its id, beside others of the film', [another, nest], { clipId: 'two' }],
  ['that its user calls the first one', [another], {}, { clip: 1 }],
  ['that its user calls the last one', [], {}, { clip: -1 }],
  ['that its user counts within its scene', [another], {}, { scene: 1, clip: 1 }],
  ['of the film that was made last', [before], {}, { clip: 1 }],
  ['of the film that its user names', [another], {}, { film: 'Wale', clip: -1 }],
  ['of the newer one of two films with one name', [before], {}, { film: 'Wale', clip: 1 }, 'Wale'],
  [
    'in the film around',
    [{ type: 'CREATE_COMPOSITION', payload: { id: 'other', name: 'Andere' } }, open('other')],
  ],
])('a clip is made again %s', async (_, before, named = { clipNumber: 1 }, said = {}, other = 'Möwen') => {
  const state = run(film, ...before)
  const shadow = createShadow({
    path: '/film',
    id: null,
    signal: new AbortController().signal,
    state: () => state,
    apply() {},
    save: async () => true,
  })
  const file = { mediaId: 'new', url: '/new.mp4', path: '/new.mp4', durationS: 4, kind: 'video' }
  const reading = readingIn({ want: 'clip', ...said })
  const tool = reworkTool({
    wish: {
      read: async () => reading,
      reminder: () => undefined,
      namedClip: undefined,
    },
    shots: new Map(
      ['made', 'made too'].map((id) => {
        const scenes = [{ shots: [{ id }] }]
        const storyboard = { title: id === 'made' ? 'Wale' : other, scenes }
        return [
          id,
          {
            shotId: id,
            manifest: { createdAt: id === 'made' ? '2026-02' : '2026-01', storyboard },
          } as unknown as MadeShot,
        ]
      }),
    ),
    runRework: async () => ({ clip: file }) as unknown as Remade,
    swap: swapClips,
    reword: rewordCaptions,
  })
  expect(await tool.run(shadow, { ...named, note: 'heller' })).toMatchObject({ clip: 'two' })
  const media = clipsOfFilm(shadow.state()).flatMap(({ mediaId }) => mediaId ?? [])
  expect(media.filter((id) => id !== 'made too').toSorted()).toEqual(['m', 'new'])
  const standing = (film: EditorState) => clipsOfFilm(film).map(({ freezeSourceTime }) => freezeSourceTime)
  expect(standing(shadow.state())).toEqual(standing(state))
})
