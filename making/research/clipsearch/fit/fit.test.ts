/*
 * Pins down three decisions: the number judgedFit makes of a look, the reason refusalOf gives for
 * turning a candidate down, and when pictureBeforeClips lets a picture go ahead. The two builders
 * fill in neutral values, so a table row names just what decides its case. Expected numbers follow
 * from the weights and limits in the tested modules and move with them.
 */
import { expect, test } from 'vitest'
import type { ClipCandidate, InsertSlot, Look, LookedCandidate } from '../types'
import { judgedFit } from './judged'
import { keepsAWatermark, pictureBeforeClips, refusalOf } from './usable'

const candidate = (more: Partial<ClipCandidate> = {}): ClipCandidate => ({
  key: 'c1',
  kind: 'picture',
  source: 'Web-Bild',
  title: '',
  description: '',
  url: 'https://a.example',
  thumbnail: null,
  query: '',
  ...more,
})

const person = { named: 'Ada', named_kind: 'person' }
const rome = { list_item: 'Paris', other_list_items: ['Rome'] }

// Lifts are capped at 10 before drops are taken off: 6 + 2 for the name + 4 for the subject is 12,
// hence 10. Five printed words against a reference share of 0.2 cost 5 × 0.8 × 0.5 = 2, so 9
// becomes 7.
test.each<[string, InsertSlot, Partial<Look>, number, string[]?]>([
  ['the very subject lifts', person, { fit: 6, named: true, matchesSubject: 10 }, 10],
  ['another subject drops', {}, { fit: 9, matchesSubject: 0 }, 5],
  ['a stranger who talks too', {}, { fit: 9, matchesSubject: 0, talking: true }, 1],
  [
    'the one that is meant may talk',
    { ...person, job: 'shows the person' },
    { fit: 7, named: true, talking: true },
    9,
  ],
  ['so does what was shown', {}, { fit: 8, repeats: 6 }, 5],
  ['also by its words', {}, { fit: 8, shows: 'a red boat' }, 3, ['red boats at sea']],
  ['but not where all show one subject', { one_subject: 'x' }, { fit: 8, repeats: 6 }, 8],
  ['unless it is the same view', { one_subject: 'x' }, { fit: 8, repeats: 8 }, 4],
  ['a map is idle', { sentence: 'about trade' }, { fit: 8, shows: 'a map of europe' }, 6],
  ['unless borders are talked about', { sentence: 'new borders' }, { fit: 8, shows: 'a map of europe' }, 8],
  ['another item of the list is wrong', rome, { fit: 9, shows: 'rome skyline' }, 0],
  ['beside its own it is not', rome, { fit: 9, shows: 'paris and rome' }, 9],
  ['printed words drop', { reference_picture_text_share: 0.2 }, { fit: 9, textWords: 5 }, 7],
  ['a logo that can’t be cropped away', { aspect: 16 / 9 }, { fit: 9, marks: [[0, 0, 1, 1]] }, 6],
])('%s', (_, slot, look, judged, before) => {
  expect(judgedFit(slot, candidate(), { fit: 0, shows: '', ...look }, before)).toBeCloseTo(judged)
})

const record = (c: ClipCandidate, more: Partial<LookedCandidate>): LookedCandidate => ({
  c,
  score: 0,
  judged: null,
  fit: null,
  shows: '',
  ...more,
})

// The checks run in order: unseen, irrelevant, watermark, text. A subject match of 2 still counts
// as another subject, whatever the fit. The mark and the words come without boxes here, so there
// is nothing to crop around and both are refused.
test.each<[string, Partial<LookedCandidate> | null, string, boolean, string | null]>([
  ['fits', { fit: 7 }, 'Web-Bild', true, null],
  [
    'shows somebody else',
    { fit: 9, matchesSubject: 2 },
    'Web-Bild',
    true,
    'not relevant to the spoken moment',
  ],
  ['was not seen', null, 'Wikipedia', true, 'nobody could look at it'],
  ['was not seen, since nobody can', null, 'Wikipedia', false, null],
  ['was not seen and may carry anything', null, 'Web-Bild', false, 'nobody could look at it'],
  [
    'has a mark somewhere',
    { fit: 8, watermark: true },
    'Pexels',
    true,
    'watermark that cannot be cropped out',
  ],
  ['is a title card', { fit: 8, textWords: 9 }, 'Pexels', true, 'printed text that cannot be cropped out'],
])('what %s', (_, look, source, canSee, refusal) => {
  const c = candidate({ source })
  expect(refusalOf({ aspect: 1 }, c, look ? record(c, look) : undefined, canSee)).toBe(refusal)
})

test('a mark in a corner can be cropped away', () => {
  // The box is left, top, width, height. The slot needs its aspect, since without one a watermark
  // counts as kept.
  const marked = { watermark: true, marks: [[0.9, 0.02, 0.08, 0.08]] as LookedCandidate['marks'] }
  expect(keepsAWatermark({ aspect: 16 / 9 }, record(candidate(), marked))).toBe(false)
})

// A picture needs at least 7, and then either a lead of 4 or a clip below 4: 8 against 4 is
// enough, 8 against 5 is not.
test.each([
  [7, 3, true],
  [7, 4, false],
  [8, 4, true],
  [8, 5, false],
  [6, 0, false],
])('a picture judged %i goes before a clip judged %i: %s', (ofPicture, ofClip, isFirst) => {
  const [picture, clip] = [candidate(), candidate({ kind: 'video' })]
  const looked = [record(clip, { judged: ofClip }), record(picture, { judged: ofPicture })]
  // Compared by identity, because both candidates carry the key c1.
  expect(pictureBeforeClips('video', [clip, picture], looked)[0] === picture).toBe(isFirst)
})
