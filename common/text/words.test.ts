/*
 * Sends text clips through the editor's reducer and reads them back, to see that other words land
 * where they were read and that whatever hangs on single words follows them. A clip may say its
 * text in its props, its caption, its title or a row of moments, and textOf and textsOf hide
 * which. Tests of typing feed each result into the next edit, since errors can add up from letter
 * to letter. The last table merges two people's changes without the reducer.
 */
import { expect, test } from 'vitest'
import { type EditorAction, editorReducer } from '@/common/editing'
import { clip as anyClip, clipOf, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { textOf, textsOf, textWithBoth } from '.'

const title = (more: Partial<TimelineClip>): TimelineClip => ({
  ...anyClip('t', 1, 4),
  type: 'text',
  title: 'Am See',
  ...more,
})
/**
 * Each call builds a new project around the clip, so only the clip itself carries anything from
 * one edit to the next.
 */
const edited = (clip: TimelineClip, type: string, payload: object) =>
  clipOf(
    editorReducer(project([track('v', [clip], { type: 'text' })]), { type, payload } as EditorAction),
    't',
  )

const OVER_TIME = [
  { time: 0, value: 'Am See' },
  { time: 2, value: 'Im Wald' },
]

test.each<[string, Partial<TimelineClip>, time: number | undefined]>([
  ['a title', { props: { text: 'Am See' } }, undefined],
  ['a caption from a file', { captionData: { text: 'Am See' } }, undefined],
  ['the beginning of a title that changes', { sourceTextKeyframes: OVER_TIME }, undefined],
  ['a later moment of one', { sourceTextKeyframes: OVER_TIME }, 3],
  ['one whose words are keyed', { keyframes: { content: OVER_TIME } as never }, 3],
])('%s says what is written', (_, more, time) => {
  const before = title(more)
  const after = edited(before, 'UPDATE_CLIP_PROPS', { clipId: 't', time, props: { text: 'Am Meer' } })
  expect(textOf(after, time)).toBe('Am Meer')
  // Without a time the edited text is the one the clip is named after, so the name changes too. At
  // 3 seconds "Im Wald" was read, which is not the name, and "Am See" stays.
  expect([after.title, textsOf(after).length]).toEqual([time ? 'Am See' : 'Am Meer', textsOf(before).length])
  const replaced = edited(before, 'BATCH_REPLACE_TEXT', { search: 'Am|Im', replace: 'Vorm', useRegex: true })
  expect(textsOf(replaced).map(({ text }) => text)).toEqual(
    textsOf(before).map(({ text }) => text.replace(/Am|Im/, 'Vorm')),
  )
})

test('words that are typed on letter by letter are typed with a corrected name, other texts in a row stay', () => {
  // Every beginning of the text, one letter longer each time: "A", "Au", "Aus" and so on.
  const typed = (whole: string) => [...whole].map((_, i) => whole.slice(0, i + 1))
  const inARow = (texts: readonly string[]) =>
    title({ sourceTextKeyframes: texts.map((value, time) => ({ time, value })) })
  const saidIn = (clip: TimelineClip) => textsOf(clip).map(({ text }) => text)
  const names = { search: 'Bonn', replace: 'Köln' }
  const clip = inARow(['Gruß', ...typed('Aus Bonn'), 'Ende'])
  const corrected = ['Gruß', ...typed('Aus Köln'), 'Ende']
  expect(saidIn(edited(clip, 'BATCH_REPLACE_TEXT', names))).toEqual(corrected)
  // As somebody writes it into the field, from its first letter on.
  const write = (one: TimelineClip, text: string) =>
    edited(one, 'UPDATE_CLIP_PROPS', { clipId: 't', time: 8, props: { text } })
  // The first letter alone is shared out over all eight moments, so each says "A". They must still
  // count as typed then, or the next letter would change only the last of them. With all eight
  // letters written, each moment has one more than that before it.
  expect(saidIn(typed('Aus Köln').reduce(write, clip))).toEqual(corrected)
  // Here the row starts at the first moment, and an empty first moment falls back to the clip's
  // own text. Emptying must clear that as well, or "Aus Bonn" would be read again.
  const alone = { ...inARow(typed('Aus Bonn')), props: { text: 'Aus Bonn' } }
  expect(saidIn(write(alone, '')).join('')).toBe('')

  // None of these rows counts as typed, so only the last text may change. The blinking name has
  // just two steps since its last break, the standing "12" starts with as many letters as it ends
  // with, and the last row grows by whole words: 16 letters in 4 steps, where at most 8 would do.
  for (const texts of [
    ['Bonn', '', 'Bonn', '', 'Bonn'],
    ['11', '12', '12', '12', '12'],
    ['Wir', 'Wir sind', 'Wir sind in', 'Wir sind in Bonn'],
  ]) {
    const last = texts.length - 1
    const after = edited(inARow(texts), 'UPDATE_CLIP_PROPS', {
      clipId: 't',
      time: last,
      props: { text: 'Neu' },
    })
    expect(saidIn(after)).toEqual(texts.with(last, 'Neu'))
  }
})

test('an emptied title with a name of its own says nothing', () => {
  const named = title({ title: 'Bauchbinde', props: { text: 'Am See' } })
  expect(textOf(edited(named, 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text: '' } }))).toBe('')
})

test('a title that was cut says what is read in it, from its start', () => {
  // The times are -1.5, -0.5, 0.5 and 1.5. At the start the "2" from -0.5 still stands, so it is
  // given the time 0, and the "3" before it is never seen.
  const sourceTextKeyframes = ['3', '2', '1', '0'].map((value, i) => ({ time: i - 1.5, value }))
  expect(textsOf(title({ sourceTextKeyframes }))).toEqual([
    { time: 0, text: '2' },
    { time: 0.5, text: '1' },
    { time: 1.5, text: '0' },
  ])
})

test('words added to a text that comes or is lit word by word get times of their own', () => {
  const props = { text: 'eins zwei', wordTimes: [0, 0.5], wordActive: { color: 'red', times: [0, 2] } }
  const written = (text: string) =>
    edited(title({ props }), 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text } }).props
  // The new words go on at the old pace. Steps of 2 seconds would give 0, 2, 4, 6 and an end at 8,
  // so all are halved to fit into the 4 seconds of the clip.
  expect(written('eins zwei drei vier')).toEqual({
    text: 'eins zwei drei vier',
    wordTimes: [0, 0.5, 1, 1.5],
    // The clip ends with the last one.
    wordActive: { color: 'red', times: [0, 1, 2, 3] },
  })
  // A word between others comes between them, and those stay as they are.
  expect(written('eins und zwei')).toMatchObject({
    wordTimes: [0, 0.25, 0.5],
    wordActive: { times: [0, 1, 2] },
  })
  // With a capital and a full stop they are the same words.
  expect(written('Eins und Zwei.')).toMatchObject({ wordTimes: [0, 0.25, 0.5] })
  expect(written('eins')).toMatchObject({ wordTimes: [0], wordActive: { times: [0] } })
  // An emptied text keeps its times, for the words that may be written next.
  expect(written('')).toMatchObject({ wordTimes: [0, 0.5] })

  const words = [
    { text: 'eins', start: 0, end: 1 },
    { text: 'zwei', start: 2, end: 4 },
  ]
  const caption = title({ captionData: { text: 'eins zwei', words } })
  const after = edited(caption, 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text: 'eins drei' } })
  expect(after.captionData?.words).toEqual([words[0], { ...words[1], text: 'drei' }])
})

test('a title that is typed anew, letter by letter, is lit over the whole clip and has its red word', () => {
  const wordStyles = [{ from: 2, to: 2, color: 'red' }]
  const props = { text: 'heute ist Ruhe', wordStyles, wordActive: { times: [0, 1, 3] } }
  const type = (clip: TimelineClip, _: string, at: number) =>
    edited(clip, 'UPDATE_CLIP_PROPS', {
      clipId: 't',
      props: { text: 'Morgen ist hier Markt'.slice(0, at + 1) },
    })
  // The first letter leaves one word and one time, which has no pace to go on with. The usual one
  // is then the whole clip: the second word gives 0 and 4, pressed to 0 and 2, and two more words
  // bring 0, 1, 2, 3.
  const typed = [...'Morgen ist hier Markt'].reduce(type, title({ props }))
  expect(typed.props).toMatchObject({ wordStyles, wordActive: { times: [0, 1, 2, 3] } })
})

test('a caption that was emptied and written anew has its words lit', () => {
  const words = [{ text: 'Hallo', start: 0, end: 4 }]
  const caption = title({ captionData: { text: 'Hallo', words } })
  const write = (clip: TimelineClip, text: string) =>
    edited(clip, 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text } })
  // Emptying leaves one entry without text over the whole clip. With no entry at all, the caption
  // would no longer count as one with timed words.
  const { captionData } = write(write(caption, ''), 'Guten Tag')
  expect(captionData?.words?.map(({ text }) => text)).toEqual(['Guten', 'Tag'])
})

// Ranges count words from 0. With a word added at each end the texts share neither beginning nor
// end, so the red word is looked up by its letters and found at 3. Where nothing is shared or
// found the range stays, and where the word is gone its end falls before its start and it is
// dropped.
test.each<[string, string, [from: number, to: number][]]>([
  ['a word before it', 'Nur heute großer Ausverkauf', [[3, 3]]],
  ['one behind it', 'heute großer Ausverkauf hier', [[2, 2]]],
  ['one at each end', 'Nur heute großer Ausverkauf hier', [[3, 3]]],
  ['other letters', 'heute großer Abverkauf', [[2, 2]]],
  ['other words altogether', 'alles neu hier', [[2, 2]]],
  ['the word taken away', 'heute großer', []],
])('a red word stays red when the text gets %s', (_, text, ranges) => {
  const props = { text: 'heute großer Ausverkauf', wordStyles: [{ from: 2, to: 2, color: 'red' }] }
  const after = edited(title({ props }), 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text } })
  expect(after.props!.wordStyles).toEqual(ranges.map(([from, to]) => ({ from, to, color: 'red' })))
})

test('of a word that is there twice, the same one stays red when all around it is new', () => {
  // "viel" stands at 2 and 4, as the capital at 0 makes another word. The red one is the second of
  // them, and so it is in the new text.
  const props = { text: 'Viel Zeit, viel Geld, viel Glück', wordStyles: [{ from: 4, color: 'red' }] }
  const text = 'Mehr Zeit, viel Geld, viel Freude'
  const after = edited(title({ props }), 'UPDATE_CLIP_PROPS', { clipId: 't', props: { text } })
  expect(after.props!.wordStyles).toMatchObject([{ from: 4, to: 4 }])
})

// Own words go in where they were written, moved by what the others added before them: "Schluss."
// replaces part 2 of the old text, which is part 4 behind "Gute". Only when both changed the same
// part does the own text follow on a new line.
test.each([
  ['at its end', 'Idee', 'Idee\nMusik?', 'Idee\nTon?', 'Idee\nMusik?\nTon?'],
  ['before that', 'Idee. Ende.', 'Idee. Schluss.', 'Gute Idee. Ende.', 'Gute Idee. Schluss.'],
  ['behind that', 'Idee. Ende.', 'Gute Idee. Ende.', 'Idee. Schluss.', 'Gute Idee. Schluss.'],
  ['in the same place', 'Montag', 'Dienstag', 'Freitag', 'Freitag\nDienstag'],
])('of a text that two change at once, nothing is lost: %s', (_, before, own, theirs, both) => {
  expect(textWithBoth(before, own, theirs)).toBe(both)
})
