import { expect, test } from 'vitest'
import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { filmWarnings } from './gaps'
import type { WysiwygExportSuccess } from './messages'

const payloadOf = (clips: Partial<TimelineClip>[], unresolvedMedia: string[] = [], hidden = false) =>
  ({
    tracks: [{ hidden, clips: clips.map((clip) => ({ start: 0, duration: 4, ...clip })) }],
    startSec: 0,
    endSec: 4,
    media: [
      { id: 'm', name: 'Strand' },
      { id: 'n', name: 'Wald' },
    ],
    unresolvedMedia,
    editorState: {},
  }) as unknown as ExportTimelinePayload

const film = payloadOf([{ type: 'video', mediaId: 'm' }])
const slides = payloadOf([{ type: 'image', mediaId: 'm' }])
const later = payloadOf([{ type: 'video', mediaId: 'm', start: 4 }])
const unseen = payloadOf([{ type: 'video', mediaId: 'm' }], [], true)
const nested = {
  ...payloadOf([{ type: 'precomp', compositionId: 'c' }]),
  editorState: { compositions: [{ id: 'c', tracks: film.tracks }] },
} as unknown as ExportTimelinePayload
const withoutFiles = payloadOf([{ type: 'image', mediaId: 'm' }], ['m', 'n'])
const elsewhere = {
  ...payloadOf([{ type: 'video', mediaId: 'n' }], ['m']),
  editorState: nested.editorState,
} as unknown as ExportTimelinePayload

test.each<[string, ExportTimelinePayload, Partial<WysiwygExportSuccess>, RegExp | null]>([
  ['nothing', film, {}, null],
  ['a lost sound', film, { audioMissing: true }, /keinen Ton/],
  [
    'clips without sound',
    film,
    { audioSkipped: ['Meer', 'Wind'] },
    /^Ton fehlt für 2 Clip\(s\): Meer, Wind\./,
  ],
  ['effects that it lacks', film, { undrawnEffects: ['sepia', 'gone'] }, /fehlen im Film: Sepia, gone\.$/],
  ['a picture that stands still', film, { frozen: true }, /steht fast still/],
  ['a composition that stands still', nested, { frozen: true }, /steht fast still/],
  ['slides that stand still as they should', slides, { frozen: true }, null],
  ['shadows of a video that stands where it is', { ...film, renderPass: 'shadow' }, { frozen: true }, null],
  ['a still picture before a video that is not exported', later, { frozen: true }, null],
  ['a still title over a hidden video', unseen, { frozen: true }, null],
  ['late pictures', film, { staleFrames: 3 }, /für 3 Bild/],
  ['missing files, only of used media', withoutFiles, {}, /gefunden wurde: Strand\.$/],
  ['missing files in a composition', { ...nested, unresolvedMedia: ['m'] }, {}, /wurde: Strand\.$/],
  ['no missing file of a composition that it does not show', elsewhere, {}, null],
])('a finished film tells of %s', (_, payload, facts, warning) => {
  const result = {
    audioMissing: false,
    audioSkipped: [],
    undrawnEffects: [],
    frozen: false,
    staleFrames: 0,
    ...facts,
  }
  const warnings = filmWarnings(payload, result as unknown as WysiwygExportSuccess)
  expect(warnings).toEqual(warning ? [expect.stringMatching(warning)] : [])
})
