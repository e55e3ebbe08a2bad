/*
 * Follows the words of text clips through merging, cutting and replacing. Two kinds are built,
 * titles with their text in props and captions with theirs in captionData, and put on small
 * projects; the actions run on these and the resulting clips are read by id. Where words have
 * times of their own, those count from the start of their clip, so whatever joins or shortens
 * clips has to recount them. Names shown for captions are shortened from the text and must follow
 * it.
 */
import { describe, expect, test } from 'vitest'
import { captionTitle, timedWords } from '@/common/captions'
import { clipEnd, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { clip, clipOf, project, run, take, track } from '../testing'

const title = (id: string, start: number, text: string): TimelineClip => ({
  ...clip(id, start, 2),
  type: 'text',
  title: text,
  props: { text },
})
/**
 * A lit caption carries a list of timed words, the others just their text. Both are needed:
 * replacing must renew the list where there is one and add none where there is not.
 */
const caption = (id: string, start: number, text: string, isLit = false): TimelineClip => ({
  ...clip(id, start, 2),
  type: 'text',
  title: captionTitle(text),
  captionData: { text, ...(isLit && { words: timedWords(text, 2) }) },
})
const film = (...clips: TimelineClip[]) => project([track('t', clips, { type: 'text' })])

describe('texts that become one', () => {
  test('titles say what all of them said, also where they are named', () => {
    const state = run(film(title('A', 0, 'Der See'), title('B', 3, 'am Morgen')), {
      type: 'MERGE_CLIPS',
      payload: { clipIds: ['A', 'B'] },
    })
    const text = 'Der See\nam Morgen'
    // A ends at 2 and B runs from 3 to 5. The whole lasts from the first start to the last end, so
    // the pause of 1 s is part of it.
    expect(clipOf(state, 'A')).toMatchObject({ duration: 5, title: text, props: { text } })
  })

  test('captions too, with their words at their times', () => {
    const state = run(film(caption('A', 1, 'Guten Morgen', true), caption('B', 4, 'Heute')), {
      type: 'MERGE_CLIPS',
      payload: { clipIds: ['A', 'B'] },
    })
    const { captionData, duration, title } = clipOf(state, 'A')
    // The text keeps a line break between the two, while the title puts them on one line.
    expect([captionData?.text, duration, title]).toEqual(['Guten Morgen\nHeute', 5, 'Guten Morgen Heute'])
    expect(captionData?.words?.map(({ text }) => text)).toEqual(['Guten', 'Morgen', 'Heute'])
    // B came without timed words, yet Heute gets some: B's 2 s, counted from A's start, 4 − 1 = 3
    // to 5.
    expect(captionData?.words?.at(-1)).toMatchObject({ start: 3, end: 5 })
  })

  test('words that come or are lit one by one do so when they did, in their colours', () => {
    const spoken = (id: string, start: number, text: string, times: number[]) => {
      const clip = title(id, start, text)
      const wordActive = { color: '#ffff00', times }
      // This style has no end. Taken over unchanged it would run on into the words of the clip
      // joined behind it, so the merged one must close it at its own word.
      const wordStyles = [{ from: 1, color: '#ff0000' }]
      return { ...clip, props: { ...clip.props, wordTimes: times, wordActive, wordStyles } }
    }
    const said = film(spoken('A', 1, 'Guten Morgen', [0, 0.5]), spoken('B', 4, 'Es regnet', [0, 1]))
    const whole = run(said, { type: 'MERGE_CLIPS', payload: { clipIds: ['A', 'B'] } })
    // B starts 3 s after A, so its times 0 and 1 become 3 and 4. Its words count on from A's two,
    // so its coloured word 1 becomes word 3.
    const times = [0, 0.5, 3, 4]
    const wordActive = { color: '#ffff00', times }
    const wordStyles = [1, 3].map((word) => ({ from: word, to: word, color: '#ff0000' }))
    expect(clipOf(whole, 'A').props).toMatchObject({ wordTimes: times, wordActive, wordStyles })
  })

  test.each([title, caption])('the pieces of a cut one say it once', (make) => {
    const before = film(make('A', 0, 'Der See'))
    // Pieces of one cut must not be strung together with a line break as two different texts are;
    // text and length from before the cut come back.
    const whole = run(
      before,
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 1 } },
      { type: 'MERGE_CLIPS', payload: { clipIds: ['A_a', 'A_b'] } },
    )
    const { props, captionData, duration } = clipOf(whole, 'A_a')
    expect([captionData?.text ?? props?.text, duration]).toEqual(['Der See', 2])
  })

  test('so do those of one whose text changes', () => {
    const sourceTextKeyframes = ['Eins', 'Zwei'].map((value, time) => ({ time, value }))
    const counting = { ...title('A', 0, 'Eins'), sourceTextKeyframes } as TimelineClip
    // The cut lies behind the change at 1, so the second piece starts with Zwei. Title and text
    // must still come from the beginning, and the change must stay at 1 without a second one at
    // the cut.
    const whole = run(
      film(counting),
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 1.5 } },
      { type: 'MERGE_CLIPS', payload: { clipIds: ['A_a', 'A_b'] } },
    )
    expect(clipOf(whole, 'A_a')).toMatchObject({
      title: 'Eins',
      props: { text: 'Eins' },
      sourceTextKeyframes,
    })
  })
})

test('a name and a caption out of whose film a word is cut are each still one, with the others at their times', () => {
  const said = caption('C', 0, 'Das war äh schön', true)
  const tracks = [title('N', 0, 'Anna Mayr'), said].map((one) => track(one.id, [one], { type: 'text' }))
  const range = { inTime: 1, outTime: 1.5 }
  const state = run(project([...tracks, track('film', [clip('A', 0, 9)])]), {
    type: 'EXTRACT_RANGE',
    payload: range,
  })
  // The range lies inside all three clips, but just the film falls into two pieces. The texts get
  // shorter instead, 2 − 0.5 = 1.5 s.
  expect(state.tracks.map(({ clips }) => clips.length)).toEqual([1, 1, 2])
  expect(clipOf(state, 'N').duration).toBe(1.5)
  const { duration, captionData } = clipOf(state, 'C')
  const last = said.captionData!.words!.at(-1)!
  // The last word lies behind the range, so it ends half a second earlier, still together with its
  // caption.
  expect([duration, captionData?.words?.at(-1)?.end]).toEqual([1.5, last.end - 0.5])
})

test.each(['LIFT_RANGE', 'EXTRACT_RANGE'] as const)(
  'a caption that begins a little before its picture goes with it by %s',
  (type) => {
    // B begins 0.12 s before the cut at 4. Cut strictly at the range, a sliver from 3.88 to 4
    // would stay behind.
    const said = track('said', [caption('A', 1, 'Hallo'), caption('B', 3.88, 'Guten Tag')], { type: 'text' })
    const film = track('film', [clip('a', 0, 4), clip('b', 4, 4)])
    const state = run(project([said, film]), { type, payload: { inTime: 4, outTime: 8 } })
    expect(state.tracks[0]!.clips.map(({ id }) => id)).toEqual(['A'])
  },
)

test('a score changes with its goals, also when a break before them is cut out of the match', () => {
  const sourceTextKeyframes = ['0:0', '1:0', '2:0'].map((value, i) => ({ time: i * 20, value }))
  const score = { ...title('S', 0, '0:0'), duration: 60, sourceTextKeyframes }
  const match = project([track('t', [score], { type: 'text' }), track('film', [clip('A', 0, 60)])])
  const state = run(match, { type: 'EXTRACT_RANGE', payload: { inTime: 5, outTime: 10 } })
  // Finds the clip shown at that time first, so the check holds whether the score stays in one
  // piece or is left in several.
  const saidAt = (time: number) => {
    const shown = state.tracks[0]!.clips.find((one) => one.start <= time && time < clipEnd(one))!
    return textOf(shown, time - shown.start)
  }
  // The goals fell at 20 and 40. The 5 s taken out before them bring the changes to 15 and 35,
  // checked just before and right at each.
  expect([14.9, 15, 34.9, 35].map(saidAt)).toEqual(['0:0', '1:0', '1:0', '2:0'])
})

test('a year is replaced in nested scenes and chapters too', () => {
  const markers = [
    { id: 'm', time: 0, label: 'Herbst 2025' },
    { id: 'n', time: 1 },
  ]
  const scene = project([track('v', [clip('film', 0, 4), title('T', 0, 'Sommer 2025')])], { markers })
  // The title now lies in a composition, where a replacement that went through the tracks alone
  // would not reach it.
  const nested = run(scene, { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['T'], name: 'Vorspann' } })
  const state = run(nested, { type: 'BATCH_REPLACE_TEXT', payload: { search: '2025', replace: '2026' } })
  // Both checks are needed: the second would also pass if the nested title had been lost.
  expect(JSON.stringify(state.compositions)).toMatch(/Sommer 2026/)
  expect(JSON.stringify(state.compositions)).not.toMatch(/2025/)
  expect(state.markers.map(({ label }) => label)).toEqual(['Herbst 2026', undefined])
})

test('a word replaced in all captions keeps those lit that are spoken', () => {
  const state = run(film(caption('A', 0, 'Guten Morgen Anna', true), caption('B', 2, 'Anna')), {
    type: 'BATCH_REPLACE_TEXT',
    payload: { search: 'Anna', replace: 'Änne Groß' },
  })
  // One word becomes two, so the list grows from three entries to four and still matches the text
  // word for word.
  expect(clipOf(state, 'A').captionData?.words?.map(({ text }) => text)).toEqual([
    'Guten',
    'Morgen',
    'Änne',
    'Groß',
  ])
  expect(clipOf(state, 'B').captionData).toEqual({ text: 'Änne Groß' })
})

test('a name is corrected also where it goes on in the next line', () => {
  const state = run(film(caption('A', 0, 'Es spricht Frau\nMeyer.'), title('B', 3, 'Frau Meyer')), {
    type: 'BATCH_REPLACE_TEXT',
    payload: { search: 'Frau Meyer', replace: 'Dr. Eva Meier' },
  })
  // The space in the search also matches the line break. Dr. stays on the first line, the rest
  // goes on the second, and the full stop behind the name is kept.
  expect(['A', 'B'].map((id) => textOf(clipOf(state, id)))).toEqual([
    'Es spricht Dr.\nEva Meier.',
    'Dr. Eva Meier',
  ])
})

test('subtitles are called by their words, however often some of these are replaced', () => {
  const text = 'Herr Mueller trinkt morgens Kaffee'
  const spoken = { ...title('B', 3, text), title: captionTitle(text) }
  const state = run(
    film(caption('A', 0, text), spoken),
    { type: 'BATCH_REPLACE_TEXT', payload: { search: 'Mueller', replace: 'Müller' } },
    { type: 'BATCH_REPLACE_TEXT', payload: { search: 'morgens', replace: 'nie' } },
  )
  // The title leaves out Kaffee, so it has to be shortened anew from the full text. The second
  // replacement shows that the title left by the first is still recognised as such, for a caption
  // and for a title clip named like one.
  const names = ['A', 'B'].map((id) => clipOf(state, id).title)
  expect(names).toEqual(['Herr Müller trinkt nie…', 'Herr Müller trinkt nie…'])
})

test('a caption that an insert has parted is cut like any other', () => {
  const film = take('A', 0, 8)
  const captions = track('t', [{ ...caption('u', 1, 'Guten Morgen'), duration: 6 }], { type: 'text' })
  const state = run(
    project([{ ...captions, syncLock: true }, track('t1', [film])], {
      media: [{ id: 'street', name: 'street', type: 'video', duration: 2 }],
    }),
    { type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'street' } },
    { type: 'INSERT_FROM_SOURCE', payload: { targetTime: 3 } },
    { type: 'SPLIT_ALL_AT_TIME', payload: { time: 7 } },
  )
  // The caption stood at 1 to 7. The 2 s inserted at 3 leave pieces at 1 to 3 and 5 to 9, and the
  // cut at 7 parts the second. Three different ids are needed, as actions find their clips by id.
  const ids = state.tracks[0]!.clips.map(({ id }) => id)
  expect([ids.length, new Set(ids).size]).toEqual([3, 3])
})
