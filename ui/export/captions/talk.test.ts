import { expect, test } from 'vitest'
import {
  captionsOn,
  overlayToTextClip,
  type ReadCaption,
  readCaptions,
  wordsToCaptionClips,
} from '@/common/captions'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { renderRangeOf } from '@/common/export'
import { type ClipProps, type EditorState, sourceRange, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { madeCaption, placeCaptions } from '@/ui/ai/subtitles/testing'
import { captionClipActions } from '@/ui/editor/captions/testing'
import { captionFiles, captionFileText, subtitlesOf } from '.'

const GERMAN = [
  'Guten Abend Herr Maier.',
  'Schön dass Sie da sind.',
  'Heute backen wir das Brot Ihrer Großmutter.',
  'Es backt sich fast von selbst.',
  'Und wie lange muss es ruhen?',
  'Eine ganze Nacht.',
]
const ENGLISH = [
  'Good evening Mr Maier.',
  'Nice to have you here.',
  'Today we bake the bread of grandma.',
  'It nearly bakes itself.',
  'And how long does it rest?',
  'A whole night.',
]
/** Seconds of each sentence, with its pause. */
const EACH = 4
const wordsOf = (text: string, from: number) =>
  text.split(' ').map((word, i) => ({
    text: word,
    start: (from + i * 0.4) * 1000,
    end: (from + i * 0.4 + 0.35) * 1000,
  }))
const said = (sentences: readonly string[], first = 0) => ({
  utterances: sentences.map((text, i) => ({ words: wordsOf(text, first + i * EACH + 0.2) })),
})

/** A talk of which two cameras made one film, cut at its last word, with music that ends before. */
function talk() {
  const end = GERMAN.length * EACH
  const takes = [
    clip('A', 0, 12, { mediaId: 'm', ...sourceRange(0, 12) }),
    clip('B', 12, end - 12, { mediaId: 'm', ...sourceRange(12, end) }),
  ]
  const history = createEditorHistory(project([track('film', takes, { isMainTrack: true })]))
  const apply = (...actions: EditorAction[]) => history.apply(actions, { label: 'Test' })
  const state = history.getState
  let run = 0
  return {
    state,
    apply,
    write(
      sentences: readonly string[],
      language: string,
      more: { first?: number; keepsDoubtful?: boolean } = {},
    ) {
      const batchId = `run${run++}`
      const { actions } = placeCaptions(state().tracks, {
        said: said(sentences, more.first),
        language,
        keepsDoubtful: more.keepsDoubtful,
        write: (rest) =>
          wordsToCaptionClips({ ...rest, batchId, isWritten: true }).map((one) =>
            madeCaption(overlayToTextClip(one), language),
          ),
      })
      apply(...actions)
    },
    read: (captions: readonly ReadCaption[], language?: string) =>
      apply(...captionClipActions(state(), captions, language)),
    saying: (text: string) => captionsIn(state()).find((one) => textOf(one).startsWith(text))!,
  }
}

const captionsIn = ({ tracks }: EditorState) =>
  tracks.flatMap(captionsOn).toSorted((a, b) => a.start - b.start)
const linesOf = (state: EditorState) => captionsIn(state).map((one) => textOf(one))
const filesOf = ({ tracks }: EditorState) =>
  captionFiles(tracks).map(({ suffix, tracks: own }) => [
    suffix,
    readCaptions(captionFileText('srt', own)!).map(({ text }) => text),
  ])
const bare = (sentences: readonly string[]) => sentences.map((text) => text.replace(/[.?]$/, ''))
const englishFile = (): ReadCaption[] =>
  ENGLISH.map((text, i) => ({ start: i * EACH + 0.1, end: i * EACH + 3, text }))
const write = (clip: TimelineClip, text: string): EditorAction => ({
  type: 'UPDATE_CLIP_PROPS',
  payload: { clipId: clip.id, props: { text } },
})

test('a film ends with its last picture, also where the last word is cut close', () => {
  const { write, apply, state } = talk()
  write(GERMAN, 'de')
  const last = captionsIn(state()).at(-1)!
  apply({ type: 'MOVE_CLIP', payload: { clipId: last.id, newStart: GERMAN.length * EACH - 0.5 } })
  expect(renderRangeOf(state()).endSec).toBe(GERMAN.length * EACH)
})

test('captions of two languages stand at two places, and leave as two files and two to switch on', () => {
  const { write, read, state } = talk()
  write(GERMAN, 'de')
  read(englishFile(), 'en')
  expect(captionsIn(state()).map(({ captionData }) => captionData?.style?.position)).toContain('top')
  expect(filesOf(state())).toEqual([
    ['.en', ENGLISH],
    ['.de', bare(GERMAN)],
  ])
  const inside = subtitlesOf(state().tracks).map(({ language, text }) => [
    `.${language}`,
    readCaptions(text).map((one) => one.text),
  ])
  // Players begin with the first.
  expect(inside).toEqual(filesOf(state()).reverse())
})

test("a film's own caption file changes nothing, and corrected it takes the place and look of its captions", () => {
  const { write, read, apply, saying, state } = talk()
  write(GERMAN, 'de')
  apply(
    ...captionsIn(state()).map(
      ({ id }): EditorAction => ({
        type: 'UPDATE_CLIP_PROPS',
        payload: { clipId: id, props: { color: '#ffff00' } },
      }),
    ),
  )
  const own = captionFileText('srt', state().tracks)!
  const before = state().tracks
  read(readCaptions(own))
  expect(state().tracks).toEqual(before)
  read(readCaptions(own.replace('Maier', 'Mayr')))
  expect(filesOf(state())).toEqual([['.de', ['Guten Abend Herr Mayr', ...bare(GERMAN).slice(1)]]])
  expect(saying('Guten Abend Herr Mayr').props).toMatchObject({ color: '#ffff00' })
  const questions = track('hall', [], { type: 'text', name: 'Fragen aus dem Saal' })
  const { id: clipId, start: newStart } = saying('Und')
  apply({
    type: 'INSERT_TRACK_AND_MOVE_CLIP',
    payload: { newTrack: questions, insertIndex: 0, clipId, newStart },
  })
  read(readCaptions(captionFileText('srt', state().tracks)!).slice(0, -1))
  expect(filesOf(state())).toEqual([['.de', ['Guten Abend Herr Mayr', ...bare(GERMAN).slice(1, -1)]]])
})

test('each language leaves as one file, on however many tracks its speakers lie', () => {
  const { write, read, apply, saying, state } = talk()
  write(GERMAN, 'de')
  const questions = track('hall', [], { type: 'text', name: 'Fragen aus dem Saal' })
  apply({
    type: 'INSERT_TRACK_AND_MOVE_CLIP',
    payload: { newTrack: questions, insertIndex: 0, clipId: saying('Und').id, newStart: saying('Und').start },
  })
  read(englishFile(), 'en')
  const notes = [{ start: 1, end: 3, text: 'Mikrofon 2' }]
  read(notes)
  expect(filesOf(state())).toEqual([
    [' - Untertitel 3', ['Mikrofon 2']],
    ['.en', ENGLISH],
    ['.de', bare(GERMAN)],
  ])
  // Nobody knows to which of them the others belong, and a film is to lack none.
  const inside = subtitlesOf(state().tracks)
  expect(inside.map(({ language, text }) => [language, text.includes('Mikrofon 2')])).toEqual([
    ['de', true],
    ['en', true],
  ])
})

test('copies that somebody translates are no German ones any more, in no file and when these are made again', () => {
  const { write: hear, read, apply, state } = talk()
  hear(GERMAN, 'de')
  const copies = captionsIn(state()).map((one, i) => ({ ...one, id: `${one.id}_copy${i}` }))
  apply({ type: 'ADD_TRACK', payload: { track: track('copies', copies, { type: 'text' }), position: 0 } })
  apply(...copies.map((one, i) => write(one, ENGLISH[i]!)))
  const files = [
    [' - copies', ENGLISH],
    ['.de', bare(GERMAN)],
  ]
  expect(filesOf(state())).toEqual(files)
  hear(GERMAN, 'de')
  expect(filesOf(state())).toEqual(files)
  // Nor does a file whose name says no language belong to either.
  const loud = ENGLISH.map((text) => text.toUpperCase())
  read(englishFile().map((one, i) => ({ ...one, text: loud[i]! })))
  const inside = () =>
    subtitlesOf(state().tracks).map(({ text }) => readCaptions(text).map((one) => one.text))
  expect(inside()).toEqual([bare(GERMAN), ENGLISH, loud])
  // A sign over them is no language, and takes none away.
  read([{ start: 24, end: 25, text: 'Ausgang' }])
  expect(inside()).toEqual([bare(GERMAN), ENGLISH, loud].map((lines) => [...lines, 'Ausgang']))
})

test('two versions of a language leave as two files, and what is only named more closely as one', () => {
  const { read, state } = talk()
  for (const language of ['zh', 'zh-tw', 'de', 'de-de'])
    read([{ start: 1, end: 3, text: language }], language)
  expect(filesOf(state())).toEqual([
    ['.de', ['de-de', 'de']],
    ['.zh-tw', ['zh-tw']],
    ['.zh', ['zh']],
  ])
})

test('a third language stands on no other one, whoever wrote them', () => {
  const { write, read, saying } = talk()
  write(GERMAN, 'de')
  write(ENGLISH, 'en')
  read([{ start: 1, end: 3, text: 'مساء الخير' }], 'ar')
  expect(saying('مساء').captionData?.style?.position).toBe('center')
  write(['Bonsoir Monsieur Maier.'], 'fr')
  const placeOf = (text: string) => saying(text).props?.responsive
  expect(placeOf('Good')).toMatchObject({ anchorY: 'top' })
  expect(placeOf('Bonsoir')).not.toEqual(placeOf('Good'))
  expect(placeOf('Bonsoir')).not.toEqual(placeOf('Guten'))
})

test('what somebody writes or lays among captions is one, and one among names makes these none', () => {
  const { write, apply, saying, state } = talk()
  write(GERMAN, 'de')
  const yellow: ClipProps = { ...saying('Eine').props, color: '#ffff00' }
  apply({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: saying('Eine').id, props: { color: '#ffff00' } } })
  const trackId = state().tracks[0]!.id
  const own = clip('own', 23.5, 0.5, { type: 'text', props: { text: 'Danke', color: '#00f', posY: -300 } })
  const names = ['Anna', 'Bert'].map((id, i) => clip(id, i * 4, 3, { type: 'text', props: { text: id } }))
  const copied = { ...saying('Guten'), id: 'copy', start: 12 }
  apply(
    { type: 'ADD_CLIP_TO_TRACK', payload: { trackId, clip: own } },
    {
      type: 'ADD_TRACK',
      payload: { track: track('names', [...names, copied], { type: 'text', name: 'Namen' }) },
    },
  )
  expect(saying('Danke').props).toMatchObject({ color: yellow.color, responsive: yellow.responsive })
  expect(saying('Danke').props?.posY).toBeUndefined()
  expect(linesOf(state())).toContain('Danke')
  expect(linesOf(state())).not.toContain('Anna')
})

test('made anew, captions say each line once, in their look and on their track', () => {
  const { write: make, read, apply, saying, state } = talk()
  make(GERMAN, 'de')
  read(englishFile(), 'en')
  const restyled = captionsIn(state()).filter(({ captionData }) => !captionData)
  apply(
    ...restyled.map(
      ({ id }): EditorAction => ({
        type: 'UPDATE_CLIP_PROPS',
        payload: { clipId: id, props: { color: '#ffff00', fontSize: 72 } },
      }),
    ),
  )
  apply(write(saying('Guten'), 'Guten Abend Herr Mayr'))
  apply({ type: 'SPLIT_CLIP', payload: { clipId: saying('Guten').id, splitTime: 1 } })
  apply({ type: 'SPLIT_CLIP', payload: { clipId: saying('Und').id, splitTime: 17.5 } })
  const names = state().tracks.map(({ name }) => name)
  make(GERMAN, 'de')
  expect(state().tracks.map(({ name }) => name)).toEqual(names)
  expect(filesOf(state())).toEqual([
    ['.en', ENGLISH],
    ['.de', ['Guten Abend Herr Mayr', ...bare(GERMAN).slice(1)]],
  ])
  for (const { captionData, props } of captionsIn(state()))
    if (!captionData) expect(props).toMatchObject({ color: '#ffff00', fontSize: 72 })
})

test('captions of another language, and hidden ones, stay when speech is written down', () => {
  const { write, apply, state } = talk()
  write(GERMAN, 'de')
  write(ENGLISH, 'en')
  expect(linesOf(state()).toSorted()).toEqual([...bare(GERMAN), ...bare(ENGLISH)].toSorted())
  const hidden = state().tracks.find(({ clips }) => clips.some((one) => textOf(one) === 'A whole night'))!
  apply({ type: 'UPDATE_TRACK', payload: { trackId: hidden.id, updates: { hidden: true } } })
  write(ENGLISH, 'en')
  expect(linesOf(state()).filter((text) => text === 'A whole night')).toHaveLength(2)
})
