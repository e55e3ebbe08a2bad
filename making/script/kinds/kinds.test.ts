/*
 * Checks that the tables of video kinds, spines and forms fit together, and that the fault finders
 * accept good spines and name what is wrong with bad ones. The first tests walk through the real
 * tables, so a newly added kind or spine is covered without a new test. The later ones start from
 * one valid German spine and change a single thing per row. Faults are compared by their opening
 * words or their number, which leaves the rest of a message free to change.
 */
import { expect, test } from 'vitest'
import { VIDEO_TYPES } from '@/common/generation'
import type { ReferenceStyleMeasure } from '../records'
import { stripTimingFields } from '../storyboard/timingFields'
import {
  coverageFaults,
  DOC_SPINE,
  STORY_SPINES,
  spineFaults,
  spineFor,
  spineJsonShape,
  spinePromptPart,
  subjectLabelFor,
  videoFormFor,
  videoTypeFor,
} from '.'
import { fillerPhraseIn } from './filler'
import { WRITING_VOICES } from './voices'

// The id is handed to each expectation as its message, so a failure names the kind that is
// incomplete.
test('every kind of video has somebody who writes it, a spine and a voice', () => {
  for (const { id, dialogue } of VIDEO_TYPES) {
    // The dot in the pattern does not match a line break, so a role has to be a single line that
    // starts with "You " and ends with a full stop.
    expect(videoTypeFor(id).role, id).toMatch(/^You .*\.$/)
    expect(spineFor(id), id).not.toBeNull()
    // Kinds with dialogue are excused from having a writing voice.
    expect(dialogue || WRITING_VOICES[id], id).toBeTruthy()
  }
})

test.each(Object.entries(STORY_SPINES))(
  'the spine "%s" fits together and survives its reading',
  (_, spine) => {
    // The list's key counts as a part like the fields do, because scenes can cover it too:
    // "evidence" in the documentary spine is a list.
    const keys = [...spine.fields.map(({ key }) => key), ...(spine.list ? [spine.list.key] : [])]
    expect(keys).toEqual(expect.arrayContaining([...spine.mustCover, ...spine.order]))
    const items = spine.list?.itemFields.map(({ key }) => key) ?? []
    // Each key is given a value and sent through the removal of timing fields. A key whose name is
    // taken for a timing would be dropped from the model's answer, so nothing may be removed.
    expect(stripTimingFields(Object.fromEntries([...keys, ...items].map((key) => [key, 1]))).removed).toEqual(
      [],
    )
    // A minute has three scenes: what must be told and both ends have to fit into them.
    const opening = spine.opensFreely ? [] : spine.order.slice(0, 1)
    // The set counts a part once even if it is both an end and a must. For the advert, which opens
    // freely, "call_to_action" and "promise" make two.
    expect(new Set([...opening, ...spine.order.slice(-1), ...spine.mustCover]).size).toBeLessThan(4)
  },
)

test('further episodes of a series have a spine of their own', () => {
  expect(spineFor('series', { episodeNo: '2' })).toBe(STORY_SPINES.series_next)
  expect(spineFor('series')).toBe(STORY_SPINES.series)
  // An inherited property name must not be mistaken for a spine.
  expect(spineFor('toString')).toBeNull()
})

test.each([
  ['9:16', 'protagonist'],
  ['16:9', 'narrator'],
  ['', 'narrator'],
])('an advert in %s is told by the %s', (ratioId, speaker) => {
  expect(videoFormFor('advert', { ratioId }).speaker).toBe(speaker)
})

// A line may last 1.3 times the median shot, rounded up to half seconds and held between 1.5 and
// 10. So 2.3 gives 2.99 and then 3, 0.5 gives 0.65 and is lifted to 1.5, and 9 gives 11.7, then
// 12, and is cut to 10. The cut rates 20, 8 and 7.9 sit on the borders between the paces.
test.each([
  [2.3, 20, 3, 'fast'],
  [0.5, 8, 1.5, 'brisk'],
  [9, 7.9, 10, 'calm'],
])('a film cut every %d s gives its rhythm', (medianShotS, cutsPerMinute, longest, pace) => {
  // The cast lets the row hold just the fields that the rhythm code reads.
  const rhythm = { medianShotS, cutsPerMinute, text: { placement: 'mitte' } } as ReferenceStyleMeasure
  expect(videoFormFor('story', { rhythm })).toMatchObject({ maxLineSeconds: longest, pace })
  const advert = videoFormFor('advert', { ratioId: '9:16', rhythm })
  // The portrait advert starts with the position "lower". It has to be gone, not stand beside the
  // new coordinates.
  expect(advert.subtitles).toEqual({ at: { x: 0.5, y: 0.5 } })
  // "story" has no line limit, so the measured one stands; the portrait advert has 3 seconds, and
  // the shorter of the two wins.
  expect(advert.maxLineSeconds).toBe(Math.min(3, longest))
})

// The second prompt has no question mark and is recognised by its first word.
test('a topic is asked for as a topic, a question as a question', () => {
  expect(subjectLabelFor(spineFor('explain'), 'Orcas')).toBe('The topic the viewer wants to understand')
  expect(subjectLabelFor(spineFor('explain'), 'How do orcas hunt')).toBe('The question the viewer asks')
  expect(subjectLabelFor(null, 'x')).toBe('Idea')
})

test('the spine is asked for with its parts and their order', () => {
  expect(spineJsonShape(DOC_SPINE)).toBe(
    [
      '  "spine": {',
      '    "claim": string,',
      '    "meaning": string,',
      '    "evidence": [ { "observation": string, "fact": string } ]',
      '  },',
    ].join('\n'),
  )
  // Two scenes hold the list down to its minimum, hence "Between 2 and 2". The allowed values
  // follow the telling order, with "evidence" in the middle, while the JSON shape above puts the
  // list after the fields.
  const asked = spinePromptPart(DOC_SPINE, { maxSteps: 2 })
  expect(asked).toContain('in the order it should be shown. Between 2 and 2 of them.')
  expect(asked).toContain('Allowed values for "covers": "claim", "evidence", "meaning".')
})

/**
 * The digits anchor these entries without any word from the prompt, and the index makes them
 * differ from one another.
 */
const evidence = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    observation: `Der ${index + 3}. Pfeiler steht schief im Fluss`,
    fact: `Er hat sich seit 1911 um ${index + 2} Zentimeter gesenkt`,
  }))
const spine = {
  claim: 'Die Brücke hält nur, weil niemand sie repariert',
  meaning: 'Jeder Zug nach Norden fährt auf dieser Brücke',
  evidence: evidence(2),
}
/**
 * With German set, capital letters do not count as names, so the claims have to hold a digit or a
 * word of the subject.
 */
const context = { promptWords: ['brücke'], language: 'de' }

// The expected faults are openings of messages. In the row with five entries and room for three, a
// single fault is expected, because the surplus entries are not looked at one by one.
test.each([
  ['whole', spine, []],
  [
    'that names its subject by part of a word',
    { ...spine, claim: 'Alle Eisenbahnbrücken rosten von innen' },
    [],
  ],
  ['absent', null, ['"spine" is missing.']],
  ['without a claim', { ...spine, claim: ' ' }, ['spine.claim is missing.']],
  ['with a phrase', { ...spine, claim: 'The bridge plays a key role' }, ['spine.claim says nothing']],
  [
    'of any subject',
    { ...spine, claim: 'Manche Dinge halten länger als andere' },
    ['spine.claim is too vague'],
  ],
  ['too long', { ...spine, evidence: evidence(5) }, ['spine.evidence has 5 entries, at most 3 fit']],
  [
    'that repeats itself',
    {
      ...spine,
      evidence: [...evidence(1), { observation: 'Rost am Pfeiler 4', fact: 'Am Pfeiler 4 ist viel Rost' }],
    },
    ['spine.evidence[2]: "Am Pfeiler 4 ist viel Rost" just repeats'],
  ],
])('a spine %s', (_, value, faults) => {
  const found = spineFaults(value, DOC_SPINE, { ...context, maxSteps: 3 })
  // Each fault is cut to the length of its expected opening. An unexpected extra fault is left
  // whole and makes the arrays differ, so the number of faults is checked as well.
  expect(found.map((fault, index) => fault.slice(0, faults[index]?.length))).toEqual(faults)
})

// "hunde" and "Hund" meet by their beginning, "kühe" and "Kuh" once the umlaut is gone, and "gold"
// opens "goldenen". The last two claims share no word with their subject.
test.each([
  ['hunde', 'Ein Hund riecht, wie spät es ist', 0],
  ['kühe', 'Eine Kuh hat beste Freundinnen', 0],
  ['wal', 'Wale schlafen mit einer Hälfte des Kopfes', 0],
  ['gold', 'An einer goldenen Medaille ist fast alles Silber', 0],
  ['wal', 'Manche schlafen mit einer Hälfte des Kopfes', 1],
  ['eisen', 'Ein Ding hält länger als andere', 1],
])('of "%s", "%s" has %i faults', (subject, claim, faults) => {
  const about = { ...context, promptWords: [subject], maxSteps: 3 }
  // The year anchors "meaning" for any subject, so the count depends on the claim alone.
  expect(spineFaults({ ...spine, meaning: '1911 war alles anders', claim }, DOC_SPINE, about)).toHaveLength(
    faults,
  )
})

test('whoever says so in the news may have a short name', () => {
  // "Polizei" has seven letters, below the usual twelve, and no link to the subject. It passes
  // because the source field sets its own rules.
  const facts = ['die Stadt', 'Polizei'].map((source, index) => ({
    known: `${index + 40} Autos mussten an der Klappbrücke umkehren`,
    source,
  }))
  const news = {
    event: 'Die Klappbrücke steckt fest',
    consequence: 'Offen ist, wann die Brücke schließt',
    facts,
  }
  const words = { promptWords: ['klappbrücke'], language: 'de' }
  expect(spineFaults(news, spineFor('news'), { ...words, maxSteps: 3 })).toEqual([])
})

test('a concept is recognised however it is written', () => {
  const advert = { concept: 'PROBLEM → SOLUTION' }
  expect(spineFaults(advert, spineFor('advert')).join()).not.toContain('spine.concept')
  // The concept is the first field of the advert spine, so its fault comes first although the
  // other fields are missing too.
  expect(spineFaults({ concept: 'best' }, spineFor('advert'))[0]).toContain(
    'must be exactly one of "problem-solution"',
  )
})

// "claim" alone gives three faults: the wrong last scene, and the two parts that no scene covers.
// The row with "proof" and an empty part stops at those two, before order is looked at.
test.each([
  [['claim', 'evidence', 'meaning'], 0],
  [['claim', 'evidence', 'claim', 'meaning'], 1],
  [['claim', 'proof', ''], 2],
  [['claim'], 3],
])('scenes that cover %j', (parts, count) => {
  expect(
    coverageFaults(
      parts.map((covers) => ({ covers })),
      DOC_SPINE,
    ),
  ).toHaveLength(count)
})

test.each([
  ['Bienen spielen eine wichtige Rolle für uns alle', true],
  ['Die Brücke ist nicht mehr wegzudenken', true],
  ['Bees play an important role', true],
  ['Eine Biene bestäubt am Tag dreitausend Blüten', false],
  ['Sie spielt die Rolle der Mutter', false],
])('"%s" says nothing of its subject: %s', (text, isFiller) => {
  expect(fillerPhraseIn(text) !== null).toBe(isFiller)
})
