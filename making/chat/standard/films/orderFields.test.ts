import { expect, test } from 'vitest'
import { orderChanges } from './orderFields'

test.each([
  ['nothing is said of it', { prompt: 'Meer', musicWord: '' }, {}],
  [
    'without music and subtitles',
    { musicWord: 'none', subtitles: false },
    { musicWord: '', subtitles: false },
  ],
  [
    'in another language, whose voices are others',
    { language: 'en' },
    { language: 'en', voiceId: null, voiceProvider: null },
  ],
  ['in a style, in place of a reference', { styleId: 'anime' }, { styleId: 'anime', reference: null }],
  ['much too long', { targetSeconds: 9000 }, { targetSeconds: 600 }],
  ['what only the form sets', { engineId: 'veo', voiceId: 'x' }, {}],
])('words in the chat change a film’s order: %s', (_, input, changes) =>
  expect(orderChanges(input)).toEqual(changes),
)
