/*
 * Tests how a reference film's style is measured, how it is put into words and how wishes for
 * another look are recognised. One sample film goes through the measure into each of the texts.
 * Tables then vary one thing at a time: which parts of a record exist, how a prompt is phrased,
 * how a look is described. Most of the prompts are German, so the word patterns are tried on
 * compounds, inflected forms and umlauts.
 */
import { expect, test } from 'vitest'
import { VIDEO_STYLES } from '@/common/generation'
import { videoFormFor } from '../../kinds'
import { EMPTY_STYLE } from '../../storyboard'
import {
  cameraAndEditingFromStyle,
  isDrawnLook,
  measureReferenceStyle,
  referenceStyleLine,
  wantsOwnLook,
  withReferenceCamera,
} from '.'

/**
 * Shots of equal length, end to end. The move alternates between two pans that the texts give the
 * same word, which is why one move reaches 100 % below.
 */
const shots = (count: number, seconds: number) =>
  Array.from({ length: count }, (_, index) => ({
    index: index + 1,
    start_s: index * seconds,
    end_s: (index + 1) * seconds,
    camera_motion: index % 2 ? 'pan-left' : 'pan-right',
    grade: 'teal-orange',
  }))

/**
 * Of the three events only `NEU` counts: `ab` is too short and 0.59 lies below the limit of 0.6.
 * Its box belongs to a picture 1280 wide and so 720 high, where the centre 633.5 / 720 = 0.88 is
 * `unten`; against 1080 it would be 0.59 and `mitte`.
 */
const film = {
  media: { duration_s: 11.5, width: 1920, height: 1080 },
  stages: {
    shots: { shots: shots(5, 2.3) },
    color: { clip: { brightness: 120.4, contrast: 40, warmth: 0.15 } },
    ocr: {
      events: [
        { text: 'NEU', confidence: 0.9, bbox: [0, 600, 100, 667] },
        { text: 'ab', confidence: 1 },
        { text: 'unsicher', confidence: 0.59 },
      ],
    },
    music: { tempo_bpm: 120.2, key: 'A minor', sections: [1, 2] },
  },
}

test('five shots of 2.3 s give a line to read, and a rhythm to write in', () => {
  // The record goes in as JSON text here, and as an object in most rows of the next table.
  const measure = measureReferenceStyle(JSON.stringify(film))!
  expect(referenceStyleLine(measure)).toBe(
    'Einstellungen ≈ 2.3 s · 20.9 Schnitte/min · Kamera meist Schwenk · Text im Bild unten · 120 BPM',
  )
  expect(videoFormFor('story', { rhythm: measure })).toMatchObject({ maxLineSeconds: 3, pace: 'fast' })
  // The warmth of 0.15 sits exactly on the limit and therefore reads `neutral`. One event in 11.5
  // s makes 5.2 a minute, and the grade comes from the shots because the clip colour has none.
  expect(cameraAndEditingFromStyle(measure, { referenceName: 'Trailer' })).toMatchObject({
    summary: 'Einstellungen meist 2.3 s; 20.9 Schnitte pro Minute; Kamera: Schwenk 100 %',
    shotLengths: 'Median 2.3 s, kürzeste 2.3 s, längste 2.3 s (5 Einstellungen)',
    colour: 'teal-orange, Helligkeit 120, Kontrast 40, neutral',
    onScreenText: '5.2 Texteinblendungen pro Minute, meist unten (z. B. „NEU“)',
    music: '120 BPM, A minor, 2 Teile',
    source: 'gemessen aus der Referenz „Trailer“',
  })
  // The existing camera text stays in front. The shares 0.6 and 0.4 of the two pans are added up
  // to 100%.
  expect(withReferenceCamera({ ...EMPTY_STYLE, camera: 'calm' }, measure).camera).toBe(
    'calm Camera like the reference: mostly slow pan (100%); shots about 2.3s long.',
  )
})

// In the row heard in parts, one event in 20 + 10 covered seconds makes 2 a minute, and 15 of 20 s
// spoken make 0.75. Measured against the full 600 s, both would come out far lower.
test.each([
  [
    'two shots',
    { stages: { shots: { shots: shots(2, 4) } } },
    { shotCount: 2, medianShotS: null, cutsMeasured: false },
  ],
  [
    'times of cuts',
    { analysis: { scene_times: [0, 2, 5, 6] } },
    { shotSeconds: [2, 3, 1], medianShotS: 2, durationS: 6 },
  ],
  [
    'a film that was read and heard in parts',
    {
      media: { duration_s: 600 },
      run: {
        stageCoverage: {
          ocr: {
            ranges: [
              [0, 20],
              [50, 60],
            ],
          },
          asr: { ranges: [[0, 20]] },
        },
      },
      stages: { ocr: { events: [{ text: 'NEU' }] }, asr: { wpm: 150, speaking_s: 15 } },
    },
    { text: { perMinute: 2 }, speech: { speakingShare: 0.75 } },
  ],
  [
    'music alone',
    { analysis: { audio: { music: { spans: [{ start: 0, end: 9, bpm: 90.4 }] } } } },
    { music: { tempoBpm: 90, key: null, sections: 1 } },
  ],
  ['nothing', { media: { duration_s: 9 } }, null],
  ['no record', '{"stages":', null],
])('a film of which %s is known', (_, record, measure) => {
  const found = measureReferenceStyle(record)
  // Only the fields named in a row are compared; a null in the table demands that there is no
  // measure at all.
  if (measure) expect(found).toMatchObject(measure)
  else expect(found).toBeNull()
})

// Many rows differ by little from one with the opposite answer. `als Kind` shows that `als` alone
// proves nothing, the black-and-white dog that a described thing is no wish, and the phrases about
// a video, clip or ad that the film's own style is no other look. The last two rows check several
// lines: a later one overrules an earlier one only if it speaks of the look.
test.each([
  ['Aber im Anime-Stil', true],
  ['mit eigenem Look', true],
  ['in einem anderen Stil', true],
  ['as cartoon, please', true],
  ['genau wie die Vorlage', false],
  ['Mach das als Knetanimation', true],
  ['als 3D-Animation', true],
  ['im Stil von Aquarell', true],
  ['in schwarz-weiß', true],
  ['Same story but as a cartoon', true],
  ['Nicht als Zeichentrick, genau wie das Original', false],
  ['Zeig ihn als Kind am Meer', false],
  ['Das Gleiche im Stil von Studio Ghibli', true],
  ['Bitte im Pixar-Stil', true],
  ['im Look der 80er Jahre', true],
  ['Mach einen Zeichentrickfilm daraus', true],
  ['Die gleiche Geschichte, aber gezeichnet', true],
  ['Make it a cartoon', true],
  ['Mach daraus einen Anime', true],
  ['Schwarz-weiß bitte', true],
  ['Ein schwarz-weißer Hund im Park', false],
  ['Als Zeichentrickserie', true],
  ['In the style of Wes Anderson', true],
  ['Eine Bäckerin am Morgen, als Film noir', true],
  ['Eine Werbung im Stil des angehängten Videos', false],
  ['in the style of the reference', false],
  ['Mach das wie im Video, im selben Stil', false],
  ['Ein Film im Stil von diesem Clip', false],
  ['Ein Spot für Kerzen im Stil des angehängten Spots', false],
  ['Im Stil des Werbevideos', false],
  ['Im Look der Serie', false],
  ['In the style of this ad', false],
  ['Im Stil von Picasso als Film', true],
  ['Als Anime\nDoch nicht als Anime', false],
  ['Als Anime\nAuf Englisch', true],
])('"%s" wants a look of its own: %s', (prompt, own) => {
  // An undecided null counts as false here, so the table doesn't tell the two apart.
  expect(wantsOwnLook(prompt) ?? false).toBe(own)
})

test('people in animated, illustrated and painted styles are drawn, those in live action filmed', () => {
  const drawn = ['animation', 'illustration', 'art']
  // Styles of other categories are passed over without a check. The id is given as the message, so
  // a failure names its style.
  for (const { id, category, bible } of VIDEO_STYLES)
    if (drawn.includes(category) || category === 'realfilm')
      expect(isDrawnLook(bible.look), id).toBe(category !== 'realfilm')
})

// Words about light, colour or mood alone must not make a look count as drawn.
test.each([
  ['warm picture-book gouache', true],
  ['stop motion with clay figures', true],
  ['Pixar-like, computer-generated', true],
  ['night drama, oven light', false],
  ['pastel colours, soft daylight', false],
])('of a look that a model calls "%s", sheets are drawn: %s', (look, isDrawn) => {
  expect(isDrawnLook(look)).toBe(isDrawn)
})
