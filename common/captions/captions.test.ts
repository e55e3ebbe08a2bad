/*
 * Follows spoken words on their way to caption clips: a word is cleaned, sentence ends are found,
 * words are cut into lines, capitals are restored, and clips or title cards are built. Most cases
 * draw their words from speak, whose even spacing leaves the text alone to decide where a line is
 * cut. Times are in seconds for segmentCaptions, whereas wordsToCaptionClips takes milliseconds
 * and answers in seconds. Expected texts are written out in full, so a changed rule for marks or
 * weak words shows up as a different line.
 */
import { describe, expect, test } from 'vitest'
import { defaultTextMeasure, fitFontString, wordsIn } from '../text'
import {
  buildCaptionClips,
  buildCaseMap,
  buildTitleClip,
  captionAnchorFromPoint,
  captionFontSize,
  captionRoom,
  captionTitle,
  cleanCaptionWord,
  inWholeWords,
  isSentenceEnd,
  largestCaptionSize,
  restoreWordCase,
  segmentCaptions,
  spreadWordsOverLine,
  wordsToCaptionClips,
} from '.'

/** Words of half a second each, spoken without a pause. */
const speak = (text: string, from = 0) =>
  text.split(' ').map((word, i) => ({ text: word, start: from + i * 0.5, end: from + i * 0.5 + 0.5 }))

// A mark is judged by its neighbours. The colon stays in 10:30 and in Zuschauer:innen, but parts
// Achtung:Innenhof into two words. Dotted abbreviations differ too: u.s. and e.g. become capitals
// without stops, while z.B. and n.a.v. keep theirs.
test.each([
  ['Anna: Hallo, Welt!', 'Anna: Hallo Welt'],
  ['u.s.', 'US'],
  ['e.g.', 'EG'],
  ['z.B.', 'z.B.'],
  ["parents'", "parents'"],
  ["'90s", "'90s"],
  ['’s', '’s'],
  ["po',", "po'"],
  ["yes'.", 'yes'],
  ['n.a.v.', 'n.a.v.'],
  ['3,5', '3,5'],
  ['10:30', '10:30'],
  ['ja…nein', 'ja nein'],
  ['–', ''],
  ['-5', '-5'],
  ['(–5,', '-5'],
  ['1914–1918', '1914–1918'],
  ['(z.B.', 'z.B.'],
  ['Vor-', 'Vor-'],
  ['„Ein-“', 'Ein-'],
  ['Zuschauer:innen,', 'Zuschauer:innen'],
  ['(P!nk)', 'P!nk'],
  ['SCHÜLER:INNEN!', 'SCHÜLER:INNEN'],
  ['Mitarbeiter:Innen', 'Mitarbeiter:Innen'],
  ['https://a.de', 'https://a.de'],
  ['Achtung:Innenhof', 'Achtung Innenhof'],
  ['Halt!Wer,wie', 'Halt Wer wie'],
])('the spoken "%s" is shown as "%s"', (raw, shown) => {
  expect(cleanCaptionWord(raw)).toBe(shown)
})

test('a word behind a million marks is shown at once', () => {
  // The whole run of marks shrinks to one blank. No time is asserted, but work that grew with the
  // square of the length would make this test crawl.
  expect(cleanCaptionWord(`a${'!'.repeat(1e6)}b`)).toBe('a b')
})

test('full stops of abbreviations end no sentence', () => {
  // The closing quote behind "Ende." must not hide the full stop, and "und" has no mark at all.
  // Since filter also passes an index, a second parameter of isSentenceEnd would receive it.
  const words = ['Dr.', 'No.', 'bzw.', 'z.B.', 'U.S.', 'home.', 'wirklich?', 'Ende."', 'und']
  expect(words.filter(isSentenceEnd)).toEqual(['home.', 'wirklich?', 'Ende."'])
})

describe('segments', () => {
  test('end with sentences, and not on weak words', () => {
    const words = speak('We went to the old harbour and then we took the last boat home. It was late.')
    const lines = segmentCaptions(words, 7).map(({ text }) => text)
    expect(lines.at(-1)).toBe('It was late')
    // The pattern asks for a blank before the weak word, so it looks only at lines of two words or
    // more.
    expect(lines.every((line) => !/ (the|to|and|we)$/.test(line))).toBe(true)
    // Joining the lines and counting again proves that no word was lost or doubled at a cut.
    expect(lines.join(' ').split(' ')).toHaveLength(words.length)
  })

  test('keep a German date together', () => {
    // A number with a full stop is read by what follows it: "3." before a month is a date and goes
    // on, "12." before "Dann" closes the sentence.
    const lines = segmentCaptions(speak('Es war am 3. Oktober. Es waren 12. Dann kam er.'), 7)
    expect(lines.map(({ text }) => text)).toEqual(['Es war am 3. Oktober', 'Es waren 12', 'Dann kam er'])
  })

  // The first case has eight words and just fills a caption. The last has ten and must be cut,
  // which happens before "GmbH" so that the legal form stays in one piece.
  test.each([
    ['Orcas jagen z. B. Robben, d. h. Tiere.', ['Orcas jagen z. B. Robben d. h. Tiere']],
    ['Ludwig XIV. war König. Er baute Versailles.', ['Ludwig XIV. war König', 'Er baute Versailles']],
    ['John F. Kennedy nahm Vitamin C. Es half.', ['John F. Kennedy nahm Vitamin C', 'Es half']],
    [
      'Um 8:30 Uhr kostet das große Ei 4,99 € bei ihm.',
      ['Um 8:30 Uhr kostet das große Ei', '4,99 € bei ihm'],
    ],
    ['Um 500 v. Chr. lebten sie hier.', ['Um 500 v. Chr. lebten sie hier']],
    ['Sie verkauft Äpfel, Birnen usw. und Säfte.', ['Sie verkauft Äpfel Birnen usw. und Säfte']],
    ['Ihn macht seit Jahren die Kern GmbH & Co. KG.', ['Ihn macht seit Jahren die Kern', 'GmbH & Co. KG']],
  ])('keep together what belongs together in "%s"', (said, lines) => {
    expect(segmentCaptions(speak(said), 8).map(({ text }) => text)).toEqual(lines)
  })

  test('keep within the letters of a line; one long word stands alone', () => {
    // "ist lang" takes 8 of the 10 characters, and "genug" would bring it to 14. The first word
    // has 21 and cannot be cut, so it goes over the limit alone.
    const cues = segmentCaptions(speak('Donaudampfschifffahrt ist lang genug'), 4, { maxChars: 10 })
    expect(cues.map(({ text }) => text)).toEqual(['Donaudampfschifffahrt', 'ist lang', 'genug'])
  })

  test('never overlap, and tell when each word is spoken', () => {
    const cues = segmentCaptions(speak('eins zwei drei vier. fünf sechs'), 3)
    cues.forEach((cue, i) => {
      expect(cue.wordTimes).toHaveLength(cue.text.split(' ').length)
      // The last cue has no successor and is compared with infinity, which any end satisfies.
      expect(cue.end).toBeLessThanOrEqual(cues[i + 1]?.start ?? Number.POSITIVE_INFINITY)
    })
  })
})

// Chinese, Japanese and Thai are joined without blanks, though a blank stands between Thai and
// Latin letters. The Arabic question mark and the Hindi danda end sentences as a full stop does.
test.each([
  [[...'今天天气很好。我们走吧！'], ['今天天气很好。', '我们走吧！']],
  [
    ['今日', 'は', '天気', 'です', 'ね。', '行きま', 'しょう。'],
    ['今日は天気ですね。', '行きましょう。'],
  ],
  [['สวัสดี', 'ครับ', 'iPhone'], ['สวัสดีครับ iPhone']],
  [
    ['كيف', 'حالكم؟', 'شكرا'],
    ['كيف حالكم؟', 'شكرا'],
  ],
  [
    ['नमस्ते', 'दोस्तों।', 'धन्यवाद'],
    ['नमस्ते दोस्तों।', 'धन्यवाद'],
  ],
  [
    ['Hola,', '¿cómo', 'estás?', 'Bien'],
    ['Hola, ¿cómo estás?', 'Bien'],
  ],
])('%j stand in captions as their script has them, each word at its time', (signs, texts) => {
  // Each sign starts at its own index, so the start of a cue tells which sign it begins with.
  const heard = signs.map((text, i) => ({ text, start: i, end: i + 1 }))
  const cues = segmentCaptions(inWholeWords(heard), 9, { keepPunctuation: true })
  expect(cues.map(({ text }) => text)).toEqual(texts)
  // Words are counted with wordsIn because splitting at blanks would take a whole Chinese sentence
  // for one word.
  for (const { text, wordTimes } of cues) expect(wordTimes).toHaveLength(wordsIn(text).length)
  // The second Chinese text begins with the eighth sign, so its cue must start at 7. Where one
  // text is expected, both sides come to 0.
  expect(cues[1]?.start ?? 0).toBe(texts[1] ? signs.findIndex((sign) => texts[1]!.startsWith(sign)) : 0)
})

test.each(['Krankenhaus', 'مستشفياتنا', 'विश्वविद्यालयों'])('%s stays whole in the largest captions', (word) => {
  const frame = { width: 1080, height: 1920 }
  // The size setting has to be turned into the font size for this frame first, as both the
  // measured width and the room depend on it.
  const size = captionFontSize(largestCaptionSize(word, 'Arial', frame), frame)
  expect(defaultTextMeasure()(word, fitFontString(false, 400, size))).toBeLessThan(captionRoom(size, frame))
})

test('no caption ends on a word that belongs to the next', () => {
  const cues = segmentCaptions(speak('Wirf sie auf den Komposthaufen, und nach drei Tagen dampft er.'))
  expect(cues.map(({ text }) => text)).toEqual([
    'Wirf sie auf den Komposthaufen',
    'und nach drei Tagen dampft er',
  ])
})

test('names learned from the whole transcript are written the same everywhere', () => {
  // Anna is seen twice with a capital inside a sentence and once without, so the capital wins.
  // "We" opens a sentence and proves nothing.
  const caseMap = buildCaseMap(speak('Then Anna came. We saw anna and Anna there.'))
  expect(restoreWordCase('anna', { caseMap })).toBe('Anna')
  expect(restoreWordCase('there', { caseMap, sentenceStart: true })).toBe('There')
})

test('every utterance begins a caption, and a batch needs its id', () => {
  const words = (text: string, from: number) =>
    speak(text, from).map((word) => ({ ...word, start: word.start * 1000, end: word.end * 1000 }))
  // "kam" begins a caption of its own but keeps its small letter, as "dann" carries no sentence
  // end.
  const utterances = [{ words: words('und dann', 0) }, { words: words('kam sie', 1) }]
  const captions = wordsToCaptionClips({ utterances, batchId: 'b' })
  expect(captions.map(({ id, content, start_time }) => [id, content, start_time])).toEqual([
    ['cap_b_0000', 'Und dann', 0],
    ['cap_b_0001', 'kam sie', 1],
  ])
  expect(() => wordsToCaptionClips({ words: [], batchId: '' })).toThrow('batchId is required')
  expect(captionTitle('x'.repeat(26))).toBe(`${'x'.repeat(22)}…`)
  // The title is 27 UTF-16 units long. A cut after 22 would halve the eleventh emoji, so the title
  // stops at 21 units, before that pair.
  expect(captionTitle(`x${'🎬'.repeat(13)}`)).toBe(`x${'🎬'.repeat(10)}…`)
})

describe('captions of spoken lines', () => {
  const line = (lineId: string, speaker: string, text = 'Hallo du') => ({
    lineId,
    speaker,
    text,
    durationS: 1,
  })

  test('time is shared by the length of the words', () => {
    // The line lasts 1 second and the ends come in milliseconds. 545.45 is 6/11 of 1000: each word
    // weighs its letters plus one, 6 for "Hallo" and 5 for "Welt".
    expect(spreadWordsOverLine('Hallo Welt', 1).map(({ end }) => Math.round(end * 100) / 100)).toEqual([
      545.45, 1000,
    ])
  })

  test('a speaker is named whenever the speaker changes', () => {
    const clips = buildCaptionClips({
      lineResults: [
        line('1', 'a'),
        line('2', 'narrator'),
        line('3', 'a'),
        { ...line('4', 'a'), kind: 'beat' },
      ],
      lineTimings: { 1: { startS: 0 }, 2: { startS: 2 }, 3: { startS: 4 }, 4: { startS: 6 } },
      speakerNames: { a: 'Anna' },
      batchId: 'b',
      language: 'de',
      style: { position: 'lower', outline: false, wordsPerLine: 0 },
    })
    // Four lines give three texts, as the beat gets no caption. The narrator has no entry in
    // speakerNames and stays unnamed, yet still counts as a change, so Anna is named again.
    expect(clips.map(({ props }) => props!.text)).toEqual(['Anna: Hallo du', 'Hallo du', 'Anna: Hallo du'])
    expect(clips[0]!.props).toMatchObject({ outlineWidth: 0, responsive: { anchorY: 'bottom', marginY: 28 } })
  })

  test('captions that would flash by are dropped, overlapping ones end in time', () => {
    const lineTimings = { 1: { startS: 0 }, 2: { startS: 0.03 }, 3: { startS: 0.8 } }
    const lineResults = ['1', '2', '3'].map((id) => line(id, 'narrator'))
    const clips = buildCaptionClips({ lineResults, lineTimings, batchId: 'b', language: 'de' })
    expect(clips.map(({ start, duration }) => [start, Math.round(duration * 100) / 100])).toEqual([
      [0.03, 0.77],
      [0.8, 1.15],
    ])
  })
})

// Margins are percentages from the nearer edge: y 0.9 lies 10 from the bottom, y 0.3 lies 30 from
// the top. An x of 0.504 is close enough to the middle to snap to it.
test.each([
  [{ x: 0.5, y: 0.9 }, ['bottom', 10, 'center', 0]],
  [{ x: 0.2, y: 0.3 }, ['top', 30, 'left', 20]],
  [{ x: 0.504, y: 0.5 }, ['top', 50, 'center', 0]],
])('the point %j becomes the anchor %j', (point, expected) => {
  const anchor = captionAnchorFromPoint(point)!
  expect([anchor.anchorY, anchor.marginY, anchor.anchorX, anchor.marginX]).toEqual(expected)
  expect(captionAnchorFromPoint({ x: 1 })).toBeNull()
})

test('when two people talk at once, each caption is there long enough to be seen', () => {
  const said = (from: number, ...words: string[]) => ({
    words: words.map((text, i) => ({ text, start: from + i * 1000, end: from + i * 1000 + 900 })),
  })
  // The second speaker starts at 1.5 seconds, between "zwei" at 1 and "drei" at 2. Captions are
  // expected in order of start, across both utterances.
  const utterances = [said(0, 'eins', 'zwei', 'drei'), said(1500, 'vier', 'fünf')]
  const captions = wordsToCaptionClips({ utterances, wordsPerLine: 1, batchId: 'b' })
  expect(captions.map(({ content }) => content.toLowerCase())).toEqual([
    'eins',
    'zwei',
    'vier',
    'drei',
    'fünf',
  ])
  for (const { start_time, end_time } of captions) expect(end_time - start_time).toBeGreaterThan(0.3)
})

test('a title card lasts a second at least', () => {
  const card = buildTitleClip({ title: ' Nacht ', subtitle: 'Folge 1', batchId: 'b', durationS: 0.5 })
  expect(card).toMatchObject({ duration: 1, title: 'Nacht', props: { text: 'Nacht\nFolge 1', fontSize: 64 } })
})
