import { expect, test } from 'vitest'
import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { filmWarnings } from './gaps'
import type { WysiwygExportSuccess } from './messages'

const payloadOf = (clips: Partial<TimelineClip>[], unresolvedMedia: string[] = []) =>
  ({
    tracks: [{ clips }],
    media: [
      { id: 'm', name: 'Strand' },
      { id: 'n', name: 'Wald' },
    ],
    unresolvedMedia,
    editorState: {},
  }) as unknown as ExportTimelinePayload

const film = payloadOf([{ type: 'video', mediaId: 'm' }])
const slides = payloadOf([{ type: 'image', mediaId: 'm' }])
const withoutFiles = payloadOf([{ type: 'image', mediaId: 'm' }], ['m', 'n'])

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
  ['slides that stand still as they should', slides, { frozen: true }, null],
  ['late pictures', film, { staleFrames: 3 }, /für 3 Bild/],
  ['missing files, only of used media', withoutFiles, {}, /gefunden wurde: Strand\.$/],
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
