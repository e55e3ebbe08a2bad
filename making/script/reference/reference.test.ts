/*
 * Checks how an analysed film becomes a story, from single rules for faces, voices, names and
 * shots up to the whole reading. Small builders make speech turns, faces and characters, while
 * `deep` and `staged` hold two differently shaped analyses that are read from end to end. Many
 * tables put one case at a limit and another just beyond it, so a shifted threshold shows at once.
 * Some functions change the turns they are given, so those tests build fresh turns and look at the
 * same objects afterwards.
 */
import { expect, test } from 'vitest'
import { parseEntities } from '../storyboard'
import { referenceStoryBlock } from './block'
import { shotSizeFromBoxes } from './boxes'
import { faceMomentsOf } from './faces'
import { lookFrameForShot, pickLookFrames } from './lookFrames'
import { applyMouthAnswers, speakerFaceQuestions } from './mouth'
import {
  applyWhoPlaysWhom,
  findReferencePerson,
  isGenericLabel,
  isNameLike,
  lookAlikeFaults,
  nameMentions,
  referenceNameFaults,
} from './names'
import { referenceFrameForPlace } from './places'
import { cameraSetupsOf, referenceCutWindow } from './setups'
import { referenceStoryFromAnalysis } from './story'
import type { ReferencePerson, ReferenceShot, SpeechTurn } from './types'
import { referenceVoiceFileName, voiceClipForFace } from './voiceClips'
import { splitVoicesByFace, voiceFaceMap } from './voices'

const turn = (speaker: string, start: number, end: number, text = 'x'): SpeechTurn => ({
  speaker,
  start,
  end,
  text,
})
/**
 * A box is a time, an edge length and a left edge: `[1, 200]` becomes a square from (900, 100) to
 * (1100, 300) at 1 s.
 */
const face = (id: string, ...boxes: [t: number, size: number, x?: number][]) => ({
  id,
  appearances: boxes.map(([t, size, x = 900]) => ({ t, bbox: [x, 100, x + size, 100 + size], score: 0.99 })),
})
const momentsOf = (...faces: object[]) => faceMomentsOf({ faces }, { w: 1920, h: 1080 })

test.each([
  [{ F1: { score: 0.9 }, F2: { score: 0.61 } }, 'A'],
  [{ F1: { score: 0.9 }, F2: { score: 0.6 } }, 'A~F1'],
  [{ F1: { score: 0.79 } }, 'A'],
  [{}, 'A'],
])('mouths that moved by %j say that %s speaks', (faces, speaker) => {
  const spoken = turn('A', 1, 3)
  // The answer runs from 1.05 to 2.95 and the turn from 1 to 3, so the match has to tolerate small
  // differences. The turn itself is changed.
  applyMouthAnswers([spoken], { answers: [{ start: 1.05, end: 2.95, faces }] })
  expect(spoken.speaker).toBe(speaker)
})

test.each([
  [0.6, 'F1'],
  [0.4, undefined],
])('a weaker voice with %d of its weight on a taken face', (share, expected) => {
  // Ten appearances lie between 10 and 10.9 s. With a share of 0.6, indexes 0 to 5 show F1 and the
  // other four show X6 to X9, so no other face has more than a tenth.
  const weak = [...Array(10).keys()].map((index) =>
    face(index < share * 10 ? 'F1' : `X${index}`, [10 + index / 10, 100]),
  )
  const moments = momentsOf(face('F1', [1, 100]), ...weak)
  // Voice A speaks only around 1 s, where F1 is the only face, so F1 is already taken when B asks
  // for it.
  const { faces } = voiceFaceMap([turn('A', 0.9, 1.1), turn('B', 10, 10.9)], moments)
  expect(faces.get('A')).toBe('F1')
  // B may be given one of the other faces; only whether it shares F1 is compared.
  expect(faces.get('B') === 'F1' ? 'F1' : undefined).toBe(expected)
})

// Two seconds are enough to split off a voice of its own, 1.9 are not.
test.each([
  [1.9, ['A', 'A']],
  [2, ['A', 'A2']],
])('a second face that speaks %d s under the same voice', (seconds, speakers) => {
  const turns = [turn('A', 0, 5), turn('A', 10, 10 + seconds)]
  // F1 is seen during the first turn and F2 during the second, though both turns carry the voice
  // A.
  splitVoicesByFace(turns, momentsOf(face('F1', [1, 200], [2, 200]), face('F2', [10.5, 100])))
  expect(turns.map(({ speaker }) => speaker)).toEqual(speakers)
})

test('a voice is cut from where its face speaks, and filled up from where it is alone', () => {
  const segment = (start: number, end: number, speaker?: string) => ({ start, end, speaker, text: 'x' })
  // Voice A is tied to F1 by the speaker list. F1 is seen at 21 and 22 s, inside a segment that
  // names no speaker.
  const analysis = (...segments: object[]) => ({
    audio: { speakers: { speakers: [{ id: 'A', face: { id: 'F1' } }] }, asr_segments: segments },
    faces: [face('F1', [21, 100], [22, 100])],
  })
  // The 3 s in which the face is seen and the 4 s of its voice elsewhere add up to 7, in two
  // ranges.
  expect(voiceClipForFace(analysis(segment(0, 4, 'A'), segment(20, 23)), 'F1')).toMatchObject({
    seconds: 7,
    ranges: [{}, {}],
  })
  // Both segments together would be 17 s, yet the clip has 14.
  expect(voiceClipForFace(analysis(segment(0, 14, 'A'), segment(20, 23)), 'F1')).toMatchObject({
    seconds: 14,
  })
  // F2 has neither a face nor a voice in this analysis.
  expect(voiceClipForFace(analysis(segment(20, 23.5)), 'F2')).toBeNull()
})

test('a voice sample is named by its file, its person and its length', () => {
  // The length is written in tenths of a second, so 12.34 becomes 123, and the space in the label
  // disappears.
  expect(referenceVoiceFileName({ name: 'a.mp4' }, 'Person A', 12.34)).toMatch(
    /^ref_[0-9a-f]+_PersonA_123ds\.wav$/,
  )
  // A label without usable characters leaves its part empty, and without a length that part is
  // missing altogether.
  expect(referenceVoiceFileName({ name: 'a.mp4' }, '…')).toMatch(/^ref_[0-9a-f]+_\.wav$/)
})

// A generic word counts with a letter or a number behind it, spaced or not. A description such as
// "Woman in red" is not generic.
test.each([
  ['Person A', true],
  ['figure2', true],
  ['speaker 12', true],
  ['Mandy', false],
  ['Woman in red', false],
])('"%s" is no name: %s', (text, generic) => {
  expect(isGenericLabel(text)).toBe(generic)
})

test('names are heard in what people say to each other', () => {
  const names = (text: string) => nameMentions([{ text }]).map(({ name, kind }) => `${kind} ${name}`)
  expect(names('Hi, my name is Tom Weber.')).toEqual(['self Tom Weber'])
  expect(names('Welcome, Lord Stark.')).toEqual(['address Lord Stark'])
  expect(names('Mr. President, please.')).toEqual(['address Mr. President'])
  expect(names('Thank you, Sarah.')).toEqual(['address Sarah'])
  // A word of thanks, a capital inside the word and all capitals are refused, while a first letter
  // outside ASCII is accepted.
  expect(['Thanks', "O'Neill", 'NASA', 'Mira', 'Łukasz'].map(isNameLike)).toEqual([
    false,
    false,
    false,
    true,
    true,
  ])
})

/**
 * Weber is seen least but is the only one with a view, which matters when a character is given
 * somebody without an answer.
 */
const people = [
  { label: 'F1', name: 'Figure 2', seen: 3, view: null },
  { label: 'F2', name: 'Weber', seen: 1, view: { t: 1 } },
  { label: 'F3', name: 'Marta', seen: 9, view: null },
] as unknown as ReferencePerson[]

// A bare number finds the figure, a title before the name is ignored, and case makes no
// difference, in Cyrillic either.
test.each([
  ['2', 'Figure 2'],
  ['Dr. Weber', 'Weber'],
  ['f3', 'Marta'],
  ['иван', 'Иван'],
  ['Figure 7', undefined],
])('"%s" means %s', (query, name) => {
  const all = [...people, { label: 'F4', name: 'Иван' }]
  expect(findReferencePerson(all, query)?.name).toBe(name)
})

/**
 * Fields of an entry override the defaults, so each test gives only what it is about.
 */
const characters = (...list: object[]) =>
  parseEntities(
    list.map((entry) => ({ kind: 'character', descriptor: 'x', ...entry })),
    [],
  )

test('each person of the film plays one character', () => {
  const cast = characters({ name: 'Marta' }, { id: 'marta_b', name: 'Marta' }, { id: 'third', name: 'Neu' })
  // The answer refers to a character by id and gives Figure 2 to the third. The second Marta
  // cannot have the same person again, which leaves Weber.
  expect(applyWhoPlaysWhom(cast, people, { third: 'Figure 2' }).map(({ figure }) => figure)).toEqual([
    'Marta',
    'Weber',
    'Figure 2',
  ])
})

test('who fits nobody of the film is drawn after words', () => {
  const cast = characters({ name: 'Rex', animal: true }, { id: 'kim', name: 'Kim' }, { id: 'bo', name: 'Bo' })
  const figures = applyWhoPlaysWhom(cast, people, { rex: 'Weber', kim: 'nobody' }).map(({ figure }) => figure)
  // Rex is an animal and Kim was answered with "nobody", so neither gets a figure, not even the
  // Weber offered to Rex. Bo then gets Weber, although Marta is seen more often.
  expect(figures).toEqual(['', '', 'Weber'])
})

test('characters keep the names that the film gives them, and can be told apart', () => {
  const story = { people, transcriptLines: ['Komm her, Kael.', 'Alle Schüler(innen) sind da.'] }
  // The names on offer come from the people and from the spoken lines. "Figure 2" is missing
  // because it is no real name.
  expect(referenceNameFaults(characters({ name: 'Uwe' }), story)[0]).toContain('weber, marta, kael')
  expect(referenceNameFaults(characters({ name: 'Kael' }), story)).toEqual([])
  // German nouns have capitals too, so "Haus" and "Garten" must not be taken for names of the
  // film.
  const german = { people: [], transcriptLines: ['Das alte Haus ist leer und der Garten wächst zu.'] }
  expect(referenceNameFaults(characters({ name: 'Uwe' }), german)).toEqual([])
  const twins = characters(
    { name: 'Eins', descriptor: 'a young man with red hair', wardrobe: 'blue coat and boots' },
    { name: 'Zwei', descriptor: 'a young man with black hair', wardrobe: 'blue coat and boots' },
    { name: 'Drei', descriptor: 'an old bald king with a beard', wardrobe: 'golden robe, crown' },
    { name: 'Löwe', descriptor: 'a lion with a golden mane', animal: true },
    { name: 'Zebra', descriptor: 'a zebra with black and white stripes', animal: true },
  )
  // The first two differ only in their hair. The king and the two animals raise no fault, and 13
  // characters are just enough for "Eins und Zwei".
  expect(lookAlikeFaults(twins).map((fault) => fault.slice(0, 13))).toEqual(['Eins und Zwei'])
  // Both have the same descriptor, but one name contains the other, and such a pair is not
  // reported.
  expect(lookAlikeFaults(characters({ name: 'Anton' }, { name: 'Der junge Anton' }))).toEqual([])
})

/**
 * Everybody wears the same here, so only the descriptors can tell two people apart.
 */
const COAT = { wardrobe: 'a long blue wool coat, black trousers, black leather boots' }
// A different sex together with a wide gap in age is enough to tell them apart. Nineteen and
// twenty-two are too close even for a woman and a man, and "old shoes" must not make a girl old.
test.each([
  ['a man of seventy-eight', 'a woman of nineteen', 0],
  ['a slim man, age 71, grey eyes', 'a slim woman, 24 years old, grey eyes', 0],
  ['a man of seventy-eight', 'a man of seventy-two', 1],
  ['a woman, nineteen years old', 'a man of twenty-two', 1],
  ['a girl of 17 with old shoes', 'a young girl', 1],
])('a viewer takes %s and %s, dressed alike, for each other: %i', (one, other, faults) => {
  const people = characters(
    { name: 'Eins', descriptor: one, ...COAT },
    { name: 'Zwei', descriptor: other, ...COAT },
  )
  expect(lookAlikeFaults(people)).toHaveLength(faults)
})

// The picture is 1000 high, so a face of 50 is 0.05 of it and still FS, while 49 is WS. Headphones
// are no head, so the caption decides there. A person box that ends at 900 gives a size, but one
// that reaches 980, close to the lower edge, gives none.
test.each([
  [[{ label: 'face', bbox: [0, 0, 100, 200] }], '', 'MCU', 'face box'],
  [[{ label: 'face', bbox: [0, 0, 10, 50] }], '', 'FS', 'face box'],
  [[{ label: 'face', bbox: [0, 0, 10, 49] }], '', 'WS', 'face box'],
  [[{ label: 'headphones', bbox: [0, 0, 10, 900] }], 'a close-up of a hand', 'CU', 'caption'],
  [[{ label: 'old man', bbox: [0, 300, 10, 900] }], '', 'FS', 'person box'],
  [[{ label: 'old man', bbox: [0, 300, 10, 980] }], '', '', ''],
])('a shot with %j and "%s" is of size %s', (objects, caption, size, sizeFrom) => {
  expect(shotSizeFromBoxes({}, { frame_w: 1000, frame_h: 1000, objects, caption })).toMatchObject({
    size,
    sizeFrom,
  })
})

test('a film comes back to the same places of the camera', () => {
  const shot = (start: number, faces: Record<string, number>) =>
    ({ start, end: start + 2, size: 'MS', labels: [], text: false, faces, frameH: 1080 }) as ReferenceShot
  const setups = cameraSetupsOf({
    shots: [
      shot(2, { A: 0.3 }),
      shot(4, { A: 0.3, B: 0.21 }),
      shot(6, { A: 0.25, B: 0.02 }),
      shot(8, {}),
      shot(0, {}),
    ],
  })
  // B at 0.21 makes a pair with A, but B at 0.02 is too small to disturb A's single. The shot from
  // 0 to 2 counts because its middle lies exactly at 1 s.
  expect(setups.map(({ id, kind, labels, moments }) => [id, kind, labels.join(), moments.length])).toEqual([
    ['S1', 'single', 'A', 2],
    ['S2', 'two', 'A,B', 1],
    ['S3', 'wide', '', 2],
  ])
})

test('a piece of the film ends before its last second', () => {
  const window = referenceCutWindow({ start: 8.5, end: 9.8 }, 3, { durationS: 10 })
  // The usable film ends at 10 - 1 = 9, so 0.5 s is left of the 3 wanted.
  expect(window).toEqual({ start: 8.5, end: 9, seconds: 0.5, short: true })
  expect(referenceCutWindow({ start: 3, end: 3 }, 1, { durationS: 10 })).toBeNull()
})

/**
 * The report's lines must start at the margin, because its headings are recognised only at the
 * start of a line. The report has two scenes and the analysis one, which shows where each value
 * comes from.
 */
const deep = {
  deep_analysis_markdown: `**Transcript**
[0:01] Who are you?
[0:04] I am Kael.

**Concept**
### Overall concept
- Two strangers meet in a tavern.
### Overall scene
- Place: a tavern at night
### Scene 1 [0:00]
What happens:
- [0:01] F1 opens the door
- Person B looks up
Where it is:
- inside
### Scene 2 [0:05]
What happens:
- F2 leaves

**Music and Sound**
A lute.`,
  media: { duration_s: 10 },
  analysis: {
    frame_size: { w: 1920, h: 1080 },
    faces: [face('F1', [1, 300], [2, 300]), face('F2', [4, 300], [5, 300])],
    scenes: [
      {
        index: 0,
        start: 0,
        end: 5,
        objects: [{ kind: 'person', name: 'F1', looks: 'red cloak', height: 0.6 }],
      },
    ],
    scene_answers: [{ scene_index: 0, t: 1, answer: { environment: 'a tavern with a fireplace' } }],
    shots: [
      { start: 0, end: 3, size: 'ms' },
      { start: 3, end: 9, size: 'ws' },
    ],
    audio: {
      asr_segments: [
        { start: 1, end: 3, speaker: 'A', text: 'Who are you?' },
        { start: 4, end: 5, speaker: 'B', text: 'I am Kael.' },
        { start: 5, end: 6.5, speaker: 'B', text: 'And you?' },
      ],
    },
  },
}

test('a film that was described becomes a story with its people, their faces and their voices', () => {
  const story = referenceStoryFromAnalysis(JSON.stringify(deep))!
  // F2 has no description but still becomes a person through its face and voice. Its clip joins 4
  // to 5 and 5 to 6.5, which makes 2.5 s.
  expect(story.people).toMatchObject([
    {
      label: 'F1',
      name: 'F1',
      looks: 'red cloak',
      seen: 2,
      view: { speaking: true },
      voiceClip: { seconds: 2 },
    },
    { label: 'F2', name: 'F2', voices: ['B'], voiceClip: { seconds: 2.5 } },
  ])
  // Successive turns of one speaker are joined. "Person B" is nobody's label in this film, so it
  // turns into "a figure".
  expect(story.text.split('\n\n')).toEqual([
    'WHAT IT IS:\n- Two strangers meet in a tavern.',
    'WHERE: a tavern at night',
    'WHAT WAS SAID — context, to understand the plot:\nF1: Who are you?\nF2: I am Kael. And you?',
    expect.stringMatching(/^WHO APPEARS .*\n- F1: red cloak\n- F2:$/s),
    expect.stringContaining('A lute.'),
    'WHAT HAPPENED, SCENE BY SCENE:\n- Scene 1: F1 opens the door / a figure looks up\n- Scene 2: F2 leaves',
    'HOW IT ENDED: F2 leaves',
  ])
  // The lines match the two of the report's transcript, not the three segments of the audio.
  expect(story).toMatchObject({
    sceneCount: 2,
    durationS: 10,
    transcriptLines: ['Who are you?', 'I am Kael.'],
  })
  expect(story.sceneFrames).toEqual([
    { t: 1, seconds: 5, environment: 'a tavern with a fireplace', wide: 0.4, people: 1 },
  ])
  expect(story.shots.map(({ labels, size }) => [size, ...labels])).toEqual([
    ['MS', 'F1'],
    ['WS', 'F2'],
  ])
  expect(referenceStoryBlock(story, { continueIt: true })).toContain('CONTINUES it')
  expect(referenceStoryBlock(story, { continueIt: true, hasFollowers: true })).toContain('LAST EPISODE')
  expect(referenceStoryBlock(null)).toBe('')
  expect(speakerFaceQuestions(deep)!.questions[0]).toMatchObject({ start: 1, faces: [{ label: 'F1' }] })
})

test('people without a name get the one that is spoken, or a number', () => {
  // Only whole quoted strings are replaced, so the labels change while "F1 opens the door" inside
  // the report stays as it is.
  const renamed = JSON.parse(
    JSON.stringify(deep).replaceAll('"F1"', '"Person A"').replaceAll('"F2"', '"Person B"'),
  )
  const { people: found, text } = referenceStoryFromAnalysis(renamed)!
  expect(found.map(({ name }) => name)).toEqual(['Figure 1', 'Kael'])
  expect(text).toContain('F1 opens the door / Kael looks up')
})

/**
 * The boxes of the first shot are measured in a picture of 960 by 540, half the size of the film.
 */
const staged = {
  media: { duration_s: 9, width: 1920, height: 1080 },
  stages: {
    asr: {
      text: 'Hallo. Komm.',
      language: 'de',
      segments: [
        { start: 1, end: 2, text: 'Hallo.' },
        { start: 5, end: 6, text: 'Komm.' },
      ],
    },
    scene: {
      per_shot: [
        {
          shot: 1,
          start_s: 0,
          end_s: 4,
          time_s: 2,
          caption: 'A wide shot of a harbour. An old man wearing a yellow coat walks along the pier.',
          frame_w: 960,
          frame_h: 540,
          objects: [{ label: 'face', bbox: [100, 100, 140, 140] }],
        },
        { shot: 2, start_s: 4, end_s: 9, time_s: 6, caption: 'The man and two women in a dark kitchen.' },
      ],
    },
    shots: {
      shots: [
        { index: 1, start_s: 0, end_s: 4 },
        { index: 2, start_s: 4, end_s: 9 },
      ],
    },
    ocr: {
      events: [
        { start_s: 3, end_s: 5, text: 'HAFEN' },
        { start_s: 1, end_s: 1.5, text: 'Hafen' },
      ],
    },
  },
}

test('a film of which only the shots were described is a story too', () => {
  const story = referenceStoryFromAnalysis(staged)!
  expect(story.people).toMatchObject([
    { label: 'Person A', name: 'Figure 1', looks: 'old man wearing a yellow coat', seen: 1 },
    { name: 'Figure 2', looks: 'two women' },
  ])
  // Coordinates are doubled to the size of the film: the face from 100 to 140 becomes 200 to 280.
  expect(story.people[0]!.view).toEqual({
    t: 2,
    box: [120, 152, 360, 480],
    face: [200, 200, 280, 280],
    from: 'face box',
  })
  expect(story.text).toContain('- A video: 9 s, 2 shots, spoken in "de".')
  expect(story.text).toContain('- Shot 1 (0:00): A wide shot of a harbour.')
  // Both spellings count as one text, and the earlier one is kept although it is listed second.
  expect(story.text).toMatch(/WORDS ON SCREEN:\n- Hafen$/)
  // The text from 3 to 5 s crosses the cut at 4, so it marks both shots.
  expect(story.shots).toMatchObject([
    { text: true, labels: ['Person A'] },
    { text: true, labels: ['Person B'] },
  ])
  expect(referenceFrameForPlace(story, { name: 'Harbour', descriptor: 'a pier' })!.t).toBe(2)
  const frames = pickLookFrames(story)
  expect(frames.map(({ role }) => role)).toEqual(['wide', 'extra'])
  expect(lookFrameForShot(frames, 'full')!.role).toBe('wide')
})

// Broken JSON, a list and a record without any analysis all give null instead of an error.
test.each([['{"stages":'], [[]], [{ media: {} }]])('%j tells no story', (record) => {
  expect(referenceStoryFromAnalysis(record)).toBeNull()
})
