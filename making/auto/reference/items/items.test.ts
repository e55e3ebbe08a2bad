/*
 * Checks how things are found in a reference film, from choosing the moments to the text for the
 * script writer. The models are played by functions that hand out prepared replies, and the
 * pictures by strings, so no film is opened. Because replies are taken in the order of the calls,
 * the tests that use them also fix that order: first one question for each frame, then the choice
 * between candidates.
 */
import { expect, test, vi } from 'vitest'
import type { ReferenceItem, ReferenceStory } from '@/making/script'
import {
  bestItemView,
  faceShareAt,
  identifyReferenceItems,
  isSuspectItem,
  itemSampleTimes,
  referenceItemNamed,
  referenceItemsText,
  whatItIsText,
} from '.'

/**
 * A plain piece of furniture that raises no doubt: its confidence lies above the limit, and its
 * empty texts hold no odd word. Tests change just what they are about.
 */
const thing = (name: string, more: Partial<ReferenceItem> = {}): ReferenceItem => ({
  name,
  what: '',
  role: 'furniture',
  where: '',
  usedBy: '',
  look: '',
  views: [],
  confidence: 0.9,
  ...more,
})
const shot = (start: number, end: number, faces: Record<string, number> = {}) => ({
  start,
  end,
  size: '',
  labels: [],
  text: false,
  faces,
})
/**
 * The times become the scene frames, the moments at which the analysis looked.
 */
const storyOf = (shots: ReferenceStory['shots'], times: number[] = []) =>
  ({ text: '', shots, sceneFrames: times.map((t) => ({ t })) }) as unknown as ReferenceStory

// The shots have their middles at 1, 1.5 and 6. The second lies 0.5 s from the first and is
// dropped, as is the scene frame at 6.5, while 9 is far enough from 6. Of the 200 middles from 5
// to 1995, 40 remain, beginning at the third and ending at the third from last.
test('a film is looked at in every shot, and a long one evenly', () => {
  expect(itemSampleTimes(storyOf([shot(0, 2), shot(1.2, 1.8), shot(4, 8)], [6.5, 9]))).toEqual([1, 6, 9])
  const long = itemSampleTimes(storyOf(Array.from({ length: 200 }, (_, at) => shot(at * 10, at * 10 + 10))))
  expect(long).toHaveLength(40)
  expect([long[0], long.at(-1)]).toEqual([25, 1975])
})

// The panel is suspect by its role and the device by the word shoulder. A backpack passes, since
// the odd word back counts as a whole word alone.
test.each([
  [thing('throne'), false],
  [thing('panel', { role: 'other' }), true],
  [thing('device', { where: 'mounted on his shoulder' }), true],
  [thing('backpack'), false],
])('%j is judged again: %s', (item, isSuspect) => expect(isSuspectItem(item)).toBe(isSuspect))

// At 3 s the iron throne gets 1 + 0.1 for one shared word, less 1 for the large face, so 0.1. At 7
// s it is 0.9 + 0.1 - 0.4 = 0.6, and at 12 s, with no face, 0.55 + 0.1 = 0.65, which wins. The cup
// shares no word and does not count, however sure it is.
test('faces hide things, and the clearest picture shows them best', () => {
  const story = storyOf([shot(0, 5, { A: 0.25 }), shot(5, 10, { A: 0.15, B: 0.1 }), shot(10, 15)])
  expect([faceShareAt(story, 3), faceShareAt(story, 7), faceShareAt(story, 99)]).toEqual([0.25, 0.15, 0])
  const seen = [
    { t: 3, items: [thing('iron throne', { confidence: 1 })] },
    { t: 7, items: [thing('throne', { confidence: 0.9 })] },
    { t: 12, items: [thing('throne', { confidence: 0.55 })] },
    { t: 13, items: [thing('cup', { confidence: 1 })] },
  ]
  expect(bestItemView({ name: 'Throne' }, seen, story)).toBe(12)
  expect(bestItemView({ name: 'sword' }, seen, story)).toBeNull()
})

/**
 * The picture is its own time as a string, so a test can tell which frames were handed on.
 */
const frame = async (_: string, t: number) => ({ base64: String(t), mimeType: 'image/jpeg', dataUrl: '' })
const story = storyOf([shot(0, 2), shot(2, 4), shot(4, 6)])
/**
 * Replies are used up in order; after the last one an empty object follows, which means that
 * nothing was seen.
 */
const answers = (...replies: (object | string)[]) =>
  vi.fn(async (_question: { images: string[]; question: string }) => {
    const reply = replies.shift() ?? {}
    return { ok: true, answer: typeof reply === 'string' ? reply : JSON.stringify(reply) }
  })

// The middles are 1, 3 and 5. The nameless item is dropped, and the JSON in the third reply is
// found although words stand before it.
test('without a merge the surest reading of a thing stands, with all its views', async () => {
  const ask = answers(
    { items: [thing('Cup', { confidence: 0.5, look: 'red' }), { name: ' ' }] },
    { items: [thing('cup', { confidence: 0.9, look: 'blue' })] },
    `So: ${JSON.stringify({ items: [thing('CUP', { confidence: 0.7 })] })}`,
  )
  const onProgress = vi.fn()
  const request = { story, sourcePath: '/f.mp4', extractFrameAt: frame, ask, onProgress }
  expect(await identifyReferenceItems(request)).toEqual([
    expect.objectContaining({ name: 'cup', look: 'blue', confidence: 0.9, views: [1, 3, 5], bestView: 3 }),
  ])
  expect(onProgress.mock.calls).toEqual([
    [0, 3],
    [1, 3],
    [2, 3],
    [3, 3],
  ])
})

// The first three replies belong to the frames, the fourth to the choice. The first reading is put
// in front as A, so the chair back is B. It leads by 0.9 - 0.1 = 0.8, which ends the judging after
// one round. The best view is still 1, found through the old name.
test('a doubtful reading is weighed against what else it could be', async () => {
  const seen = {
    items: [thing('machine', { role: 'worn', confidence: 0.6, usedBy: 'attached to his back' })],
  }
  const ask = answers(seen, {}, {}, { scores: { A: 0.1, B: 0.9 }, choice: 'b)', look: 'dark wood' })
  const candidates = [
    { name: 'high chair back', role: 'furniture', usedBy: 'he sits on it', tell: 'it stays put' },
  ]
  const askJson = vi.fn(async ({ user }: { system: string; user: string }) =>
    user.includes('"candidates"') ? { candidates } : null,
  )
  const [item] = await identifyReferenceItems({
    story,
    sourcePath: '/f',
    extractFrameAt: frame,
    ask,
    askJson,
  })
  expect(item).toMatchObject({
    name: 'high chair back',
    role: 'furniture',
    look: 'dark wood',
    confidence: 0.9,
    checked: ['high chair back'],
    bestView: 1,
  })
  expect(ask.mock.lastCall![0]).toMatchObject({ images: ['1'] })
  expect(ask.mock.lastCall![0].question).toContain(
    'B. high chair back — he sits on it (you would see: it stays put)',
  )
})

// A tie at 0.5 is never sure enough, and each round brings a new idea that has not been looked up,
// so the limit of five rounds is what ends it. The frames at 3 and 5 s fail and are passed over.
test('a model that never settles ends all the same, and what cannot be cut or read is left out', async () => {
  const seen = { items: [thing('thing', { role: 'other' })] }
  let round = 0
  const ask = vi.fn(async ({ question }: { question: string }) => {
    if (!question.startsWith('These')) return { ok: true, answer: JSON.stringify(seen) }
    return { ok: true, answer: JSON.stringify({ scores: { A: 0.5, B: 0.5 }, choice: 'B' }) }
  })
  const askJson = async ({ user }: { user: string }) =>
    user.includes('"candidates"') ? { candidates: [{ name: `idea ${++round}` }] } : null
  const broken = async (path: string, t: number) => {
    if (t > 1) throw new Error('kein Bild')
    return frame(path, t)
  }
  const [item] = await identifyReferenceItems({
    story,
    sourcePath: '/f',
    extractFrameAt: broken,
    ask,
    askJson,
  })
  expect(item!.checked).toHaveLength(5)
  expect(item!.researched![0]).toEqual({ about: 'thing', text: '(nothing found)' })
})

// Nine frames are waiting, but the third silent answer in a row throws.
test('a model that answers nothing is asked a few times only', async () => {
  const many = storyOf(Array.from({ length: 9 }, (_, at) => shot(at * 2, at * 2 + 2)))
  const ask = vi.fn(async () => ({ ok: false, error: 'weg' }))
  const request = { story: many, sourcePath: '/f', extractFrameAt: frame, ask }
  await expect(identifyReferenceItems(request)).rejects.toThrow('antwortet nicht')
  expect(ask).toHaveBeenCalledTimes(3)
})

// The ring and the smoke have no user and are left out. Cup and throne both share one word with
// the sentence, and the earlier item wins a tie.
test('the writer learns what stays, what is held and what is worn', () => {
  const items = [
    thing('throne', { what: 'seat of the king', where: 'centre', usedBy: 'the king sits on it' }),
    thing('cup', { role: 'held' }),
    thing('ring', { role: 'worn' }),
    thing('smoke', { role: 'other' }),
  ]
  const text = referenceItemsText(items)
  expect(text).toContain('- throne (seat of the king): centre; the king sits on it\nHeld by people')
  expect(text).not.toMatch(/ring|smoke|Worn/)
  expect(referenceItemsText(items.slice(3))).toBe('')
  expect(referenceItemNamed(items, 'A golden cup on the throne')!.name).toBe('throne')
  expect(referenceItemNamed(items, 'a dog')).toBeNull()
})

// The block ends at the next heading in capitals, even with a bracket before its colon.
test('a story says in one line what it is', () => {
  expect(whatItIsText('WHAT IT IS:\n- A video: 20 s.\n- Funny.\n\nWHO APPEARS (names): \n- Ada')).toBe(
    'A video: 20 s. Funny.',
  )
  expect(whatItIsText('WHERE: here')).toBe('')
})
