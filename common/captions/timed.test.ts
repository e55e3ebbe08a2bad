/*
 * Holds a caption's whole way, from the bytes of a file to words that light up one by one, to
 * fixed results. Bytes become text in captionFileContent and captions in readCaptions, and
 * oneAtATime turns overlapping ones into a row without overlaps. After that, timedWords gives the
 * words their seconds, counted from the caption's start, while wordGaps and withRoomForLines
 * decide where lines break. Inputs are written out as strings or bytes, and no test leaves
 * anything behind for another, so their order doesn't matter. In the tables, a first entry that
 * the test takes as "_" serves its title alone.
 */
import { expect, test } from 'vitest'
import {
  captionFileContent,
  oneAtATime,
  type ReadCaption,
  readCaptions,
  timedWords,
  withRoomForLines,
  wordGaps,
} from '.'

test('caption files of both kinds are read, whatever writes their lines', () => {
  // The entry numbered 2 comes first here, so the expected order follows the start times, neither
  // the file nor its numbers. The mark at the very beginning, the "\r\n" and the tags must leave
  // no trace in the text.
  const srt =
    '\uFEFF2\r\n00:00:03,500 --> 00:00:05,000\r\n<i>Tschüs</i> &amp; wie geht&#39;s\r\n\r\n1\r\n00:00:01,000 --> 00:00:03,000\r\nHallo\r\nWelt\r\n'
  // Some computers write "ü" as two signs.
  expect(readCaptions(srt.normalize('NFD'))).toEqual([
    { start: 1, end: 3, text: 'Hallo\nWelt' },
    { start: 3.5, end: 5, text: "Tschüs & wie geht's" },
  ])
  // Neither the note, though it holds something like a time, nor the name "eins" above the times
  // may end up in the text.
  const vtt =
    'WEBVTT\n\nNOTE 00:01\n\neins\n01:02.000 --> 01:04.000 line:0\nIch <01:02.500>bin <01:03.000><c>da</c>'
  // Times inside the text count from the start of the film, those of words from the caption's
  // start: 01:02.500 in a caption from 62 s gives 0.5. "Ich" has no time before it and begins at
  // 0; "da" has none behind it and lasts until the caption ends, at 2.
  expect(readCaptions(vtt)).toEqual([
    {
      start: 62,
      end: 64,
      text: 'Ich bin da',
      position: 'top',
      words: [
        { text: 'Ich', start: 0, end: 0.5 },
        { text: 'bin', start: 0.5, end: 1 },
        { text: 'da', start: 1, end: 2 },
      ],
    },
  ])
  expect(readCaptions('kein Untertitel')).toEqual([])
})

test('Japanese signs that light up one by one stand close together, without how they are read', () => {
  // A time stands between 今 and 日, yet both belong to one word. They have to come back as 今日,
  // which ends where 日 does: 2 s in the film, 1 s in the caption.
  const text = '<ruby>今<rt>きょ</rt></ruby><00:01.500>日<00:02.000>は'
  const [read] = readCaptions(`WEBVTT\n\n00:01.000 --> 00:03.000\n${text}`)
  expect(read).toMatchObject({ text: '今日は', words: [{ text: '今日', end: 1 }, { text: 'は' }] })
  // The empty gap matters for drawing: a blank here would pull apart signs that the text writes
  // together.
  expect(wordGaps(read!.text, read!.words!.length)[0]).toBe('')
})

// Where no position is expected, the caption is left to the style's default, the bottom. So 90%,
// the last line (-1) and "an2" name none, while 50% gives the center.
test.each([
  ['', 'Hallo', undefined],
  [' line:90%', 'Hallo', undefined],
  [' align:start line:50%', 'Hallo', 'center'],
  [' line:-1', 'Hallo', undefined],
  ['', '{\\an8}Hallo', 'top'],
  ['', '{\\an2}Hallo', undefined],
])('a caption with "%s" behind its times that says %s stands at: %s', (settings, text, position) => {
  const [read] = readCaptions(`1\n00:00:01,000 --> 00:00:03,000${settings}\n${text}\n`)
  expect(read).toEqual({ start: 1, end: 3, text: 'Hallo', ...(position && { position }) })
})

// What a line means depends on what surrounds it. A number directly above a line of times is a
// counter and goes, but "2024" at the end of a file is text. Likewise "10:30 --> 11:00" stays as
// something said, and "<3" and "<Enter>" are no tags. A caption without text is dropped.
test.each<[string, string, [start: number, end: number, text: string][]]>([
  [
    'no empty lines between them',
    '1\n00:00:01,000 --> 00:00:02,000\nEins\n2\n00:00:02,000 --> 00:00:03,000\nZwei\n3\n00:00:04,000 --> 00:00:05,000\n2024\n',
    [
      [1, 2, 'Eins'],
      [2, 3, 'Zwei'],
      [4, 5, '2024'],
    ],
  ],
  [
    'blanks on the lines between them, and no numbers',
    '00:00:01,000 --> 00:00:02,000\n \nEins\n \n00:00:02 --> 00:00:03\nZwei\n\t\n\nWEB',
    [
      [1, 2, 'Eins'],
      [2, 3, 'Zwei'],
    ],
  ],
  [
    'empty lines inside them',
    '1\n00:00:01,000 --> 00:00:02,000\nEins\n\nund noch etwas\n\n2\n00:00:02,000 --> 00:00:03,000\nZwei\n\nDrei\n',
    [
      [1, 2, 'Eins\nund noch etwas'],
      [2, 3, 'Zwei\nDrei'],
    ],
  ],
  [
    'colours, places and signs of all kinds',
    '1\n00:00:01,000 --> 00:00:02,000\n{\\an8}<font color="#ff0">Ich <3 <b>dich</b></font> &#8211; ja&#x21;\n\n2\n00:00:02,000 --> 00:00:03,000\n\n',
    [[1, 2, 'Ich <3 dich – ja!']],
  ],
  [
    'words that look like times or marks',
    '1\n00:00:01,000 --> 00:00:02,000\nDrücke <Enter>\n10:30 --> 11:00\n\n2\n00:00:02,000 --> 00:00:03,000\n9:00 --> 10:00\n',
    [
      [1, 2, 'Drücke <Enter>\n10:30 --> 11:00'],
      [2, 3, '9:00 --> 10:00'],
    ],
  ],
  [
    'a number and an empty line missing, and marks of web pages',
    '1\n00:00:01,000 --> 00:00:02,000\nH<sub>2</sub>O\n00:00:02,000 --> 00:00:03,000\n<div>Wasser</div>\n',
    [
      [1, 2, 'H2O'],
      [2, 3, 'Wasser'],
    ],
  ],
  [
    'new lines as other files write them',
    '1\n00:00:01,000 --> 00:00:02,000\nEins\\Nund zwei\n',
    [[1, 2, 'Eins\nund zwei']],
  ],
])('captions are read with %s', (_, file, expected) => {
  // Only times and text are compared, so a row may hold marks for a place, as the one with colours
  // does, without naming a position.
  expect(readCaptions(file).map(({ start, end, text }) => [start, end, text])).toEqual(expected)
})

// Captions that roll show the line before once more above the new one, with a very short caption
// of 0.01 s in between. Only the new line may remain, from 2.01 s on. A repeated line isn't always
// such a leftover: "nein" below "nein" was said again, and so was a "Nein!" that has a time of its
// own.
test.each<[string, string, [start: number, text: string, words?: number][]]>([
  [
    'that roll upwards word by word say each line once',
    `WEBVTT

00:00.000 --> 00:02.000
 
hallo<00:00:00.500><c> Anna</c>

00:02.000 --> 00:02.010
hallo Anna
 

00:02.010 --> 00:04.000
hallo Anna
komm<00:00:03.000><c> rein</c>`,
    [
      [0, 'hallo Anna', 2],
      [2.01, 'komm rein', 2],
    ],
  ],
  [
    'that rolled upwards before another program wrote them do so too',
    `1
00:00:00,000 --> 00:00:02,000
 
nein

2
00:00:02,000 --> 00:00:02,010
nein
 

3
00:00:02,010 --> 00:00:04,000
nein
nein`,
    [
      [0, 'nein'],
      [2.01, 'nein'],
    ],
  ],
  [
    'with the times of their words keep a line that is said twice',
    `WEBVTT

00:01.000 --> 00:02.000
<00:01.200>Nein!

00:02.000 --> 00:04.000
<00:02.100>Nein!
<00:03.000>Doch!`,
    [
      [1, 'Nein!', 1],
      [2, 'Nein!\nDoch!', 2],
    ],
  ],
])('captions %s', (_, file, expected) => {
  // The count of words is added only where a caption has timed words, so rows without them expect
  // pairs instead of triples.
  const read = readCaptions(file).map(({ start, text, words }) => [
    start,
    text,
    ...(words ? [words.length] : []),
  ])
  expect(read).toEqual(expected)
})

// The rows spell the same word. Those without a mark at the beginning have to be told apart by
// their other bytes alone.
test.each<[string, number[]]>([
  ['UTF-8', [0x66, 0xc3, 0xbc, 0x72]],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0x66, 0xc3, 0xbc, 0x72]],
  ['the old code of Western Europe', [0x66, 0xfc, 0x72]],
  ['UTF-16', [0xff, 0xfe, 0x66, 0, 0xfc, 0, 0x72, 0]],
  ['UTF-16 without a mark', [0x66, 0, 0xfc, 0, 0x72, 0]],
  ['UTF-16 of large machines without a mark', [0, 0x66, 0, 0xfc, 0, 0x72]],
])('an ü stays one in a file in %s', (_, bytes) => {
  expect(captionFileContent(Uint8Array.from(bytes).buffer)).toBe('für')
})

/** As an old program writes a text; its letters take one byte or two. */
function oldBytes(text: string, code: string): ArrayBuffer {
  // TextEncoder writes nothing but UTF-8, so the way back is found by decoding: each byte and each
  // pair is read once, and the map remembers which bytes gave which letter.
  const decoder = new TextDecoder(code)
  const known = new Map<string, number[]>()
  const learn = (...bytes: number[]) => {
    const letter = decoder.decode(Uint8Array.from(bytes))
    // The first bytes found for a letter stay. As single bytes are learnt before pairs, a letter
    // that has both is written with one.
    if (!known.has(letter)) known.set(letter, bytes)
  }
  for (let one = 0; one < 256; one++) learn(one)
  for (let one = 0x81; one < 255; one++) for (let two = 0x40; two < 255; two++) learn(one, two)
  // Texts may only use letters that their code writes in one or two bytes, as the map knows no
  // others.
  return Uint8Array.from([...text].flatMap((letter) => known.get(letter)!)).buffer
}

// Some rows differ in one respect only: the same Polish text in two codes, or Russian in capitals,
// where the letters have other bytes than small ones. Neither the language nor the usual case may
// be taken for granted.
test.each([
  ['windows-1252', 'fr', 'Où êtes-vous allé hier soir ? Ça ne va pas, il est énervé.'],
  ['windows-1252', 'en', 'It was 5 °C, and tea was £2, or 5 µm of it.'],
  ['windows-1250', 'pl', 'Dziś będzie o pszczołach. Pytania z sali? Nie wiem, gdzie poszedł.'],
  ['windows-1250', 'cs', 'Dobrý večer, vážení přátelé. Děkuji vám za pozornost.'],
  ['windows-1251', 'ru', 'Добрый вечер, рады видеть вас. Сегодня речь пойдёт о пчёлах. Вопросы из зала?'],
  ['windows-1251', 'ru', 'ДОБРЫЙ ВЕЧЕР, РАДЫ ВИДЕТЬ ВАС. ВОПРОСЫ ИЗ ЗАЛА?'],
  ['koi8-r', 'ru', 'Добрый вечер, рады видеть вас. Вопросы из зала?'],
  ['iso-8859-2', 'pl', 'Dziś będzie o pszczołach. Pytania z sali? Nie wiem, gdzie poszedł.'],
  ['windows-1250', 'sr', 'Dobro veče. Danas pričamo o hlebu, čekaj još. Šta je to?'],
  ['windows-1257', 'lt', 'Labas vakaras. Šiandien kepame močiutės duoną.'],
  ['windows-1253', 'el', 'Καλησπέρα σας. Σήμερα θα μιλήσουμε για το πώς ξεκίνησαν όλα.'],
  ['windows-1254', 'tr', 'İyi akşamlar. Bugün her şeyin nasıl başladığını konuşacağız.'],
  ['windows-1255', 'he', 'ערב טוב לכולם. היום נדבר על איך הכל התחיל.'],
  ['windows-1256', 'ar', 'مساء الخير. سنتحدث اليوم عن كيف بدأ كل شيء.'],
  ['gb18030', 'zh', '大家晚上好。今天我们要谈谈这一切是怎么开始的。'],
  ['big5', 'zh-tw', '大家晚上好。今天我們要談談這一切是怎麼開始的。'],
  ['windows-874', 'th', 'สวัสดีตอนเย็นครับ วันนี้เราจะพูดถึงว่าทุกอย่างเริ่มต้นอย่างไร'],
  ['shift_jis', 'ja', 'こんばんは。今日はすべてがどのように始まったかについて話します。'],
  ['euc-kr', 'ko', '안녕하세요. 오늘은 모든 것이 어떻게 시작되었는지 이야기하겠습니다.'],
])(
  'a file of an old program in %s is read, with and without its language in its name',
  (code, language, text) => {
    const bytes = oldBytes(text, code)
    expect(captionFileContent(bytes)).toBe(text)
    // A language that fits must not change what the bytes alone have already told.
    expect(captionFileContent(bytes, language)).toBe(text)
  },
)

test('a still older code is read where the name says the language', () => {
  const text = 'Добрый вечер, рады видеть вас. Вопросы из зала?'
  expect(captionFileContent(oldBytes(text, 'ibm866'), 'ru')).toBe(text)
})

test('letters that make sense in no code stay what nobody can read, so that people are told', () => {
  // As 37 and 128 share no divisor, the steps reach all 128 values from 0x80 to 0xFF before they
  // repeat. No plain ASCII letter is among them that could give a hint.
  const bytes = Uint8Array.from({ length: 300 }, (_, i) => 0x80 + ((i * 37) % 128))
  expect(captionFileContent(bytes.buffer)).toContain('\uFFFD')
})

test('one broken letter of a file leaves the others as they are', () => {
  // 0xC3 opens a letter of two bytes in UTF-8, and its second byte is missing. The file must still
  // count as UTF-8: read in an old code, "ü" and "ß" would each become two wrong signs.
  const bytes = Uint8Array.from([...new TextEncoder().encode('Grüße'), 0xc3])
  expect(captionFileContent(bytes.buffer)).toBe('Grüße\uFFFD')
})

// Each row gives captions and what is seen of them. Where two overlap for long, a stretch of its
// own shows both, the earlier one above. An overlap of 0.1 s is cut off instead, though a caption
// that lasts just 0.2 s stays.
test.each<
  [string, [start: number, end: number, text: string][], [start: number, end: number, text: string][]]
>([
  [
    'two people at once',
    [
      [1, 3, 'Ja!'],
      [1, 3, 'Nein!'],
    ],
    [[1, 3, 'Ja!\nNein!']],
  ],
  [
    'one while another stays',
    [
      [0, 10, 'Berlin'],
      [2, 4, 'Hallo'],
    ],
    [
      [0, 2, 'Berlin'],
      [2, 4, 'Berlin\nHallo'],
      [4, 10, 'Berlin'],
    ],
  ],
  [
    'one that ends a moment too late',
    [
      [0, 2.1, 'Eins'],
      [2, 4, 'Zwei'],
      [4, 4.2, 'kurz'],
    ],
    [
      [0, 2, 'Eins'],
      [2, 4, 'Zwei'],
      [4, 4.2, 'kurz'],
    ],
  ],
  [
    'the same twice, a moment apart',
    [
      [0, 2, 'Eins'],
      [0.05, 2, 'Eins'],
    ],
    [[0, 2, 'Eins']],
  ],
])('captions of %s are all seen', (_, given, expected) => {
  const captions = given.map(([start, end, text]): ReadCaption => ({ start, end, text }))
  expect(oneAtATime(captions).map(({ start, end, text }) => [start, end, text])).toEqual(expected)
})

test('words share the time of their caption by their length, and keep times that are known', () => {
  // Each word counts its letters and one more for the blank: 3 and 8 make 11, so over 11 s each
  // share is one second.
  const words = timedWords('ab abcdefg', 11)
  expect(words).toEqual([
    { text: 'ab', start: 0, end: 3 },
    { text: 'abcdefg', start: 3, end: 11 },
  ])
  // With as many words as before, the times are taken over one by one. The new duration of 5 s
  // plays no part, so the last word still ends at 11.
  expect(timedWords('Ab dann', 5, words)).toEqual([
    { text: 'Ab', start: 0, end: 3 },
    { text: 'dann', start: 3, end: 11 },
  ])
  expect(timedWords('', 5)).toEqual([])
})

test.each([
  ['two speakers', '– Ja.\n– Nein, 5 %.', ['Ja.', 'Nein,', '5', '%.']],
  ['a pause and quotes', 'Er kam « nie » – leider', ['Er', 'kam', 'nie', 'leider']],
  ['nothing but dots', '…', []],
])('only what is said lights up in a caption with %s', (_, text, lit) => {
  // Dashes and quotes that stand alone get no share of the time: they start and end at the same
  // moment. They stay in the list all the same, so that joining the words gives back the whole
  // text.
  const words = timedWords(text, 6)
  expect(words.filter(({ start, end }) => end > start).map((word) => word.text)).toEqual(lit)
  expect(words.map((word) => word.text).join(' ')).toBe(text.replace('\n', ' '))
})

test.each([
  ['Wie heißt du?\nÄnne.', ['Wie', ' ', 'heißt', ' ', 'du?', '\n', 'Änne.', ' ']],
  [' Guten  Morgen\n', ['Guten', ' ', 'Morgen', ' ']],
])('a caption whose words are lit keeps its lines: %j', (text, seen) => {
  const words = timedWords(text, 2)
  const gaps = wordGaps(text, words.length)
  expect(words.flatMap((word, index) => [word.text, gaps[index]])).toEqual(seen)
  // Words that are not the text's own say nothing about its lines.
  expect(wordGaps(text, words.length + 1)).not.toContain('\n')
})

test.each([
  ['keeps its lines where they have room', 'Wir backen heute\nein Brot.', 'Wir backen heute\nein Brot.'],
  [
    'breaks anew where they have none',
    'Heute backen wir zusammen\nein Brot.',
    'Heute backen wir zusammen ein Brot.',
  ],
  [
    'begins a line for each speaker',
    '- Backen wir heute\nzusammen ein Brot?\n– Ja.',
    '- Backen wir heute zusammen ein Brot?\n– Ja.',
  ],
])('a caption %s', (_, text, shown) => {
  // Room for 17 letters: "Wir backen heute" has 16 and fits, "- Backen wir heute" has 18. One line
  // too long gives up all breaks except those before a dash.
  expect(withRoomForLines(text, ({ length }) => length <= 17)).toBe(shown)
})

test('a caption that is corrected keeps the times of the words that stay', () => {
  const say = (text: string, start: number, end: number) => ({ text, start, end })
  const known = [say('Wir', 0.2, 0.6), say('fahrenmit', 0.6, 1.6), say('dem', 1.6, 2), say('Boot.', 2, 3)]
  // "Wir" at the front and "dem Boot." at the end are found again. The two new words share what
  // lies between, 0.6 to 1.6 s, by their length.
  const corrected = timedWords('Wir fahren mit dem Boot.', 3, known)
  expect(corrected.map(({ text }) => text).join(' ')).toBe('Wir fahren mit dem Boot.')
  expect([corrected[0], ...corrected.slice(3)]).toEqual([known[0], known[2], known[3]])
  expect([corrected[1]!.start, corrected[2]!.end]).toEqual([0.6, 1.6])
  // A word where nobody paused takes its time from the one before.
  const added = timedWords('Wir fahrenmit dem alten Boot.', 3, known)
  expect([added[2]!.start, added[3]!.end, added[4]]).toEqual([1.6, 2, known[3]])
  expect(timedWords('Wir dem Boot.', 3, known)).toEqual([known[0], known[2], known[3]])
  const marked = timedWords('wir fahren mit dem Boot!', 3, known)
  expect(marked.slice(3)).toEqual([known[2], { ...known[3], text: 'Boot!' }])
  // Others have come before and behind them.
  const around = timedWords('Und wir fahrenmit dem Boot los', 4, known)
  expect(around.slice(2, 5).map(({ start }) => start)).toEqual([0.6, 1.6, 2])
})

// Each round hands in the times of the round before, as typing does. The second word finds no time
// left behind the first, which fills all 4 s; so the first gives its time back and each gets 2 s.
// Without this, words written later would be squeezed into ever shorter ends, which the limit of 3
// between longest and shortest rules out.
test('a caption that is written word by word gives each of them its time', () => {
  let words = timedWords('', 4)
  const text = 'abc '.repeat(12).trim().split(' ')
  for (let count = 1; count <= text.length; count++)
    words = timedWords(text.slice(0, count).join(' '), 4, words)
  const lengths = words.map(({ start, end }) => end - start)
  expect(words).toHaveLength(12)
  expect(Math.max(...lengths) / Math.min(...lengths)).toBeLessThan(3)
  expect([words[0]!.start, words.at(-1)!.end]).toEqual([0, 4])
})
